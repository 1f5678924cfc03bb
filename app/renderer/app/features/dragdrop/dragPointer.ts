import type { FileNode } from '@shared/model/fileNode';
import { mountAtPageEnd } from '@shared/ui';
import ZvDragPointer from './ZvDragPointer.vue';

/** Lets a card of the items follow the pointer. The browser takes its picture when the drag starts. */
export function showDragPointer(drag: DataTransfer, fileNodes: readonly FileNode[]): void {
  const remove = mountAtPageEnd(ZvDragPointer, { fileNodes });
  const card = document.querySelector('.drag-pointer');
  if (card) drag.setDragImage(card, -10, -10);
  setTimeout(remove);
}
