import type { FileNode } from '@shared/model/fileNode';
import type { NodeSelection } from './nodeSelection';

export interface ListKeyboardOptions {
  nodes: () => FileNode[];
  selection: NodeSelection;
  /** Tiles in a row; 1 in a list. */
  columns: () => number;
  /** Rows in view. */
  pageRows: () => number;
  reveal: (place: number) => void;
  open: (node: FileNode) => void;
  rename: (node: FileNode) => void;
  openParent: () => void;
}

/**
 * The keys of a focused list: arrows, Home, End and the page keys move and select (with Shift a
 * range, with Ctrl without selecting), Space toggles, Enter opens, F2 renames, Backspace or Alt+Up
 * goes to the parent folder, Ctrl+A selects everything.
 */
export function createListKeyboard(options: ListKeyboardOptions): (event: KeyboardEvent) => void {
  const { selection } = options;

  function step(key: string): number | undefined {
    const columns = options.columns();
    const page = Math.max(1, options.pageRows() - 1) * columns;
    const steps: Record<string, number> = {
      ArrowDown: columns,
      ArrowUp: -columns,
      PageDown: page,
      PageUp: -page,
      Home: -Infinity,
      End: Infinity,
    };
    if (columns > 1) Object.assign(steps, { ArrowRight: 1, ArrowLeft: -1 });
    return steps[key];
  }

  function move(distance: number, event: KeyboardEvent): void {
    const nodes = options.nodes();
    const from = selection.current.value ? nodes.indexOf(selection.current.value) : -1;
    const last = nodes.length - 1;
    const isEntering = from < 0 && distance !== Infinity;
    const place = isEntering ? 0 : Math.min(Math.max(from + distance, 0), last);
    const node = nodes[place];
    if (!node) return;
    if (event.shiftKey) selection.shiftAndClick(node);
    else if (event.ctrlKey) selection.current.value = node;
    else selection.singleSelect(node);
    options.reveal(place);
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
    if (event.altKey || event.metaKey) return false;
    const distance = step(event.key);
    if (distance !== undefined) {
      move(distance, event);
      return true;
    }
    const selected = selection.selected.value;
    const node = selected.length === 1 ? selected[0] : selection.current.value;
    if (!node || !options.nodes().includes(node)) return false;
    if (event.key === 'Enter') options.open(node);
    else if (event.key === 'F2') options.rename(node);
    else if (event.key === ' ') selection.ctrlAndClick(node);
    else return false;
    return true;
  }

  return (event) => {
    const isOnList = event.target === event.currentTarget;
    if (!isOnList || !act(event)) return;
    event.preventDefault();
    event.stopPropagation();
  };
}
