import { storage } from '@shared/base/storage';

/** What a view remembers across restarts: how it shows its items, and by what it sorts them. */
export function viewSettings(alias: string, defaultSortField: number) {
  const [modeKey, sortKey] = [`${alias}_view_mode`, `${alias}_sort_field`].map((key) =>
    key.toLowerCase(),
  ) as [string, string];
  return {
    viewMode: storage.get(modeKey) || 'list',
    sortField: Number(storage.get(sortKey) || defaultSortField),
    keepViewMode: (mode: string) => storage.set(modeKey, mode),
    keepSortField: (field: number) => storage.set(sortKey, field),
  };
}
