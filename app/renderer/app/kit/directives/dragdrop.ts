import type { Directive } from 'vue';
import type { FileNode } from '@shared/model/fileNode';

/** What rows, tiles and page bodies tell the drag-and-drop directive. */
export interface DragdropBinding {
  /** Master switch: without it the element neither starts drags nor takes drops. */
  draggble: boolean;
  dragEnable: boolean;
  dropEnable: boolean;
  /** The item that the element shows; a page body has none. */
  item?: () => FileNode;
  /** A folder's tile takes drops wherever it lies, a row only in its left part. */
  isTile?: boolean;
  /** The items that a drag from here carries. */
  dragCallback: () => FileNode[];
  /** Lets an element that is no drag source start a drag for the current press. */
  dragResumeCallback?: () => boolean;
  /** The dragged item's name for the system's file manager. */
  dragInfoCallback?: () => string;
}

/** Stands in where a window moves no items: a press on an item may draw a rectangle instead. */
export const noDragdrop: Directive<HTMLElement, DragdropBinding> = {
  mounted(element) {
    element.addEventListener('dragstart', (event) => event.preventDefault());
  },
};
