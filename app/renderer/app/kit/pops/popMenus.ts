import type { MenuEntry } from '@shared/ui/menus/menuEntry';

const LOCATION = '跳转到目录';

/** The owner's entries for a selection: only a single item can be located in its folder. */
export function toolbarFor(selectedCount: number, items: MenuEntry[]): MenuEntry[] {
  if (selectedCount !== 1) return withoutLocation(items);
  if (hasLocation(items)) return items;
  return [...items, { name: LOCATION, method: 'location', more: true }];
}

/** In the menu it stands above the entry that precedes "remove". */
export function menuFor(selectedCount: number, items: MenuEntry[]): MenuEntry[] {
  if (selectedCount !== 1) return withoutLocation(items);
  const remove = items.findIndex(({ method }) => method === 'remove');
  if (remove < 0 || hasLocation(items)) return items;
  return items.toSpliced(Math.max(0, remove - 1), 0, { name: LOCATION, method: 'location' });
}

function hasLocation(items: MenuEntry[]): boolean {
  return items.some(({ method }) => method === 'location');
}

function withoutLocation(items: MenuEntry[]): MenuEntry[] {
  return items.filter(({ method }) => method !== 'location');
}
