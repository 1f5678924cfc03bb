/*
 * Keeps a list in an array that is replaced whenever items come or go, so that whoever watches the
 * reference sees the change. Removed ids queue up until `takeRemovedIds` hands them over and
 * empties the queue; `removeAll` and `setKidNodes` queue nothing.
 */
import { shallowReactive } from 'vue';
import { afterNaming } from './afterNaming';
import type { ItemHolder, ListItem } from './listItem';

/** Holds a list of anything but files, as a folder holds its children. Reactive. */
export class ItemCollection<Item extends ListItem> implements ItemHolder<Item> {
  private items: Item[] = [];
  private readonly removedIds: string[] = [];
  private loadDone = false;

  constructor() {
    return shallowReactive(this);
  }

  getKidNodes(): Item[] {
    return this.items;
  }
  setKidNodes(items: readonly Item[]): void {
    this.items = [...items];
  }
  unshiftNode(item: Item): void {
    const isHeld = this.items.some((each) => each.getId() === item.getId());
    if (!isHeld) this.items = [item, ...this.items];
  }
  /** One whose name is being typed goes once that has ended. */
  removeNodes(items: readonly Item[]): void {
    const ids = new Set(items.map((item) => item.getId()));
    for (const item of this.items) {
      const id = item.getId();
      // A deferred item loses its id here, so this pass neither queues nor filters it; the
      // callback runs the removal again for that item alone.
      if (ids.has(id) && afterNaming(item, () => this.removeNodes([item]))) ids.delete(id);
    }
    for (const id of ids) this.removedIds.push(id);
    this.items = this.items.filter((item) => !ids.has(item.getId()));
  }
  takeRemovedIds(): string[] {
    return this.removedIds.splice(0);
  }
  removeAll(): void {
    this.items = [];
    this.loadDone = false;
  }
  isLoadDone(): boolean {
    return this.loadDone;
  }
  setLoadDone(done: boolean): void {
    this.loadDone = done;
  }
}
