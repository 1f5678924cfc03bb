import type { FileNode } from '@shared/model/fileNode';
import type { DragdropBinding } from '../directives/dragdrop';

/** The view that hosts a list provides its selected nodes under this key. */
export const SELECTED_NODE_KEY = 'selectedNode';

/** A drag carries the whole selection, which the dragged item joins. */
export function itemDrag(
  node: () => FileNode,
  selectedNode: () => FileNode[],
): Pick<DragdropBinding, 'item' | 'dragCallback' | 'dragInfoCallback'> {
  return {
    item: node,
    dragCallback() {
      node().setSelected(true);
      const selected = selectedNode();
      return selected.length > 0 ? selected : [node()];
    },
    dragInfoCallback: () => node().getName(),
  };
}
