import { watch } from 'vue';
import type { ListItem } from './listItem';

/**
 * Whether the item's name is being typed: its row has to stay, or the next keys would be for another item.
 * `then` is called once that has ended.
 */
export function afterNaming(item: ListItem, then: () => void): boolean {
  const isNamed = () => Boolean(item.isRenaming?.());
  if (isNamed()) watch(isNamed, then, { once: true });
  return isNamed();
}
