import type { Directive } from 'vue';
import type { FileNode } from '@shared/model/fileNode';

/** What rows, tiles and page bodies tell the drag-and-drop directive. */
export interface DragdropBinding {
  /** Master switch: without it the element neither starts drags nor takes drops. */
  draggble: boolean;
  dragEnable: boolean;
  dropEnable: boolean;
  /** The item that the element shows; a page body has none. */
  item?: () => FileNode | undefined;
  /** It leads to its folder from outside the list, and takes drops for that folder only. */
  isShortcut?: boolean;
  /** A folder's tile takes drops wherever it lies, a row only in its left part. */
  isTile?: boolean;
  /** The items that a drag from here carries. */
  dragCallback: () => FileNode[];
  /** Lets an element that is no drag source start a drag for the current press. */
  dragResumeCallback?: () => boolean;
  /** The dragged item's name for the system's file manager. */
  dragInfoCallback?: () => string;
}

/** For a control that leads to a folder, such as a step of the path. */
export function dropsInto(folder: () => FileNode | undefined): DragdropBinding {
  const target = { draggble: true, dropEnable: true, isShortcut: true, item: folder };
  return { ...target, dragEnable: false, dragCallback: () => [] };
}

/** Stands in where a window moves no items: a press on an item may draw a rectangle instead. */
export const noDragdrop: Directive<HTMLElement, DragdropBinding> = {
  mounted(element) {
    element.addEventListener('dragstart', (event) => event.preventDefault());
  },
};
