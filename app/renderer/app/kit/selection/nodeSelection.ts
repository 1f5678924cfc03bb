import {
  computed,
  inject,
  nextTick,
  onScopeDispose,
  shallowRef,
  toRaw,
  watch,
  type ComputedRef,
  type InjectionKey,
  type ShallowRef,
} from 'vue';
import { FileNode } from '@shared/model/fileNode';
import type { ListItem } from '@shared/model/listItem';
import { followUser, zvToast } from '@shared/ui/dialogs';
import { showWhile } from '@shared/ui/progress';

/** The selection rules that rows and tiles share. The flags live on the nodes themselves. */
export interface NodeSelection<Item extends ListItem> {
  /** In display order. */
  readonly selected: ComputedRef<Item[]>;
  /**
   * The node that mouse or keyboard touched last; the keyboard goes on from it. When it leaves the
   * list, the one that takes its place.
   */
  readonly current: ShallowRef<Item | undefined>;
  singleSelect(node: Item): void;
  /** Selects it alone, also where clicks keep the others. */
  selectOnly(node: Item): void;
  ctrlAndClick(node: Item): void;
  /**
   * Selects exactly the range from the anchor, the node selected last, to this one. Without an
   * anchor it adds the node.
   */
  shiftAndClick(node: Item): void;
  /** The same by keyboard: without an anchor the range begins where the keyboard has been. */
  extendTo(node: Item): void;
  lastItemSelect(node: Item): void;
  /** A right click keeps the selection it falls on and replaces any other. */
  selectForMenu(node: Item): void;
  /** Selects the nodes whose place in the list passes, and no others. */
  selectWhere(passes: (place: number) => boolean): void;
  /**
   * All of the list: what isn't held yet is listed first, and what others have added since it was listed follows.
   * Any other choice meanwhile counts instead.
   */
  selectAll(): void;
  readonly isAll: ComputedRef<boolean>;
  /** Clears the selection when it holds everything. */
  triggerSelectAll(): void;
  /** Forgets the anchor as well, and answers whether anything was selected or waited for. */
  clear(): boolean;
}

export interface SelectionOptions {
  hasLoadDone: () => boolean;
  /** Lists the rest, and answers whether the list is whole. */
  loadAll: () => Promise<boolean>;
  keepsOthers?: () => boolean;
}

/** Lists anew what others have changed since it was listed, and answers whether they had. */
export const CATCH_UP: InjectionKey<() => Promise<unknown>> = Symbol('catchUp');

/** The lists of which everything will be selected once their rest has come. */
const awaited = new Set<() => readonly ListItem[]>();

/** "Select all" still lists the rest of these; until that is there none is selected. */
export function awaitsAll(items: readonly ListItem[]): boolean {
  return [...awaited].some((nodes) => nodes() === items);
}

export function createNodeSelection<Item extends ListItem>(
  nodes: () => Item[],
  options: SelectionOptions,
): NodeSelection<Item> {
  const catchUp = inject(CATCH_UP, async () => false);
  let anchor: Item | undefined;
  let lastChoice = 0;
  const current = shallowRef<Item>();
  const selected = computed(() => {
    const folder = folderOf(nodes());
    if (folder) return folder.getSelectedKids() as ListItem[] as Item[];
    return nodes().filter((node) => node.isSelected());
  });

  watch(nodes, (now, before) => {
    const { value: left } = current;
    if (!left || now.length === 0 || now.includes(left)) return;
    // A list that was emptied first comes with items of its own.
    const same = now.find((node) => node.getId() === left.getId());
    if (same ?? before.includes(left)) current.value = same ?? successorOf(left, before, now);
  });

  const isAll = computed(() => {
    const count = nodes().length;
    return count > 0 && options.hasLoadDone() && selected.value.length === count;
  });

  /** The user has chosen something: a wish for all that still waits is given up. */
  function choose(): void {
    lastChoice += 1;
    awaited.delete(nodes);
  }
  onScopeDispose(choose);

  function mark(passes: (place: number) => boolean): void {
    nodes().forEach((node, place) => node.setSelected(passes(place)));
  }

  function selectWhere(passes: (place: number) => boolean): void {
    choose();
    mark(passes);
  }

  function selectOnly(node: Item): void {
    const place = nodes().indexOf(node);
    selectWhere((each) => each === place);
  }

  async function selectAll(): Promise<void> {
    const before = new Set(selected.value);
    const folder = folderOf(nodes());
    // Until all are there none is selected: a "delete" would take a part for all.
    selectWhere(() => false);
    awaited.add(nodes);
    const choice = lastChoice;
    const isWanted = () => choice === lastChoice && (!folder || folderOf(nodes()) === folder);
    const listAll = () => showWhile(options.loadAll(), '正在列出全部项目');
    const isWhole = await listAll();
    const take = () => mark((place) => isWhole || before.has(nodes()[place]!));
    const drawn = nodes();
    if (isWanted()) take();
    // What has come now is in the list with the next rendering.
    await nextTick();
    if (choice === lastChoice) awaited.delete(nodes);
    if (!isWanted()) return;
    if (nodes() !== drawn) take();
    if (!isWhole) return zvToast.warn('未能列出全部项目，请重新全选');

    const { length } = nodes();
    const hasGoneOn = followUser();
    const hasNews = (await catchUp()) && (await listAll().finally(nextTick));
    // A question about the selected ones may be open, and nothing else may be marked behind it.
    if (!hasNews || !isWanted() || hasGoneOn()) return;
    mark(() => true);
    const count = nodes().length;
    if (count > length) zvToast.info(`已选择 ${count} 项，可能还有新项目陆续加入`);
  }

  /** One that was listed anew may be another object. */
  function placeOfAnchor(): number {
    const id = toRaw(anchor)?.getId();
    return nodes().findIndex((node) => toRaw(node).getId() === id);
  }

  function shiftAndClick(node: Item): void {
    choose();
    current.value = node;
    const from = placeOfAnchor();
    if (from < 0) {
      node.setSelected(true);
      anchor = node;
      return;
    }
    const to = nodes().indexOf(node);
    if (to < 0) return;
    selectWhere((place) => place >= Math.min(from, to) && place <= Math.max(from, to));
  }

  return {
    selected,
    current,
    isAll,
    selectOnly,
    singleSelect(node) {
      current.value = anchor = node;
      if (options.keepsOthers?.()) node.setSelected(!node.isSelected());
      else selectOnly(node);
    },
    ctrlAndClick(node) {
      choose();
      current.value = node;
      node.setSelected(!node.isSelected());
      if (node.isSelected()) anchor = node;
    },
    shiftAndClick,
    extendTo(node) {
      if (placeOfAnchor() < 0) anchor = current.value;
      shiftAndClick(node);
    },
    lastItemSelect(node) {
      choose();
      current.value = anchor = node;
    },
    selectForMenu(node) {
      choose();
      current.value = node;
      if (!node.isSelected()) selectOnly(node);
    },
    selectWhere,
    selectAll: () => void selectAll(),
    triggerSelectAll() {
      if (isAll.value) selectWhere(() => false);
      else void selectAll();
    },
    clear() {
      const hadAny = selected.value.length > 0 || awaited.has(nodes);
      anchor = undefined;
      selectWhere(() => false);
      return hadAny;
    },
  };
}

/** The item that now stands where another stood; none when the list is about other things. */
function successorOf<Item extends ListItem>(
  left: Item,
  before: Item[],
  now: Item[],
): Item | undefined {
  const held = new Set(now);
  // Another folder; but the first item of an empty one takes its placeholder's place.
  if (!left.isTempcreate?.() && !before.some((item) => held.has(item))) return undefined;
  const ahead = before.slice(0, before.indexOf(left)).findLast((item) => held.has(item));
  return now[ahead ? now.indexOf(ahead) + 1 : 0] ?? now.at(-1);
}

/**
 * The folder that lists exactly these, as its children or in sections: it knows the selected ones
 * at once.
 */
export function folderOf(nodes: readonly ListItem[]): FileNode | undefined {
  let above = nodes[0] instanceof FileNode ? nodes[0].getParent() : undefined;
  for (; above instanceof FileNode; above = above.getParent()) {
    if (above.getKidNodes() === nodes) return above;
  }
  return undefined;
}
