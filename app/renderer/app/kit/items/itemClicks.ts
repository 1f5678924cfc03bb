import type { FileNode } from '@shared/model/fileNode';

/** What a row or tile tells its list; the list applies it to the selection or hands it on. */
export interface ItemEvents {
  singleSelect: [node: FileNode];
  ctrlAndClick: [node: FileNode];
  shiftAndClick: [node: FileNode];
  lastItemSelect: [node: FileNode];
  itemClick: [node: FileNode];
  /** A click while another item's name is being edited only ends that edit. */
  blurEditingItem: [];
  itemContextmenu: [node: FileNode, position: { x: number; y: number }];
  confirmRename: [node: FileNode];
  confirmCreate: [node: FileNode];
  cancelOnlineEdit: [node: FileNode];
  /** The user has finished a name by keyboard, which belongs to the list again. */
  leaveEditing: [];
}

export type ItemEmit = <Name extends keyof ItemEvents>(
  name: Name,
  ...values: ItemEvents[Name]
) => void;

const doubleClickTime = 300;

/**
 * Tells the clicks on an item apart. Its name and picture open it at the first click; elsewhere the
 * first click selects and a second one shortly after opens. The second half of a double click that
 * falls on what the first has just opened counts for nothing.
 */
export function createItemClicks(
  node: () => FileNode,
  isEditing: () => boolean,
  emit: ItemEmit,
): (event: MouseEvent, opensAtOnce: boolean) => void {
  let lastClick = 0;
  let lastNode: FileNode | undefined;
  return (event, opensAtOnce) => {
    const fileNode = node();
    if (fileNode.isTempcreate()) return;
    const isSameNode = fileNode === lastNode;
    if (event.detail > 1 && !isSameNode) return;
    const now = Date.now();
    const isSecond = isSameNode && now - lastClick < doubleClickTime;
    lastClick = now;
    lastNode = fileNode;

    if (event.shiftKey) emit('shiftAndClick', fileNode);
    else if (event.ctrlKey) emit('ctrlAndClick', fileNode);
    else if (opensAtOnce && isSecond) return;
    else if (isEditing()) emit('blurEditingItem');
    else if (opensAtOnce || isSecond) emit('itemClick', fileNode);
    else emit('singleSelect', fileNode);
  };
}
