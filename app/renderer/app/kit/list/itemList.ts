import {
  computed,
  ref,
  toValue,
  watch,
  type ComputedRef,
  type MaybeRefOrGetter,
  type Ref,
} from 'vue';
import type { FileNode } from '@shared/model/fileNode';
import type { ListItem } from '@shared/model/listItem';
import type { ItemEvents } from '../items/itemClicks';
import { spokenKind } from '../items/spokenKind';
import { rangesMeet, type Range } from '../selection/bandGeometry';
import {
  createNodeSelection,
  folderOf,
  type NodeSelection,
  type SelectionOptions,
} from '../selection/nodeSelection';
import type { SelectBoxBinding } from '../selection/selectBox';
import { ITEM_ATTRIBUTE } from '../selection/selectItem';
import { useListBox, type ListBox, type ListBoxItems } from './listBox';
import { keepPlace } from './keepPlace';
import { fullRows, type RowLayout } from './rowLayout';
import { useVisibleRows, type VisibleRows } from './visibleRows';

/** What rows and tiles alike ask of the view that shows them. */
export interface ItemListEvents<Item = FileNode> {
  /** The node is to be opened. */
  itemClick: [node: Item];
  /** The selection is already adjusted; the position is one in the window. */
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

export interface ItemListOptions<Item extends ListItem> extends SelectionOptions {
  nodes: () => Item[];
  /** Items in a row; 1 when missing. */
  columns?: () => number;
  /** Without it every row but the last is full. */
  layout?: RowLayout;
  rowHeight: MaybeRefOrGetter<number>;
  /** Where an item lies in the scrolled content. Without it each is a row, with a pixel below it. */
  itemRange?: (place: number) => Range;
  selectable: () => boolean;
  clearsByOutsideClick: () => boolean;
  emit: ItemListEmit<Item>;
}

/** What the scrolling element of a list needs of it. `ZvItemBox` is that element. */
export interface ItemBox extends ListBox, Pick<VisibleRows, 'totalHeight' | 'cutOff'> {
  selectBox: SelectBoxBinding;
}

export interface ItemList<Item extends ListItem> extends ItemBox, VisibleRows, ListBoxItems<Item> {
  selection: NodeSelection<Item>;
  visibleItems: ComputedRef<VisibleItem<Item>[]>;
  /** The id of the node whose name is being edited, or empty. */
  editingItemKey: Readonly<Ref<string>>;
  itemEvents: { [Name in keyof ItemEvents]: (...values: ItemEvents<Item>[Name]) => void };
  /** What every item's element must have. */
  itemAttributes: (node: Item, place: number) => Record<string, unknown>;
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
  const count = () => nodes().length;
  const layout = options.layout ?? fullRows(count, columns);
  const selection = createNodeSelection(nodes, options);

  const editingNode = computed<Item | undefined>((before) =>
    [selection.selected.value[0], selection.current.value, nodes()[0], before].find(
      (node) => node?.isRenaming?.() && nodes().includes(node),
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

  const listBox = useListBox<Item>({
    nodes,
    hasLoadDone,
    loadAll: options.loadAll,
    selection,
    columns,
    layout,
    isDrawn: (node) => visibleItems.value.some((item) => item.node === node),
    inView() {
      const [first, last] = visible.rowsInView();
      return [layout.startOf(first), layout.startOf(last + 1) - 1];
    },
    pageRows: () => Math.floor((scrollBox.value?.clientHeight ?? 0) / toValue(options.rowHeight)),
    reveal: (place) => visible.scrollToRow(layout.rowOf(place)),
    open: (node) => emit('itemClick', node),
    rename: (node) => emit('itemRename', node),
    openMenu: openMenuByKey,
    openParent: () => emit('openParent'),
  });
  const scrollBox: Ref<HTMLElement | null> = listBox.element;

  const visible = useVisibleRows(scrollBox, {
    count: layout.rowCount,
    height: options.rowHeight,
    nearEnd: (scrolled) => {
      if (scrolled || !hasLoadDone()) emit('loadMore');
    },
  });
  keepPlace(scrollBox, {
    nodes,
    layout,
    rowHeight: () => toValue(options.rowHeight),
    visible,
    edited: () => editingNode.value,
    current: () => selection.current.value,
  });
  const visibleItems = computed(() => {
    const items = visible.rows.value.flatMap((row) => {
      const start = layout.startOf(row);
      return nodes()
        .slice(start, layout.startOf(row + 1))
        .map((node, column) => ({ node, place: start + column, key: keyOf(node, row, column) }));
    });
    const node = editingNode.value;
    if (!node || items.some((item) => item.node === node)) return items;
    // It stays drawn wherever the list is scrolled, without the others of its row.
    const edited = { node, place: nodes().indexOf(node), key: node.getId() };
    return [...items, edited].sort((one, other) => one.place - other.place);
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
    ...listBox,
    focus(startingAt) {
      listBox.focus(startingAt);
      const place = startingAt ? nodes().indexOf(startingAt) : -1;
      if (place >= 0) visible.scrollToRow(layout.rowOf(place));
    },
    selection,
    visibleItems,
    editingItemKey,
    itemAttributes: (node, place) => ({
      id: listBox.elementId(node),
      class: { 'is-current': selection.current.value === node },
      role: 'option',
      'aria-posinset': place + 1,
      'aria-setsize': count(),
      ...spokenKind(node),
      [ITEM_ATTRIBUTE]: '',
    }),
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
      leaveEditing() {
        editingItemKey.value = '';
        listBox.focus();
      },
    },
  };
}
