import {
  computed,
  onBeforeUnmount,
  ref,
  shallowRef,
  toRaw,
  watch,
  type ComputedRef,
  type Ref,
  type ShallowRef,
} from 'vue';
import { emitter } from '@core/emitter';
import type { FileNode } from '@shared/model/fileNode';
import type { ListItem } from '@shared/model/listItem';
import { createListKeyboard, type ListKeyboardOptions } from '../selection/listKeyboard';
import { beginsInView } from './rowLayout';
import { useWayToEnd } from './wayToEnd';

declare module '@core/windowEvents' {
  interface WindowEvents {
    /** The picture viewer is closed. It showed this one last or, unless `isSeen`, one that has gone from its place. */
    'preview:left': [picture: FileNode, isSeen: boolean];
  }
}

/** What `ZvListBox`, the element that has the keyboard, needs of its list. */
export interface ListBox {
  element: ShallowRef<HTMLElement | null>;
  count: () => number;
  hasLoadDone: () => boolean;
  /** The user works with the keyboard, so the list shows which item has it. */
  showsKeyboard: Ref<boolean>;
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
  'followEndKey' | 'showsKeyboard'
> {
  hasLoadDone: () => boolean;
  /** Lists the rest, and answers whether the list is whole. */
  loadAll: () => Promise<boolean>;
  isDrawn: (item: Item) => boolean;
}

/** By the element that has the keyboard. */
const selectionsByKey = new WeakMap<EventTarget, () => void>();

/**
 * For a key that a view carries out with its selected items: where none is, that gets selected on
 * which the keyboard stands. So all keys are for the same items.
 */
export function selectForKey({ target }: KeyboardEvent): void {
  if (target) selectionsByKey.get(target)?.();
}

/** Vue's own ids begin anew in whatever is mounted by itself, such as the search over a view. */
let listCount = 0;

export function useListBox<Item extends ListItem>(
  options: ListBoxOptions<Item>,
): ListBox & ListBoxItems<Item> {
  const { selection, hasLoadDone } = options;
  const element = shallowRef<HTMLElement | null>(null);
  const showsKeyboard = ref(false);
  const count = () => options.nodes().length;
  const followEndKey = useWayToEnd(count, hasLoadDone, options.loadAll);
  const listId = `list-${(listCount += 1)}`;
  /** Read without watching the item: whatever was ever watched is larger and slower to select. */
  const elementId = (item: Item) => `${listId}-${toRaw(item).getId()}`;

  const keyboard = createListKeyboard({
    ...options,
    followEndKey,
    showsKeyboard: () => showsKeyboard.value,
  });
  watch(element, (list) => list && selectionsByKey.set(list, keyboard.selectForKey));

  // Who comes by keyboard sees it on an item: on the first one in view, or of a list that has just come.
  watch([showsKeyboard, options.nodes], ([isShown, nodes], [wasShown, before]) => {
    if (!isShown || nodes.length === 0) return;
    const inView = options.inView();
    const from = nodes.indexOf(selection.current.value!);
    const isComing = !wasShown && selection.selected.value.length === 0;
    if (from >= 0 && !(isComing && beginsInView('', from, inView))) return;
    const place = nodes === before ? Math.max(0, inView[0]) : 0;
    selection.current.value = nodes[place];
    options.reveal(place);
  });

  /** The viewer lay over this list: what a key means now is what the user has seen last, and no other. */
  function goOnFrom(picture: FileNode, isSeen: boolean): void {
    const nodes: ListItem[] = options.nodes();
    const place = nodes.indexOf(picture);
    if (place < 0) return;
    selection.lastItemSelect(options.nodes()[place]!);
    selection.selectWhere((each) => isSeen && each === place);
    options.reveal(place);
  }
  emitter.on('preview:left', goOnFrom);
  onBeforeUnmount(() => emitter.off('preview:left', goOnFrom));

  return {
    element,
    elementId,
    count,
    hasLoadDone,
    showsKeyboard,
    activeDescendant: computed(() => {
      const { value: current } = selection.current;
      return current && options.isDrawn(current) ? elementId(current) : undefined;
    }),
    pressKey: keyboard.press,
    focus(startingAt) {
      if (startingAt) selection.lastItemSelect(startingAt);
      element.value?.focus({ preventScroll: true });
    },
  };
}
