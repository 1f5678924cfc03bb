import { computed, shallowRef, toRaw, type ComputedRef, type ShallowRef } from 'vue';
import type { ListItem } from '@shared/model/listItem';
import { createListKeyboard, type ListKeyboardOptions } from '../selection/listKeyboard';
import { useWayToEnd } from './wayToEnd';

/** What `ZvListBox`, the element that has the keyboard, needs of its list. */
export interface ListBox {
  element: ShallowRef<HTMLElement | null>;
  count: () => number;
  hasLoadDone: () => boolean;
  /** The id of the drawn item that has the keyboard. */
  activeDescendant: ComputedRef<string | undefined>;
  /** Answers whether the list has taken the key. */
  pressKey: (event: KeyboardEvent) => boolean;
}

export interface ListBoxItems<Item extends ListItem> {
  /** The id that an item's element must have. */
  elementId: (item: Item) => string;
  /** The keyboard is the list's and goes on from this item. */
  focus: (startingAt?: Item) => void;
}

interface ListBoxOptions<Item extends ListItem> extends Omit<
  ListKeyboardOptions<Item>,
  'followEndKey'
> {
  hasLoadDone: () => boolean;
  /** Lists the rest, and answers whether the list is whole. */
  loadAll: () => Promise<boolean>;
  isDrawn: (item: Item) => boolean;
}

/** Vue's own ids begin anew in whatever is mounted by itself, such as the search over a view. */
let listCount = 0;

export function useListBox<Item extends ListItem>(
  options: ListBoxOptions<Item>,
): ListBox & ListBoxItems<Item> {
  const { selection, hasLoadDone } = options;
  const element = shallowRef<HTMLElement | null>(null);
  const count = () => options.nodes().length;
  const followEndKey = useWayToEnd(count, hasLoadDone, options.loadAll);
  const listId = `list-${(listCount += 1)}`;
  /** Read without watching the item: whatever was ever watched is larger and slower to select. */
  const elementId = (item: Item) => `${listId}-${toRaw(item).getId()}`;

  return {
    element,
    elementId,
    count,
    hasLoadDone,
    activeDescendant: computed(() => {
      const { value: current } = selection.current;
      return current && options.isDrawn(current) ? elementId(current) : undefined;
    }),
    pressKey: createListKeyboard({ ...options, followEndKey }),
    focus(startingAt) {
      if (startingAt) selection.lastItemSelect(startingAt);
      element.value?.focus({ preventScroll: true });
    },
  };
}
