import {
  computed,
  ref,
  shallowRef,
  toValue,
  watch,
  type ComputedRef,
  type MaybeRefOrGetter,
  type Ref,
  type ShallowRef,
} from 'vue';
import type { FileNode } from '@shared/model/fileNode';
import type { ListItem } from '@shared/model/listItem';
import type { ItemEvents } from '../items/itemClicks';
import { rangesMeet, type Range } from '../selection/bandGeometry';
import { createListKeyboard } from '../selection/listKeyboard';
import { createNodeSelection, folderOf, type NodeSelection } from '../selection/nodeSelection';
import type { SelectBoxBinding } from '../selection/selectBox';
import { newListId } from './newListId';
import { fullRows, type RowLayout } from './rowLayout';
import { useVisibleRows, type VisibleRows } from './visibleRows';

/** What rows and tiles alike ask of the view that shows them. */
export interface ItemListEvents<Item = FileNode> {
  /** The node is to be opened. */
  itemClick: [node: Item];
  /** The selection is already adjusted; the position is the pointer's in the window. */
  itemContextmenu: [position: { x: number; y: number }];
  loadMore: [];
  /** The node's temporary name holds the new name. */
  confirmRename: [node: Item];
  /** An empty temporary name means that the user gave up. */
  confirmCreate: [node: Item];
  cancelOnlineEdit: [node: Item];
  /** F2 on a node. */
  itemRename: [node: Item];
  /** Backspace or Alt+Up. */
  openParent: [];
}

type ItemListEmit<Item> = <Name extends keyof ItemListEvents>(
  name: Name,
  ...values: ItemListEvents<Item>[Name]
) => void;

export interface ItemListOptions<Item extends ListItem> {
  nodes: () => Item[];
  hasLoadDone: () => boolean;
  /** Items in a row; 1 when missing. */
  columns?: () => number;
  /** Without it every row but the last is full. */
  layout?: RowLayout;
  rowHeight: MaybeRefOrGetter<number>;
  /** Where an item lies in the scrolled content. Without it each is a row, with a pixel below it. */
  itemRange?: (place: number) => Range;
  selectable: () => boolean;
  clearsByOutsideClick: () => boolean;
  keepsOthers?: () => boolean;
  emit: ItemListEmit<Item>;
}

/** What the scrolling element of a list needs of it. `ZvItemBox` is that element. */
export interface ItemBox extends Pick<VisibleRows, 'totalHeight'> {
  scrollBox: ShallowRef<HTMLElement | null>;
  count: () => number;
  hasLoadDone: () => boolean;
  selectBox: SelectBoxBinding;
  press: (event: KeyboardEvent) => void;
  /** The user works with the keyboard, so the list shows where that is. */
  showsKeyboard: Readonly<Ref<boolean>>;
  /** The element's own, with which the list knows that. */
  focusEvents: { focus: () => void; blur: () => void; mousedown: () => void };
  /** The id of the drawn item that has the keyboard. */
  activeDescendant: ComputedRef<string | undefined>;
}

export interface ItemList<Item extends ListItem> extends ItemBox, VisibleRows {
  selection: NodeSelection<Item>;
  visibleItems: ComputedRef<VisibleItem<Item>[]>;
  /** The id of the node whose name is being edited, or empty. */
  editingItemKey: Readonly<Ref<string>>;
  itemEvents: { [Name in keyof ItemEvents]: (...values: ItemEvents<Item>[Name]) => void };
  /** The keyboard is the list's and goes on from this item. */
  focus: (startingAt?: Item) => void;
  /** The id that an item's element must have. */
  elementId: (node: Item) => string;
}

export interface VisibleItem<Item> {
  node: Item;
  place: number;
  /**
   * Names the component that draws it. One that scrolls out of view goes on to draw the next that
   * comes in; only the node being edited has its own.
   */
  key: string | number;
}

/** The inside of any list or grid of rows of one height: selection, keyboard, what is drawn. */
export function useItemList<Item extends ListItem>(options: ItemListOptions<Item>): ItemList<Item> {
  const { nodes, hasLoadDone, columns = () => 1, itemRange = rowRange, emit } = options;
  const scrollBox = shallowRef<HTMLElement | null>(null);
  const count = () => nodes().length;
  const layout = options.layout ?? fullRows(count, columns);
  const selection = createNodeSelection(nodes, { keepsOthers: options.keepsOthers });

  const editingNode = computed<Item | undefined>((before) =>
    [selection.selected.value[0], selection.current.value, nodes()[0], before].find(
      (node) => (node?.isRenaming?.() || node?.isTempcreate?.()) && nodes().includes(node),
    ),
  );
  const editingItemKey = ref('');
  watch(
    editingNode,
    (node) => {
      editingItemKey.value = node?.getId() ?? '';
      // The keyboard stays there after the editing, or with what takes a placeholder's place.
      if (node) selection.current.value = node;
    },
    { immediate: true },
  );

  const visible = useVisibleRows(scrollBox, {
    count: layout.rowCount,
    height: options.rowHeight,
    keptRow: () => (editingNode.value ? layout.rowOf(nodes().indexOf(editingNode.value)) : -1),
    nearEnd: (scrolled) => {
      if (scrolled || !hasLoadDone()) emit('loadMore');
    },
  });
  const visibleItems = computed(() => {
    return visible.rows.value.flatMap((row) => {
      const start = layout.startOf(row);
      return nodes()
        .slice(start, layout.startOf(row + 1))
        .map((node, column) => ({ node, place: start + column, key: keyOf(node, row, column) }));
    });
  });
  function keyOf(node: Item, row: number, column: number): string | number {
    if (node === editingNode.value) return node.getId();
    return (row % visible.rowLimit.value) * columns() + column;
  }

  watch(
    () => folderOf(nodes()),
    (folder, before) => {
      if (folder && before && folder !== before && scrollBox.value) scrollBox.value.scrollTop = 0;
    },
  );

  function focus(startingAt?: Item): void {
    if (startingAt) selection.lastItemSelect(startingAt);
    scrollBox.value?.focus({ preventScroll: true });
  }

  const showsKeyboard = ref(false);
  const pressKey = createListKeyboard({
    nodes,
    selection,
    columns,
    layout,
    pageRows: () => Math.floor((scrollBox.value?.clientHeight ?? 0) / toValue(options.rowHeight)),
    reveal: (place) => visible.scrollToRow(layout.rowOf(place)),
    open: (node) => emit('itemClick', node),
    rename: (node) => emit('itemRename', node),
    openMenu: openMenuByKey,
    openParent: () => emit('openParent'),
  });

  function openMenuByKey(node: Item): void {
    const box = scrollBox.value;
    if (!box) return;
    const place = nodes().indexOf(node);
    selection.selectForMenu(node);
    visible.scrollToRow(layout.rowOf(place));
    const { left, top } = box.getBoundingClientRect();
    const { x1, y2 } = itemRange(place);
    emit('itemContextmenu', { x: left + x1 + 80, y: top + y2 - box.scrollTop });
  }

  const listId = newListId();
  const elementId = (node: Item) => `${listId}-${node.getId()}`;
  const activeDescendant = computed(() => {
    const drawn = visibleItems.value.find(({ node }) => node === selection.current.value);
    return drawn && elementId(drawn.node);
  });

  function rowRange(place: number): Range {
    const height = toValue(options.rowHeight);
    const x2 = scrollBox.value?.clientWidth ?? 0;
    return { x1: 0, x2, y1: place * height, y2: (place + 1) * height - 1 };
  }

  function selectCovered(range: Range): void {
    let last = -1;
    selection.selectWhere((place) => {
      const covered = rangesMeet(itemRange(place), range);
      if (covered) last = place;
      return covered;
    });
    const node = nodes()[last];
    if (node) selection.lastItemSelect(node);
  }

  return {
    ...visible,
    scrollBox,
    count,
    hasLoadDone,
    selection,
    visibleItems,
    editingItemKey,
    focus,
    elementId,
    activeDescendant,
    selectBox: {
      selectEnable: options.selectable,
      selectCallback: (drawing) => {
        if (!drawing && options.clearsByOutsideClick()) selection.clear();
      },
      selectRange: selectCovered,
    },
    itemEvents: {
      singleSelect: selection.singleSelect,
      ctrlAndClick: selection.ctrlAndClick,
      shiftAndClick: selection.shiftAndClick,
      lastItemSelect: selection.lastItemSelect,
      itemClick(node) {
        selection.lastItemSelect(node);
        emit('itemClick', node);
      },
      blurEditingItem() {
        if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
        editingItemKey.value = '';
      },
      itemContextmenu(node, position) {
        selection.selectForMenu(node);
        emit('itemContextmenu', position);
      },
      confirmRename: (node) => emit('confirmRename', node),
      confirmCreate: (node) => emit('confirmCreate', node),
      cancelOnlineEdit: (node) => emit('cancelOnlineEdit', node),
      leaveEditing: () => focus(),
    },
    showsKeyboard,
    focusEvents: {
      focus: () => (showsKeyboard.value = scrollBox.value?.matches(':focus-visible') ?? false),
      blur: () => (showsKeyboard.value = false),
      mousedown: () => (showsKeyboard.value = false),
    },
    press(event) {
      // Shortcuts, and the keys held for a click, are used with the mouse, too.
      if (pressKey(event)) showsKeyboard.value = true;
    },
  };
}
