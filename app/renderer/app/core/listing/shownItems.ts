import type { ItemHolder, ListItem } from '@shared/model/listItem';

/**
 * Brings the service's answers and the user's own changes together. An answer may be older than a
 * change: what was added, renamed or removed here stays so until the list is loaded anew.
 */
export class ShownItems<Item extends ListItem> {
  /** What is shown on the service's word alone, with the name that it gave. */
  private readonly listed = new Map<Item, string>();
  private readonly removed = new Set<string>();

  constructor(private readonly holder: ItemHolder<Item>) {
    holder.takeRemovedIds();
    for (const item of holder.getKidNodes()) {
      if (!item.isTempcreate?.()) this.listed.set(item, item.getName());
    }
  }

  /** Shows the items of these ids in their order; `arrived` has the latest word on some of them. */
  show(ids: ReadonlySet<string>, arrived: readonly Item[]): void {
    for (const id of this.holder.takeRemovedIds()) this.removed.add(id);
    const before = this.holder.getKidNodes();
    for (const item of before) {
      if (this.listed.get(item) !== item.getName()) this.listed.delete(item);
    }
    const byId = new Map(before.map((item) => [item.getId(), item]));
    for (const item of arrived) this.take(item, byId);

    const followers = this.ownItemsByPredecessor(before, ids);
    const shown = followers.get(undefined) ?? [];
    for (const id of ids) {
      const item = byId.get(id);
      if (!item || !this.listed.has(item)) continue;
      shown.push(item);
      for (const follower of followers.get(item) ?? []) shown.push(follower);
    }
    this.holder.setKidNodes(shown);
  }

  private take(newer: Item, byId: Map<string, Item>): void {
    const id = newer.getId();
    const known = byId.get(id);
    if (!known) {
      if (this.removed.has(id)) return;
      byId.set(id, newer);
      this.listed.set(newer, newer.getName());
    } else if (this.listed.has(known)) {
      known.update?.(newer);
      this.listed.set(known, known.getName());
    } else if (known.getName() === newer.getName()) {
      known.update?.(newer);
    }
  }

  /** What the user added or renamed keeps its place behind the listed item ahead of it. */
  private ownItemsByPredecessor(items: readonly Item[], staying: ReadonlySet<string>) {
    const followers = new Map<Item | undefined, Item[]>();
    let predecessor: Item | undefined;
    for (const item of items) {
      if (this.listed.has(item)) {
        if (staying.has(item.getId())) predecessor = item;
      } else if (followers.has(predecessor)) followers.get(predecessor)!.push(item);
      else followers.set(predecessor, [item]);
    }
    return followers;
  }
}
