import { toRaw } from 'vue';
import type { ItemHolder, ListItem } from '@shared/model/listItem';

interface Entry<Item> {
  item: Item;
  /** The item past its reactivity: each page reads all of them, and there may be 100,000. */
  record: Item;
  /** The name that the service gave. None for an item that the user has added, renamed or begun to rename. */
  listedName: string | undefined;
  /** The latest round of `show` whose pages held it. */
  round: number;
}

/**
 * Brings the service's answers and the user's own changes together. An answer may be older than a
 * change: what was added, renamed or removed here stays so until the list is loaded anew. An item whose
 * name is being typed stays where it is, too, even if the service has it no more.
 */
export class ShownItems<Item extends ListItem> {
  /** The service's word on this one waits until its name is typed. */
  named: Item | undefined;
  private byId = new Map<string, Entry<Item>>();
  private entries: Entry<Item>[] = [];
  /** The holder's list that the entries stand for; after any change it hands out another. */
  private followed: Item[] = [];
  private readonly removed = new Set<string>();
  private round = 0;
  /** The pages that the latest round has shown, as long as nothing else has changed the list. */
  private shownPages: readonly (readonly string[])[] = [];

  constructor(private readonly holder: ItemHolder<Item>) {
    holder.takeRemovedIds();
    this.followHolder();
    for (const entry of this.entries) {
      if (!entry.record.isTempcreate?.()) entry.listedName = entry.record.getName();
    }
  }

  /** Shows the items of these pages in their order; `arrived` has the latest word on some. */
  show(pages: readonly (readonly string[])[], arrived: readonly Item[]): void {
    this.followHolder();
    for (const item of arrived) this.take(item);
    const ownAtEnd = this.entries.slice(this.entries.findLastIndex((entry) => !isOwn(entry)) + 1);
    const shownCount = this.shownPages.length;
    const isContinued =
      shownCount > 0 && this.shownPages.every((page, place) => page === pages[place]);
    if (isContinued) this.entries = this.entries.concat(this.listedIn(pages.slice(shownCount)));
    else {
      this.round += 1;
      this.entries = this.withOwnEntries(this.listedIn(pages));
    }
    this.shownPages = pages;
    this.holder.setKidNodes(this.entries.map(({ item }) => item));
    this.followed = this.holder.getKidNodes();
    // What has come may belong ahead of them.
    for (const { item } of ownAtEnd) if (!item.isRenaming?.()) item.followName?.();
  }

  private followHolder(): void {
    for (const id of this.holder.takeRemovedIds()) this.removed.add(id);
    const items = this.holder.getKidNodes();
    if (items === this.followed) return;
    this.followed = items;
    this.shownPages = [];
    this.entries = items.map((item) => {
      const record = toRaw(item);
      const known = this.byId.get(record.getId());
      if (known?.item !== item) return entryOf(item, undefined);
      // A new name has led it away from where its page has it.
      if (known.listedName !== record.getName()) known.listedName = undefined;
      return known;
    });
    this.byId = new Map(this.entries.map((entry) => [entry.record.getId(), entry]));
  }

  private take(newer: Item): void {
    const id = newer.getId();
    const known = this.byId.get(id);
    if (!known) {
      if (!this.removed.has(id)) this.byId.set(id, entryOf(newer, newer.getName()));
    } else if (!isOwn(known)) {
      known.item.update?.(newer);
      known.listedName = known.record.getName();
    } else if (known.record.getName() === newer.getName()) {
      known.item.update?.(newer);
    }
  }

  private listedIn(pages: readonly (readonly string[])[]): Entry<Item>[] {
    const listed: Entry<Item>[] = [];
    for (const ids of pages) {
      for (const id of ids) {
        const entry = this.byId.get(id);
        if (entry?.listedName === undefined || entry.round === this.round) continue;
        entry.round = this.round;
        listed.push(entry);
      }
    }
    return listed;
  }

  /**
   * What the user added, renamed or is naming keeps its place behind the listed item ahead of it. If a
   * field went while it is typed into, the next keys would be for another item.
   */
  private withOwnEntries(listed: Entry<Item>[]): Entry<Item>[] {
    const followers = new Map<Entry<Item> | undefined, Entry<Item>[]>();
    let ahead: Entry<Item> | undefined;
    for (const entry of this.entries) {
      const isListed = entry.round === this.round;
      if (!isListed && isOwn(entry)) {
        if (!followers.has(ahead)) followers.set(ahead, []);
        followers.get(ahead)!.push(entry);
        if (entry.record.isRenaming?.() && !entry.record.isTempcreate?.()) this.named = entry.item;
      } else if (isListed) ahead = entry;
      else this.byId.delete(entry.record.getId());
    }
    if (followers.size === 0) return listed;
    const all = followers.get(undefined) ?? [];
    for (const entry of listed) {
      all.push(entry);
      followers.get(entry)?.forEach((follower) => all.push(follower));
    }
    return all;
  }
}

/** Notices a rename. Asked only where it matters, since looking at every item takes a frame. */
function isOwn(entry: Entry<ListItem>): boolean {
  const { record, listedName } = entry;
  if (listedName !== record.getName() || record.isRenaming?.()) entry.listedName = undefined;
  return entry.listedName === undefined;
}

function entryOf<Item>(item: Item, listedName: string | undefined): Entry<Item> {
  return { item, record: toRaw(item), listedName, round: 0 };
}
