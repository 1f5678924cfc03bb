/** What any list needs of its entries: files, notes, share links, members. */
export interface ListItem {
  getId(): string;
  getName(): string;
  isSelected(): boolean;
  setSelected(selected: boolean): void;
  /** Its name is being typed: a new one, or that of an item that the service doesn't know yet. */
  isRenaming?(): boolean;
  isTempcreate?(): boolean;
  isDir?(): boolean;
  /** With the name, what lists are sorted by. */
  getModifyTime?(): number;
  getSize?(): number;
  /** Goes where its name leads it, once there is more around it. */
  followName?(): void;
  /** Takes a newer word of the service on the same item. */
  update?(newer: ListItem): void;
}

/** What holds the items of a list: a folder, a category, or an `ItemCollection`. */
export interface ItemHolder<Item extends ListItem> {
  /** The same array until the items change, then another. */
  getKidNodes(): Item[];
  /** From now on it holds these, each given once, and no others. */
  setKidNodes(items: readonly Item[]): void;
  /** The ids that were taken out since the last call. */
  takeRemovedIds(): string[];
  removeAll(): void;
  isLoadDone(): boolean;
  setLoadDone(done: boolean): void;
}
