import { computed } from 'vue';
import type { FileNode } from '@shared/model/fileNode';
import { clickedItem, createItemClicks, pressedItem, type ItemEmit } from './itemClicks';

interface ItemProps {
  readonly fileNode: FileNode;
  /** The id of the node whose name is being edited in this list, or empty. */
  readonly editingItemKey: string;
}

/** What a row and a tile have in common: the item's state, and what clicks on it mean. */
export function useItem(props: ItemProps, emit: ItemEmit) {
  const node = (): FileNode => props.fileNode;
  const pressed = pressedItem(node);
  const clicked = clickedItem(node, pressed);
  const selected = computed(() => props.fileNode.isSelected());

  return {
    node,
    pressed,
    selected,
    isEditing: computed(() => props.fileNode.isRenaming()),
    name: computed(() => props.fileNode.getName()),
    click: createItemClicks(clicked, () => props.editingItemKey !== '', emit),

    check(event: MouseEvent): void {
      emit(event.shiftKey ? 'shiftAndClick' : 'ctrlAndClick', clicked(event));
    },

    openMenu(event: MouseEvent): void {
      emit('itemContextmenu', props.fileNode, { x: event.clientX, y: event.clientY });
    },
  };
}
