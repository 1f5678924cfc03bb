import type { ListItem } from '@shared/model/listItem';
import { beginsInView, placeRowsAway, rowsOfKey, type RowLayout } from '../list/rowLayout';
import { awaitsAll, type NodeSelection } from './nodeSelection';

export interface ListKeyboardOptions<Item extends ListItem> {
  nodes: () => Item[];
  selection: NodeSelection<Item>;
  /** The item that has the keyboard is marked. */
  showsKeyboard: () => boolean;
  /** The places of the first and the last item that the user sees. */
  inView: () => readonly [number, number];
  /** Tiles in a row; 1 in a list. */
  columns: () => number;
  layout: RowLayout;
  /** Rows in view. */
  pageRows: () => number;
  reveal: (place: number) => void;
  open: (node: Item) => void;
  rename: (node: Item) => void;
  openMenu: (node: Item) => void;
  openParent: () => void;
  /** End was pressed; `again` does the same in a list that has grown meanwhile. */
  followEndKey: (event: KeyboardEvent, again: () => void) => void;
}

interface ListKeyboard {
  /** Answers whether the list has taken the key. */
  press: (event: KeyboardEvent) => boolean;
  /** Selects what a key is for that others carry out. */
  selectForKey: () => void;
}

/** The place to which a key leads from another. */
type Step = (from: number) => number;

/**
 * The keys of a focused list: arrows, Home, End and the page keys move and select (with Shift a
 * range, with Ctrl without selecting), Space toggles, Enter opens, F2 renames, Backspace or Alt+Up
 * goes to the parent folder, Ctrl+A selects everything, Esc nothing, Shift+F10 or the menu key opens the menu.
 */
export function createListKeyboard<Item extends ListItem>(
  options: ListKeyboardOptions<Item>,
): ListKeyboard {
  const { selection } = options;

  function stepOf(key: string): Step | undefined {
    const rows = rowsOfKey(key, options.pageRows());
    if (rows) return (from) => placeRowsAway(options.layout, from, rows);
    if (options.columns() <= 1) return undefined;
    if (key === 'ArrowRight') return (from) => from + 1;
    return key === 'ArrowLeft' ? (from) => from - 1 : undefined;
  }

  function placeOfKeyboard(): number {
    const { value: current } = selection.current;
    return current ? options.nodes().indexOf(current) : -1;
  }

  function showsItsPlace(): boolean {
    const [first, last] = options.inView();
    const place = placeOfKeyboard();
    return options.showsKeyboard() && place >= first && place <= last;
  }

  function move(step: Step, event: KeyboardEvent): void {
    const nodes = options.nodes();
    const from = placeOfKeyboard();
    const inView = options.inView();
    const goesOn = (event.shiftKey && from >= 0) || !beginsInView(event.key, from, inView);
    const place = Math.min(Math.max(goesOn ? step(from) : inView[0], 0), nodes.length - 1);
    const node = nodes[place];
    if (!node) return;
    if (event.shiftKey) selection.extendTo(node);
    else if (event.ctrlKey) selection.current.value = node;
    else selection.singleSelect(node);
    options.reveal(place);
  }

  /** What every key is for: the selected items, or else the one that the user sees to have the keyboard. */
  function itemsOfKeys(): Item[] {
    const { selected, current } = selection;
    const nodes = options.nodes();
    const isOther = selected.value.length > 0 || awaitsAll(nodes) || !showsItsPlace();
    if (isOther) return selected.value;
    return nodes.filter((node) => node === current.value && !node.isTempcreate?.());
  }

  function act(event: KeyboardEvent): boolean {
    if (event.key === 'Backspace' || (event.altKey && event.key === 'ArrowUp')) {
      options.openParent();
      return true;
    }
    if (event.ctrlKey && event.key.toLowerCase() === 'a') {
      selection.selectAll();
      return true;
    }
    if (event.key === 'Escape' && selection.clear()) return true;
    if (event.altKey || event.metaKey) return false;
    const step = stepOf(event.key);
    if (step) {
      move(step, event);
      if (event.key === 'End') options.followEndKey(event, () => move(step, event));
      return true;
    }
    const { value: current } = selection.current;
    const place = placeOfKeyboard();
    if (event.key === ' ' && current && place >= 0) {
      selection.ctrlAndClick(current);
      options.reveal(place);
      return true;
    }
    const items = itemsOfKeys();
    const node = items.find((item) => item === current) ?? items[0];
    if (!node) return false;
    if (event.key === 'Enter') {
      // Held down, it would go on into every folder that it opens.
      if (event.repeat) return true;
      options.reveal(options.nodes().indexOf(node));
      options.open(node);
    } else if (event.key === 'F2') {
      selection.selectOnly(node);
      options.rename(node);
    } else if (event.key === 'ContextMenu' || (event.shiftKey && event.key === 'F10')) {
      options.openMenu(node);
    } else return false;
    return true;
  }

  return {
    press(event) {
      const isOnList = event.target === event.currentTarget;
      if (!isOnList || !act(event)) return false;
      event.preventDefault();
      event.stopPropagation();
      return true;
    },
    selectForKey() {
      const [item] = itemsOfKeys();
      if (item && selection.selected.value.length === 0) selection.selectOnly(item);
    },
  };
}
