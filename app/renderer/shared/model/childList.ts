import { toRaw } from 'vue';
import { afterNaming } from './afterNaming';
import type { FileNode } from './fileNode';
import { sortBy, type SortOrder } from '../base/sortBy';

type Kind = 'dirs' | 'files' | 'nodes';

/**
 * The children of a folder: split by kind, in display order, and by id.
 *
 * There may be very many, so the lists hold the records behind the reactive nodes. A list that is
 * handed out never changes; after a change there is another, so whoever shows it sees the difference.
 */
export class ChildList {
  private records: Record<Kind, FileNode[]> = { dirs: [], files: [], nodes: [] };
  private readonly handedOut = new Map<Kind | 'selected', FileNode[]>();
  private readonly byId = new Map<string, FileNode>();
  /** Children that got another id since they were added, with the id under which they are held. */
  private readonly renamed = new Map<FileNode, string>();
  private readonly removedIds: string[] = [];

  constructor(readonly parent: FileNode) {}

  get size(): number {
    return this.records.nodes.length;
  }

  /** Folders, files, or all in display order. */
  get(kind: Kind): FileNode[] {
    return this.handOut(kind, () => this.records[kind]);
  }

  getSelected(): FileNode[] {
    return this.handOut('selected', () => this.records.nodes.filter((record) => record._selected));
  }

  /** A child by the id under which it was added. */
  find(id: string): FileNode | undefined {
    return this.byId.get(id)?._self;
  }

  /** Whether one of the same kind has the node's name. Of thousands that arrive, each asks. */
  hasNamesake(node: FileNode): boolean {
    const { _is_dir, _name } = toRaw(node);
    return this.records[_is_dir ? 'dirs' : 'files'].some((record) => record._name === _name);
  }

  /** Appends the nodes whose ids are new and answers how many they were. */
  append(nodes: readonly FileNode[]): number {
    const before = this.size;
    for (const node of nodes) {
      const record = toRaw(node);
      if (!this.take(record)) continue;
      this.records.nodes.push(record);
      this.records[record._is_dir ? 'dirs' : 'files'].push(record);
    }
    this.changed();
    return this.size - before;
  }

  /** Puts a folder ahead of all, a file ahead of the files. Answers false when its id is known. */
  prepend(node: FileNode): boolean {
    const record = toRaw(node);
    if (!this.take(record)) return false;
    const { dirs, files, nodes } = this.records;
    const position = record._is_dir ? 0 : files[0] ? nodes.indexOf(files[0]) : nodes.length;
    (record._is_dir ? dirs : files).unshift(record);
    nodes.splice(position, 0, record);
    this.changed();
    return true;
  }

  /**
   * Puts a node where this order has it among its kind, one that is held already as well. Answers false for a new one
   * that belongs behind the end of what is listed so far: it comes with its page.
   */
  place(node: FileNode, compare: (first: FileNode, second: FileNode) => number): boolean {
    const record = toRaw(node);
    const isHeld = record._holder === this;
    const { dirs, files } = this.records;
    const kind = (record._is_dir ? dirs : files).filter((other) => other !== record);
    let [place, end] = [0, kind.length];
    while (place < end) {
      const middle = (place + end) >> 1;
      if (compare(kind[middle]!, record) > 0) end = middle;
      else place = middle + 1;
    }
    const isAtEnd = place === kind.length && (!record._is_dir || files.length === 0);
    if (!isHeld && isAtEnd && !this.parent._load_done) return false;
    if (!isHeld && !this.take(record)) return true;
    kind.splice(place, 0, record);
    if (record._is_dir) this.arrange(kind, files);
    else this.arrange(dirs, kind);
    return true;
  }

  /**
   * Takes out the children with the nodes' ids and answers how many they were. One whose name is being typed
   * goes once that has ended; a placeholder has nobody but its maker to remove it.
   */
  remove(nodes: readonly FileNode[]): number {
    let left = 0;
    for (const node of nodes) {
      const record = toRaw(node);
      const child = this.findSame(record._id);
      const leave = () => this.parent.removeNode(node);
      if (child && !child._tempcreate && afterNaming(child._self, leave)) continue;
      this.removedIds.push(record._id);
      if (record._parent === this.parent) record._parent = undefined;
      if (!child) continue;
      this.release(child);
      left += 1;
    }
    if (left === 0) return 0;
    for (const kind of ['dirs', 'files', 'nodes'] as const) {
      this.records[kind] = this.records[kind].filter((record) => record._holder === this);
    }
    this.changed();
    return left;
  }

  /** Holds these from now on and no others, folders ahead of files. */
  set(nodes: readonly FileNode[]): void {
    // A page mostly changes only the end of a long list.
    const before = this.records.nodes;
    const shown = this.get('nodes');
    let same = 0;
    while (same < nodes.length && shown[same] === nodes[same]) same += 1;
    const wanted = new Set(nodes.slice(same).map((node) => toRaw(node)));
    const { dirs } = this.records;
    const isArranged = dirs.length === 0 || before[dirs.length - 1] === dirs.at(-1);
    if (same === before.length && isArranged && ![...wanted].some((record) => record._is_dir)) {
      this.append(nodes.slice(same));
      const added = this.records.nodes.slice(same).map((record) => record._self);
      this.handedOut.set('nodes', shown.concat(added));
      return;
    }
    for (const record of before.slice(same)) if (!wanted.has(record)) this.release(record);
    const rest = [...wanted].filter((record) => record._holder === this || this.take(record));
    const held = before.slice(0, same).concat(rest);
    this.arrange(
      held.filter((record) => record._is_dir),
      held.filter((record) => !record._is_dir),
    );
  }

  /** The ids that `remove` was given since the last call. */
  takeRemovedIds(): string[] {
    return this.removedIds.splice(0);
  }

  /** Sorts folders and files among themselves; the folders go ahead. */
  sort<Key>(order: SortOrder<FileNode, Key>): void {
    const { dirs, files } = this.records;
    this.arrange(sortBy(dirs, order), sortBy(files, order));
  }

  /** A child's id is about to change; it stays held under the one it had. */
  keepId(child: FileNode): void {
    if (!this.renamed.has(child)) this.renamed.set(child, child._id);
  }

  /** A child was selected or deselected. Tells the parent once between two readings. */
  selectionChanged(): void {
    if (this.handedOut.delete('selected')) this.parent._selections += 1;
  }

  private arrange(dirs: FileNode[], files: FileNode[]): void {
    this.records = { dirs, files, nodes: [...dirs, ...files] };
    this.changed();
  }

  private changed(): void {
    this.handedOut.clear();
  }

  private handOut(kind: Kind | 'selected', read: () => FileNode[]): FileNode[] {
    const known = this.handedOut.get(kind);
    if (known) return known;
    const list = read().map((record) => record._self);
    this.handedOut.set(kind, list);
    return list;
  }

  private take(record: FileNode): boolean {
    if (this.byId.has(record._id)) return false;
    this.byId.set(record._id, record);
    record._parent = this.parent;
    record._holder = this;
    return true;
  }

  private release(record: FileNode): void {
    this.byId.delete(this.renamed.get(record) ?? record._id);
    this.renamed.delete(record);
    // It may have gone to another folder.
    if (record._parent === this.parent) record._parent = undefined;
    record._holder = undefined;
  }

  private findSame(id: string): FileNode | undefined {
    const child = this.byId.get(id);
    if (child && !this.renamed.has(child)) return child;
    for (const each of this.renamed.keys()) if (each._id === id) return each;
    return undefined;
  }
}
