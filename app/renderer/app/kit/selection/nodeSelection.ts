import { computed, shallowRef, type ComputedRef, type ShallowRef } from 'vue';
import type { FileNode } from '@shared/model/fileNode';

/** The selection rules that rows and tiles share. The flags live on the nodes themselves. */
export interface NodeSelection {
  /** In display order. */
  readonly selected: ComputedRef<FileNode[]>;
  /** The node that mouse or keyboard touched last; the keyboard goes on from it. */
  readonly current: ShallowRef<FileNode | undefined>;
  singleSelect(node: FileNode): void;
  ctrlAndClick(node: FileNode): void;
  /**
   * Selects exactly the range from the anchor, the node selected last, to this one. Without an
   * anchor it adds the node.
   */
  shiftAndClick(node: FileNode): void;
  lastItemSelect(node: FileNode): void;
  /** A right click keeps the selection it falls on and replaces any other. */
  selectForMenu(node: FileNode): void;
  /** Selects the nodes whose place in the list passes, and no others. */
  selectWhere(passes: (place: number) => boolean): void;
  selectAll(): void;
  /** Clears the selection when it holds everything. */
  triggerSelectAll(): void;
  /** Forgets the anchor as well. */
  clear(): void;
}

export function createNodeSelection(
  nodes: () => FileNode[],
  options: { keepsOthers?: () => boolean } = {},
): NodeSelection {
  let anchor: FileNode | undefined;
  const current = shallowRef<FileNode>();
  const selected = computed(() => {
    const folder = folderOf(nodes());
    return folder ? folder.getSelectedKids() : nodes().filter((node) => node.isSelected());
  });

  function selectWhere(passes: (place: number) => boolean): void {
    nodes().forEach((node, place) => node.setSelected(passes(place)));
  }

  function selectOnly(node: FileNode): void {
    const place = nodes().indexOf(node);
    selectWhere((each) => each === place);
  }

  return {
    selected,
    current,
    singleSelect(node) {
      current.value = anchor = node;
      if (options.keepsOthers?.()) node.setSelected(!node.isSelected());
      else selectOnly(node);
    },
    ctrlAndClick(node) {
      current.value = node;
      node.setSelected(!node.isSelected());
      if (node.isSelected()) anchor = node;
    },
    shiftAndClick(node) {
      current.value = node;
      if (!anchor) {
        node.setSelected(true);
        anchor = node;
        return;
      }
      const from = nodes().indexOf(anchor);
      const to = nodes().indexOf(node);
      if (from < 0 || to < 0) return;
      selectWhere((place) => place >= Math.min(from, to) && place <= Math.max(from, to));
    },
    lastItemSelect(node) {
      current.value = anchor = node;
    },
    selectForMenu(node) {
      current.value = node;
      if (!node.isSelected()) selectOnly(node);
    },
    selectWhere,
    selectAll: () => selectWhere(() => true),
    triggerSelectAll() {
      const isAll = selected.value.length === nodes().length;
      selectWhere(() => !isAll);
    },
    clear() {
      anchor = undefined;
      selectWhere(() => false);
    },
  };
}

/** The folder whose children these are, all of them: it knows the selected ones at once. */
function folderOf(nodes: FileNode[]): FileNode | undefined {
  const parent = nodes[0]?.getParent();
  return parent?.getKidNodes() === nodes ? parent : undefined;
}
