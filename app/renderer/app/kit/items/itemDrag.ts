import { inject } from 'vue';
import type { FileNode } from '@shared/model/fileNode';
import type { DragdropBinding } from '../directives/dragdrop';

/** A drag carries what was taken hold of, with the selection of the view when it belongs to that. */
export function itemDrag(
  node: () => FileNode,
  pressed: () => FileNode,
): Pick<DragdropBinding, 'item' | 'dragCallback' | 'dragInfoCallback'> {
  const selectedNode = inject<() => FileNode[]>('selectedNode', () => []);
  return {
    item: node,
    dragCallback() {
      const selected = selectedNode();
      return selected.includes(pressed()) ? selected : [pressed()];
    },
    dragInfoCallback: () => pressed().getName(),
  };
}
