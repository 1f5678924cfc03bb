import { inject } from 'vue';
import type { FileNode } from '@shared/model/fileNode';
import type { DragdropBinding } from '../directives/dragdrop';

/** A drag carries the whole selection of the view that hosts the list; the pressed item joins it. */
export function itemDrag(
  node: () => FileNode,
  pressed: () => FileNode,
): Pick<DragdropBinding, 'item' | 'dragCallback' | 'dragInfoCallback'> {
  const selectedNode = inject<() => FileNode[]>('selectedNode', () => []);
  return {
    item: node,
    dragCallback() {
      const item = pressed();
      item.setSelected(true);
      const selected = selectedNode();
      return selected.length > 0 ? selected : [item];
    },
    dragInfoCallback: () => pressed().getName(),
  };
}
