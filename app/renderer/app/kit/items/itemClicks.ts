import { watch } from 'vue';
import { latestPress } from '@shared/gestures';
import type { FileNode } from '@shared/model/fileNode';
import type { ListItem } from '@shared/model/listItem';

/** What a row or tile tells its list; the list applies it to the selection or hands it on. */
export interface ItemEvents<Item = FileNode> {
  singleSelect: [node: Item];
  ctrlAndClick: [node: Item];
  shiftAndClick: [node: Item];
  lastItemSelect: [node: Item];
  itemClick: [node: Item];
  /** A click while another item's name is being edited only ends that edit. */
  blurEditingItem: [];
  itemContextmenu: [node: Item, position: { x: number; y: number }];
  confirmRename: [node: Item];
  confirmCreate: [node: Item];
  cancelOnlineEdit: [node: Item];
  /** The user has finished a name by keyboard, which belongs to the list again. */
  leaveEditing: [];
}

export type ItemEmit<Item = FileNode> = <Name extends keyof ItemEvents>(
  name: Name,
  ...values: ItemEvents<Item>[Name]
) => void;

const DOUBLE_CLICK_TIME = 300;

/**
 * Answers which item the latest press meant. A list that comes anew before the button is let go, or the drag
 * begins, may draw another in its place.
 */
export function pressedItem<Item>(shown: () => Item): () => Item {
  let pressed: { item: Item; press: unknown } | undefined;
  watch(
    // In a list: Vue looks whether it gets a promise, and would watch the item itself for that from then on.
    () => [shown()] as const,
    (_, [before]) => {
      const press = latestPress();
      if (press && pressed?.press !== press) pressed = { item: before, press };
    },
    { flush: 'sync' },
  );
  return () => (pressed && pressed.press === latestPress() ? pressed.item : shown());
}

/** Answers which item a click means: the one that was pressed, if it comes from the mouse. */
export function clickedItem<Item>(
  shown: () => Item,
  pressed = pressedItem(shown),
): (event: MouseEvent) => Item {
  return ({ detail }) => (detail > 0 ? pressed() : shown());
}

/** The press that began the click took the keyboard out of a name that was being edited. */
function hasEndedEdit(): boolean {
  return latestPress()?.leaves?.matches('.item-name-field') ?? false;
}

/**
 * Tells the clicks on an item apart. Its name and picture open it at the first click; elsewhere the
 * first click selects and a second one shortly after opens. What counts is when the user clicked, not
 * when a busy window gets to it.
 */
export function createItemClicks<Item extends ListItem>(
  node: (event: MouseEvent) => Item,
  isEditing: () => boolean,
  emit: ItemEmit<Item>,
): (event: MouseEvent, opensAtOnce: boolean) => void {
  let lastClick = 0;
  let lastNode: Item | undefined;
  return (event, opensAtOnce) => {
    const item = node(event);
    if (item.isTempcreate?.()) return;
    const isSameNode = item === lastNode;
    const isSecond = isSameNode && event.timeStamp - lastClick < DOUBLE_CLICK_TIME;
    lastClick = event.timeStamp;
    lastNode = item;

    if (event.shiftKey) emit('shiftAndClick', item);
    else if (event.ctrlKey) emit('ctrlAndClick', item);
    else if (opensAtOnce && (isSecond || (isSameNode && event.detail > 1))) return;
    else if (isEditing() || hasEndedEdit()) emit('blurEditingItem');
    else if (opensAtOnce || isSecond) emit('itemClick', item);
    else emit('singleSelect', item);
  };
}
