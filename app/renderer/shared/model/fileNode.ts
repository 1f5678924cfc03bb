import { shallowReactive, toRaw } from 'vue';
import type { ZyvoTeamDirInfo } from '@protocol';
import { ChildList } from './childList';
import { FileRecord, type NodeItem } from './fileRecord';
import { comparisonFor, type ListOrder } from './listOrder';
import { nameMistake } from './nameMistake';
import { nodeOrder, type NodeOrderOptions } from './nodeOrder';
import { teamAuth } from './teamAuth';

/** How a node starts that stands for something under way. */
export interface NodeOptions {
  tempcreate?: boolean;
  renaming?: boolean;
  tempname?: string;
  downloading?: boolean;
  processed?: number;
}

let placeholders = 0;

/** For an item that the service doesn't know yet. The one before it may still be on its way there. */
export function placeholderKey(): string {
  placeholders += 1;
  return `__temp__${placeholders}`;
}

/**
 * One file or folder of a drive tree: what the service says of it, its children, and what the
 * window is doing with it. Built once and reactive from then on, subclasses too, so every view that
 * shows it sees each change. It lives only in the window's memory.
 *
 * A list of children that a getter answers stays as it is; after a change the getter answers
 * another one.
 */
export class FileNode extends FileRecord {
  _tempcreate: boolean | undefined;
  _renaming: boolean;
  _tempname: string;
  _name_refusals = 0;
  _downloading: boolean;
  _processed: number;
  _isCut = false;
  _previewError = false;
  _selected = false;
  _parent: FileNode | undefined = undefined;
  _hide_kid_count = 0;
  _load_done = false;
  _local_version = '';
  _dirty = false;
  _sort_field = '';
  _sort_order = '';
  /** These count changes of the children and of their selection: what views of them watch. */
  _kids_changes = 0;
  _selections = 0;
  /** The reactive node, as everyone but `ChildList` knows it. */
  readonly _self: this;
  /** The list that holds it among its parent's children. */
  _holder: ChildList | undefined = undefined;
  private _selection_seen = false;
  private _kids: ChildList | undefined = undefined;

  constructor(item: NodeItem & NodeOptions) {
    super(item);
    this._tempcreate = item.tempcreate;
    this._renaming = item.renaming ?? false;
    this._tempname = item.tempname ?? '';
    this._downloading = item.downloading ?? false;
    this._processed = item.processed ?? 0;
    this._self = shallowReactive(this) as this;
    return this._self;
  }

  /** In a list by name it goes to its new place. */
  override setName(name: string): void {
    if (name === this._name) return;
    super.setName(name);
    this.followName();
  }
  /** In a list by name it stands where its name leads it, among those that are listed so far. */
  followName(): void {
    const folder = toRaw(this)._holder?.parent;
    if (folder?._sort_field === 'name') folder.insertNode(this);
  }
  isRoot(): boolean {
    return !this._parent;
  }
  getId(): string {
    return this._id;
  }
  /** The parent goes on holding this node under the id it had. */
  setId(id: string): void {
    this._holder?.keepId(toRaw(this));
    this._id = id;
  }
  getPdirKey(): string {
    return this._pdir_key || this.folderAbove()?.getId() || '';
  }
  getPPdirKey(): string {
    return this._ppdir_key || this.folderAbove()?.getPdirKey() || '';
  }
  setPdirKey(key?: string): void {
    this._pdir_key = key || '';
  }
  setPPdirKey(key?: string): void {
    this._ppdir_key = key || '';
  }
  setParent(parent: FileNode | undefined): void {
    this._parent = parent;
  }
  getParent(): FileNode | undefined {
    return this._parent;
  }

  /** Its own team record, else the nearest one above. */
  getTeamInfo(): ZyvoTeamDirInfo | undefined {
    const own = this._zyvo_team_dir_info;
    return own?.auth_level != null ? own : this.folderAbove()?.getTeamInfo();
  }
  setTeamInfo(info: ZyvoTeamDirInfo): void {
    this._zyvo_team_dir_info = {
      ...this._zyvo_team_dir_info,
      ...(info.auth_level && { auth_level: info.auth_level }),
      ...(info.member_num && { member_num: info.member_num }),
    };
  }
  isBelongTeam(): boolean {
    return Boolean(this.getTeamInfo()?.auth_level);
  }
  /** Ask it only of a team's items. */
  hasTeamAuth(right: string): boolean {
    const level = this.getTeamInfo()?.auth_level;
    if (!level) throw new Error('this file is not belong Team');
    const needed = (teamAuth as Record<string, number>)[right];
    return needed ? level <= needed : false;
  }
  /** Whether the user may make folders in this one: at the top of a team only who manages it. */
  mayHoldNewFolder(): boolean {
    return !this.isBelongTeam() || this.hasTeamAuth(this.isRoot() ? 'TEAM_MANAGE' : 'UPLOAD');
  }

  /** What the service doesn't have yet can't be chosen for anything. */
  setSelected(selected: boolean): void {
    const self = toRaw(this);
    if (self._selected === selected || self._tempcreate) return;
    // Writing past the reactivity is much faster, and most children of a large folder are never shown.
    if (self._selection_seen) this._selected = selected;
    else self._selected = selected;
    self._holder?.selectionChanged();
  }
  isSelected(): boolean {
    toRaw(this)._selection_seen = true;
    return Boolean(this._selected);
  }
  /** The selected children in display order. */
  getSelectedKids(): FileNode[] {
    void this._selections;
    return this.watchedChildren().getSelected();
  }

  addHideKidCount(count: number): void {
    this._hide_kid_count += count;
  }
  getHideKidCount(): number {
    return this._hide_kid_count;
  }

  /** A child whose id is already held is left out. */
  addNode(node: FileNode): void {
    this.addNodes([node]);
  }
  addNodes(nodes: readonly FileNode[] = []): void {
    const added = this.children().append(nodes);
    if (added < nodes.length) {
      console.debug(`${nodes.length - added} children of ${this.getId()} alread exists`);
    }
    if (added > 0) this._kids_changes += 1;
  }
  /** Cuts the files back to the first `count`, then adds the nodes. */
  addNodesWithFileCount(nodes: readonly FileNode[], count: number): void {
    this.removeNodes(this.children().get('files').slice(count));
    this.addNodes(nodes);
  }
  /** Cuts the folders back to the first `count`, then adds the nodes. */
  addNodesWithFolderCount(nodes: readonly FileNode[], count: number): void {
    this.removeNodes(this.children().get('dirs').slice(count));
    this.addNodes(nodes);
  }
  /** Puts a folder ahead of all children, a file ahead of the files. */
  unshiftNode(node: FileNode): void {
    if (this.children().prepend(node)) this._kids_changes += 1;
  }
  /** Takes the nodes off the caller's list; they keep its order. */
  unshiftNodes(nodes: FileNode[] = []): void {
    for (let node = nodes.pop(); node; node = nodes.pop()) this.unshiftNode(node);
  }
  /**
   * Puts a node where the order of the list has it, or ahead where none is known. Answers false for one that comes with
   * a later page.
   */
  insertNode(node: FileNode): boolean {
    const compare = comparisonFor({ field: this._sort_field, order: this._sort_order });
    if (!compare) this.unshiftNode(node);
    else if (!this.children().place(node, compare)) return false;
    else this._kids_changes += 1;
    return true;
  }
  /** Puts a node where another one stands, or ahead when that has gone. */
  replaceNode(old: FileNode, node: FileNode): void {
    const place = this.indexOf(old);
    if (place < 0) this.unshiftNode(node);
    else this.setKidNodes(this.getKidNodes().with(place, node));
  }
  removeNode(node: FileNode): void {
    this.removeNodes([node]);
  }
  /** Takes out the children with the nodes' ids. */
  removeNodes(nodes: readonly FileNode[] = []): void {
    if (this.children().remove(nodes) === 0) return;
    if (this.children().size === 0) this._hide_kid_count = 0;
    this._kids_changes += 1;
  }
  /** Its children are these from now on, folders ahead of files. */
  setKidNodes(nodes: readonly FileNode[]): void {
    this.children().set(nodes);
    this._kids_changes += 1;
  }
  takeRemovedIds(): string[] {
    return this.children().takeRemovedIds();
  }
  /** Takes a newer word of the service on the same item; what the window does with it stays. */
  update(newer: FileNode): void {
    for (const [field, value] of Object.entries(toRaw(newer))) {
      if (!windowFields.has(field)) Object.assign(this, { [field]: value });
    }
  }
  /** Back to a folder that was never listed. */
  removeAll(): void {
    this._kids = undefined;
    this._kids_changes += 1;
    this._hide_kid_count = 0;
    this._load_done = false;
    this._local_version = '';
  }

  getKidDirs(): FileNode[] {
    return this.watchedChildren().get('dirs');
  }
  getKidFiles(): FileNode[] {
    return this.watchedChildren().get('files');
  }
  getKidNodes(): FileNode[] {
    return this.watchedChildren().get('nodes');
  }
  /** With those that the service counted but did not list. */
  getKidCount(): number {
    return this.watchedChildren().size + this._hide_kid_count;
  }
  /** This node itself when the id is its own; with `deep` also a loaded one further down. */
  getKid(id: string, deep = false): FileNode | undefined {
    if (this.getId() === id) return this;
    const child = this.watchedChildren().find(id);
    if (child || !deep) return child;
    for (const folder of this.children().get('dirs')) {
      const found = folder.getKid(id, true);
      if (found) return found;
    }
    return undefined;
  }
  getKidImages(): FileNode[] {
    return this.getKidFiles().filter((node) => node.isImage());
  }
  /** Whether a child of the same kind has the node's name. */
  hasNamesake(node: FileNode): boolean {
    return this.children().hasNamesake(node);
  }
  /** The display position of the child with the node's id. */
  indexOf(node: FileNode): number {
    const id = node.getId();
    return this.getKidNodes().findIndex((each) => toRaw(each)._id === id);
  }

  setLoadDone(done: unknown): void {
    this._load_done = Boolean(done);
  }
  isLoadDone(): boolean {
    return this._load_done;
  }
  setLocalVersion(version: string): void {
    this._local_version = version;
  }
  getLocalVersion(): string {
    return this._local_version;
  }
  setDirty(dirty: boolean): void {
    this._dirty = dirty;
  }
  isDirty(): boolean {
    return Boolean(this._dirty);
  }
  isTempcreate(): boolean {
    return Boolean(this._tempcreate);
  }
  isEmpty(): boolean {
    return this.watchedChildren().size === 0 && this._load_done;
  }

  setRenaming(renaming: boolean): void {
    this._renaming = renaming;
  }
  isRenaming(): boolean {
    return this._renaming;
  }
  setDownloading(downloading: boolean): void {
    this._downloading = downloading;
  }
  isDownloading(): boolean {
    return this._downloading;
  }
  setIsCut(cut: boolean): void {
    this._isCut = cut;
  }
  isCut(): boolean {
    return this._isCut;
  }
  setProcessed(bytes: number): void {
    this._processed = bytes;
  }
  getProcessed(): number {
    return this._processed;
  }
  setPreviewError(failed: boolean): void {
    this._previewError = failed;
  }
  setTempname(name: string): void {
    this._tempname = name;
  }
  getTempname(): string {
    return this._tempname;
  }
  /** The typed name was not accepted: it goes back into the item's field, to be mended. */
  refuseName(typed: string): void {
    this._tempname = typed;
    this._renaming = true;
    this._name_refusals += 1;
  }
  getNameRefusals(): number {
    return this._name_refusals;
  }
  getByteLength(text: string): number {
    return new TextEncoder().encode(text).length;
  }
  /** What is wrong with the name being typed; empty when nothing is. */
  checkTempname(): string {
    return nameMistake(this._tempname);
  }

  /** Sorts folders and files among themselves and puts the folders first. */
  sort(options: NodeOrderOptions = {}): void {
    this.children().sort(nodeOrder(options));
    this._kids_changes += 1;
  }
  /** How its children are listed. */
  setSortInfo(info: ListOrder): void {
    this._sort_field = info.field;
    this._sort_order = info.order;
  }

  /** The parent may also be a group of a view's entries, such as the files of one upload. */
  private folderAbove(): FileNode | undefined {
    return this._parent instanceof FileNode ? this._parent : undefined;
  }
  private children(): ChildList {
    const self = toRaw(this);
    return (self._kids ??= new ChildList(self._self));
  }
  private watchedChildren(): ChildList {
    // Whoever renders or computes with the children is told of their next change.
    void this._kids_changes;
    return this.children();
  }
}

/** What a node has beyond the service's word: its place in the tree and what the window does with it. */
const windowFields = new Set(Object.keys(toRaw(new FileNode({}))));
for (const field of Object.keys(new FileRecord({}))) windowFields.delete(field);
// What the service knows is no placeholder any more.
windowFields.delete('_tempcreate');
