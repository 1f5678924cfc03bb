import { zvLimit } from '@shared/ui';

/** `first`: a name or a path. */
export function itemsText(first: string, count: number): string {
  const name = zvLimit(first.split(/[\\/]/).at(-1)!);
  return count > 1 ? `${name}等 ${count}个文件(夹)` : name;
}
