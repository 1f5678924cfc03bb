/*
 * Plays a Listing against a simulated service on random walks and checks what its folder shows.
 * World keeps the service's truth in `entries`, an older copy in `cache`, and pending answers as
 * steps in `underway`, so nothing arrives until `deliver` runs one of them. The tests mix such
 * steps with scrolling and with changes made here or elsewhere. The first two drain everything
 * through `scrollToEnd` before the final comparison, while the third goes on changing the list
 * until `loadAll` answers.
 */
import { walkAtRandom } from '@tests/randomWalks';
import { expect, it } from 'vitest';
import { FileNode } from '@shared/model/fileNode';
import { Listing } from './listing';
import { pageLength, type ListingPage } from './pageChain';

interface Entry {
  id: string;
  name: string;
}

const pageSize = 8;

/** A folder on a service that answers late, twice, in any order or not at all, and its window. */
class World {
  readonly folder = new FileNode({ dir_key: 'folder', dir_name: 'folder' });
  readonly listing = new Listing<FileNode, FileNode>({
    request: (_folder, place) => ({
      then: (received, failed) => {
        const cached = this.cache;
        const fromService = () => {
          const entries = (this.cache = this.entries);
          // The entries are fixed now but handed over in a later step, so a change in between
          // makes this answer stale on arrival.
          this.underway.push(() =>
            received(pageOf(entries, place.start, pageLength(pageSize, place))),
          );
        };
        this.underway.push(() => {
          if (this.isFaulty && this.chance(0.15)) return failed!({ ret: 1, msg: 'no' });
          if (this.chance(0.6))
            received({
              ...pageOf(cached, place.start, pageLength(pageSize, place)),
              isEarly: true,
            });
          // Queued only once the early answer is out, so within one request the service speaks
          // last; different requests may still overtake each other.
          this.underway.push(fromService);
        });
      },
    }),
    failed: () => {},
  });
  entries: Entry[] = [];
  isFaulty = false;
  readonly removedHere = new Set<string>();
  readonly removedElsewhere = new Set<string>();
  private cache: Entry[];
  private readonly underway: (() => void)[] = [];
  private made = 0;

  constructor(private readonly random: () => number) {
    for (let count = 0; count < 70; count += 1) this.put(this.newEntry());
    // The first early answers are wrong both ways: about a tenth of the entries is left out, and
    // one may be listed that the service never had.
    this.cache = [...this.entries, this.newEntry()].filter(() => this.chance(0.9)).sort(byName);
  }

  /** A step of the user, of another machine, or of the network. */
  readonly changes = [
    () => {
      const entry = this.newEntry();
      this.put(entry);
      this.folder.unshiftNode(nodeOf(entry));
    },
    () =>
      this.withShown((node) => {
        this.take(node.getId());
        this.removedHere.add(node.getId());
        this.folder.removeNode(node);
      }),
    () =>
      this.withShown((node) => {
        const entry = { id: node.getId(), name: this.newEntry().name };
        this.take(entry.id);
        this.put(entry);
        node.setName(entry.name);
      }),
    () => {
      const { id } = this.pick(this.entries);
      this.take(id);
      this.removedElsewhere.add(id);
    },
  ];

  /** Another machine adds, renames or removes. */
  changeElsewhere(): void {
    const { id } = this.pick(this.entries);
    if (this.chance(0.6)) this.take(id);
    const isThere = this.entries.some((entry) => entry.id === id);
    // An entry just taken out returns half the time under its old id with a new name, which is a
    // rename. Otherwise a new one comes, so no id is there twice and the list never shrinks.
    this.put(isThere || this.chance(0.5) ? this.newEntry() : { ...this.newEntry(), id });
  }

  deliver(): boolean {
    // With nothing underway the splice yields no step, and the false result ends the loop in
    // `scrollToEnd`.
    const [step] = this.underway.splice(Math.floor(this.random() * this.underway.length), 1);
    step?.();
    return Boolean(step);
  }

  scrollToEnd(): void {
    this.isFaulty = false;
    for (let scrolls = 0; scrolls < 100; scrolls += 1) {
      while (this.deliver());
      if (this.folder.isLoadDone()) return;
      // Unlike `loadMore`, this also clears the pause after a failure, which would outlast the
      // walk.
      void this.listing.retry();
    }
  }

  shown(): Entry[] {
    return this.folder.getKidNodes().map((node) => ({ id: node.getId(), name: node.getName() }));
  }

  chance(share: number): boolean {
    return this.random() < share;
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.random() * items.length)]!;
  }

  private withShown(change: (node: FileNode) => void): void {
    // Picking from an empty folder gives undefined. A node shown here may also be gone at the
    // service, and changing it would bring it back there.
    const node: FileNode | undefined = this.pick(this.folder.getKidNodes());
    if (node && this.entries.some(({ id }) => id === node.getId())) change(node);
  }

  private newEntry(): Entry {
    return { id: `${++this.made}`, name: this.random().toFixed(9) };
  }

  private put(entry: Entry): void {
    // Always a new array, never a change in place: pending answers hold the old one, and `stateOf`
    // tells states apart by array.
    this.entries = [...this.entries, entry].sort(byName);
  }

  private take(id: string): void {
    this.entries = this.entries.filter((entry) => entry.id !== id);
  }
}

const byName = (first: Entry, second: Entry) => (first.name < second.name ? -1 : 1);
const nodeOf = ({ id, name }: Entry) => new FileNode({ file_id: id, filename: name });

const states = new WeakMap<Entry[], string>();
let latest = 0;
function stateOf(entries: Entry[]): string {
  if (!states.has(entries)) states.set(entries, `${++latest}`);
  return states.get(entries)!;
}

function pageOf(entries: Entry[], start: number, count: number): ListingPage<FileNode> {
  const end = start + count;
  // With 70 entries, a page from 64 with room for 64 ends at 128 and finishes the list; one from 0
  // with room for 8 doesn't.
  const finished = end >= entries.length;
  return { nodes: entries.slice(start, end).map(nodeOf), finished, state: stateOf(entries) };
}

it('ends with the list of the service in its order, however stale and late the answers', () =>
  walkAtRandom((random) => {
    const world = new World(random);
    void world.listing.load(world.folder);
    for (let step = 0; step < 60; step += 1) {
      if (world.chance(0.4)) void world.listing.loadMore();
      else world.deliver();
    }
    world.scrollToEnd();
    expect(world.shown()).toEqual(world.entries);
  }));

it('skips, repeats and brings back nothing, whatever changes and fails meanwhile', () =>
  walkAtRandom((random) => {
    const world = new World(random);
    world.isFaulty = true;
    void world.listing.load(world.folder);
    for (let step = 0; step < 120; step += 1) {
      if (world.chance(0.25)) world.pick(world.changes)();
      else if (world.chance(0.3)) void world.listing.retry();
      else world.deliver();
      const back = world.shown().filter(({ id }) => world.removedHere.has(id));
      expect(back).toEqual([]);
    }
    world.scrollToEnd();
    expect(world.folder.isLoadDone()).toBe(true);
    // An entry removed elsewhere may rightly still be shown, and own additions and renames keep
    // their place, hence the filter and the sorting.
    const shown = world.shown().filter(({ id }) => !world.removedElsewhere.has(id));
    expect(shown.sort(byName)).toEqual(world.entries);
  }));

it('calls a list whole only if it once stood so at the service, while another machine goes on changing it', () =>
  walkAtRandom(async (random) => {
    const world = new World(random);
    const states = new Set<string>();
    const textOf = (entries: Entry[]) => entries.map(({ id, name }) => `${id} ${name}`).join();
    void world.listing.load(world.folder);
    for (let step = 0; step < 20; step += 1) {
      states.add(textOf(world.entries));
      if (world.chance(0.3)) void world.listing.loadMore();
      else if (world.chance(0.5)) world.changeElsewhere();
      else world.deliver();
    }
    let isWhole: boolean | undefined;
    void world.listing.loadAll().then((answer) => (isWhole = answer));
    for (let step = 0; step < 500 && isWhole === undefined; step += 1) {
      // Noted before each step, so every state that a delivered step can cut a page from is among
      // them.
      states.add(textOf(world.entries));
      if (world.chance(0.5)) world.changeElsewhere();
      else world.deliver();
      // Lets `loadAll` go on between steps; in a purely synchronous loop `isWhole` would stay
      // undefined.
      await Promise.resolve();
    }
    expect(isWhole).toBe(true);
    expect(states).toContain(textOf(world.shown()));
  }));
