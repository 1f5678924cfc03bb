import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import { Closed } from '../store/levelQueries';
import { TeamLevel } from '../store/teams';

/** A member by their uin, or a group by its number. */
export type Holder = number | `group ${number}`;

export const EVERYBODY = 'group 0';

/** With the id of the deleted folder that it stands in for. */
export type SeenFolder = Folder & { original: number | null };

/** What holds for all folders that were made by one name, at one moment. */
interface Openness {
  readers: Set<Holder>;
  /** Those to whom each of them was closed. */
  shutOut: Set<Holder>;
}

/**
 * What was set on the folders of a team, and who may therefore read them: said as plainly as can be, for
 * a test that compares the service with it. Folders need names of their own, by which it knows copies.
 */
export class PlainRights {
  readonly groups = new Map<Holder, Set<Holder>>([[EVERYBODY, new Set()]]);
  /** By the folder's key. Who has left the team finds again what was closed to them. */
  private readonly levels = new Map<string, Map<Holder, number>>();
  /** What those who have left were given, by the folder's key. */
  private readonly former = new Map<string, Map<Holder, number>>();
  /** In which folder an item lies, or lay when it was deleted. */
  private readonly above = new Map<string, string>();
  private readonly names = new Map<string, string>();
  private readonly keys = new Map<number, string>();
  private readonly past: Map<string, Openness>[] = [];

  constructor(private readonly top: string) {}

  get moment(): number {
    return this.past.length - 1;
  }

  set(folder: string, holder: Holder, level: number): void {
    const levels = this.levels.get(folder) ?? new Map<Holder, number>();
    if (level === TeamLevel.owner) {
      for (const [former, had] of levels) if (had === level) levels.set(former, TeamLevel.edit);
    }
    this.levels.set(folder, levels.set(holder, level));
  }

  /** Nobody has less by it than before, and whom somebody had taken off comes in again with their group. */
  add(folder: string, holder: Holder, level: number): void {
    const set = this.wayUp(folder).flatMap((each) => this.levels.get(each)?.get(holder) ?? []);
    const had = this.groups.has(holder) ? set[0] : this.levelOn(holder, folder);
    this.set(folder, holder, had && had > 0 ? Math.min(level, had) : level);
    for (const person of this.groups.get(holder) ?? []) {
      if (this.levels.get(folder)?.get(person) === Closed.takenOff) {
        this.set(folder, person, Closed.fromAbove);
      }
    }
  }

  putOut(person: Holder, heir: Holder): void {
    for (const group of this.groups.values()) group.delete(person);
    for (const [folder, levels] of this.levels) {
      const level = levels.get(person) ?? 0;
      if (level === TeamLevel.owner) this.set(folder, heir, level);
      else if (level > 0) {
        this.former.set(folder, new Map(this.former.get(folder)).set(person, level));
      }
      if (level > 0) levels.delete(person);
    }
  }

  /** What they were given before they left holds again where the group would let them do as much. */
  putIn(person: Holder, group: Holder): void {
    this.groups.get(group)!.add(person);
    for (const [folder, former] of this.former) {
      const level = former.get(person);
      const [theirs] = this.wayUp(folder).flatMap(
        (each) => this.levels.get(each)?.get(group) ?? [],
      );
      if (!level || !theirs || theirs > level) continue;
      former.delete(person);
      if (!this.levels.get(folder)?.has(person)) this.set(folder, person, level);
    }
  }

  /** What a person may do with an item; nothing where they may not even know of it. */
  levelOf(person: Holder, { key }: Pick<Folder | DriveFile, 'key'>): number | undefined {
    return this.levelOn(person, this.names.has(key) ? key : this.above.get(key)!);
  }

  mayRead(person: Holder, item: Folder | DriveFile): boolean {
    return this.levelOf(person, item) !== undefined;
  }

  /** Whether they own the folder itself, or any one above it. */
  ownsAround(person: Holder, { key }: Pick<Folder | DriveFile, 'key'>): boolean {
    const isOwner = (folder: string) => this.levels.get(folder)?.get(person) === TeamLevel.owner;
    return this.wayUp(key).some(isOwner);
  }

  /** Who was last set as the owner of it, or of the nearest folder above it. */
  ownerOf({ key }: Pick<Folder | DriveFile, 'key'>): Holder | undefined {
    for (const folder of this.wayUp(key)) {
      const levels = [...(this.levels.get(folder) ?? [])];
      const owner = levels.find(([, level]) => level === TeamLevel.owner);
      if (owner) return owner[0];
    }
    return undefined;
  }

  /**
   * Learns where everything lies by now. What `by` has moved stays its owner's, and so does what came to
   * the top. A copy that was made `since` that moment is closed to whom its original was closed.
   */
  look(folders: SeenFolder[], files: DriveFile[], by?: Holder, since = this.moment): void {
    for (const { id, key } of folders) this.keys.set(id, key);
    const moved = [...folders, ...files].flatMap((item) => {
      const place = this.keys.get(('sha' in item ? item.folder : item.parent) ?? 0);
      const isMoved = place && this.above.get(item.key) !== place;
      return isMoved ? [{ ...item, place, owner: this.ownerOf(item) }] : [];
    });
    this.findLeftCopies(files, moved);
    for (const { key, place } of moved) this.above.set(key, place);
    const made = folders.filter(({ key }) => !this.names.has(key));
    for (const { key, name, original } of made) {
      this.names.set(key, name.replace(/\(.*/, ''));
      if (original) this.levels.set(key, new Map(this.levels.get(this.keys.get(original)!)));
      else this.openLikeOriginal(key, since);
    }
    for (const { key, place, owner } of moved) {
      const isKept = this.names.has(key) && (by || place === this.top);
      const isOther = owner !== by && owner !== this.ownerOf({ key: place });
      if (owner && isKept && isOther) this.set(key, owner, TeamLevel.owner);
    }
    this.past.push(this.present());
  }

  /** Of a file that leaves its owner's reach, a copy stays as if it had been deleted where that lay. */
  private findLeftCopies(files: DriveFile[], moved: { key: string; sha?: string }[]): void {
    for (const { key, folder, sha } of files) {
      if (folder !== null || this.above.has(key)) continue;
      const original = moved.find((each) => each.sha === sha)!;
      this.above.set(key, this.above.get(original.key)!);
    }
  }

  private openLikeOriginal(key: string, since: number): void {
    const seen = this.past.slice(since).flatMap((each) => each.get(this.names.get(key)!) ?? []);
    for (const holder of seen[0]?.shutOut ?? []) {
      if (seen.every(({ shutOut }) => shutOut.has(holder))) this.set(key, holder, Closed.fromAbove);
    }
    for (const { readers } of seen) {
      for (const holder of readers) this.set(key, holder, TeamLevel.edit);
    }
  }

  private present(): Map<string, Openness> {
    const present = new Map<string, Openness>();
    for (const [key, name] of this.names) {
      const levels = this.levels.get(key) ?? new Map<Holder, number>();
      const shutOut = [...levels.keys()].filter((holder) => levels.get(holder)! <= 0);
      const everybody = [...this.groups.get(EVERYBODY)!];
      const readers = everybody.filter((person) => this.levelOn(person, key) !== undefined);
      const known = present.get(name);
      present.set(name, {
        readers: new Set([...readers, ...(known?.readers ?? [])]),
        shutOut: new Set(shutOut.filter((holder) => !known || known.shutOut.has(holder))),
      });
    }
    return present;
  }

  /**
   * A level holds for all below, up to where the same holder has another one. A person's own one holds
   * before what their groups have on the same folder and above it, and what these have further down adds to
   * it. Where a folder is closed to what comes from above, groups on it let in. Whoever owns one may edit
   * all in it.
   */
  private levelOn(person: Holder, folder: string): number | undefined {
    if (!this.groups.get(EVERYBODY)!.has(person)) return undefined;
    if (folder === this.top) return TeamLevel.read;
    if (person === this.ownerOf({ key: folder })) return TeamLevel.owner;
    if (this.ownsAround(person, { key: folder })) return TeamLevel.edit;
    const groups = new Set(
      [...this.groups.keys()].filter((each) => this.groups.get(each)!.has(person)),
    );
    const found: number[] = [];
    for (const each of this.wayUp(folder)) {
      const levels = this.levels.get(each) ?? new Map<Holder, number>();
      const own = levels.get(person);
      const theirs = own === undefined || own === Closed.fromAbove ? [...groups] : [];
      found.push(...[person, ...theirs].map((holder) => levels.get(holder) ?? 0));
      if (own !== undefined) break;
      for (const group of theirs) if (levels.has(group)) groups.delete(group);
    }
    const given = found.filter((level) => level > 0);
    return given.length > 0 ? Math.min(...given) : undefined;
  }

  private wayUp(key: string): string[] {
    const above = this.above.get(key);
    return above ? [key, ...this.wayUp(above)] : [key];
  }
}
