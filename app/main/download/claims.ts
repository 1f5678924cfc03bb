import { hash } from 'node:crypto';
import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { callFor, ServerAwayError } from '@base/mounts';
import { digestOfFile } from '@native/sdk/digest';
import type { DownloadEngine } from '@native/sdk/download';
import { localName, placeOf, splitName } from '../files/cloudPath';
import { ClaimFile } from './claimFile';

/** Of a download's file, and of its temporary files. */
const ENDINGS = ['', '.zvdl', '.zvcfg', 'v1.zvcfg'];
const DIGITS = 16;
/** No older client has numbered a name higher. */
const MOST_NUMBERED = 10_000;

/** One copy of a cloud file, which is to lie in a folder. */
export interface Copy {
  /** For good: the id of what the user has asked for, a slash, and the key of the cloud file. */
  id: string;
  folder: string;
  /** The cloud's. */
  name: string;
}

export interface Wish extends Copy {
  sha1: string;
  size: number;
  /** A file of its name makes way. */
  overwrite: boolean;
  /** The local name that an older client has given it. */
  formerName?: string;
}

export interface Target {
  name: string;
  /** A file that is there makes way. */
  replaces: boolean;
  /** The download has ended well, though nobody may have heard of it. */
  isThere: boolean;
}

/** Paths and contents are digests: it also tells of the safebox. */
interface Claim {
  id: string;
  place: string;
  /** That in its name; 0 for none. */
  number: number;
  content: string;
  size: number;
  replaces: boolean;
}

/**
 * Which local name belongs to which copy. That is written down before anything of it lies on the disk, so each
 * finds its own again and nobody else's, whatever has happened since.
 */
export class Claims {
  /** By what the user has asked for. */
  private readonly claims = new Map<string, Map<string, Claim>>();
  private readonly owners = new Map<string, string>();
  private readonly file: ClaimFile<Claim | { gone: string }>;

  constructor(
    path: string,
    private readonly engine: Pick<DownloadEngine, 'lookAt' | 'discardData'>,
    private readonly platform: NodeJS.Platform,
  ) {
    this.file = new ClaimFile(path);
    for (const entry of this.file.read()) {
      if ('gone' in entry) this.forget(entry.gone);
      else this.add(entry);
    }
  }

  /** Throws a `CloudNameError` for a name that no file can have. */
  async choose(wish: Wish): Promise<Target> {
    const known = await this.goOn(wish);
    if (known) return known;
    for (let number = 0; ; number += 1) {
      const { existing, leftovers } = await this.lookAt(wish, nameOf(wish, number));
      const replaces = wish.overwrite && existing === 'file';
      const isFree = (!existing || replaces) && leftovers !== 'other';
      const target = isFree && this.claim(wish, number, replaces);
      if (target) return target;
    }
  }

  /** The local name of the copy, if it has come. */
  async findArrived(copy: Copy): Promise<string | undefined> {
    const own = this.ownOf(copy);
    return own && (await holds(copy, own)) ? own.name : undefined;
  }

  /** The user has given it up. */
  discard(copy: Copy): void {
    const own = this.ownOf(copy);
    if (own) this.engine.discardData?.(copy.folder, own.name);
    this.drop([copy.id]);
  }

  /** Nobody will ask again for these copies, or for anything that the user had asked for by these ids. */
  drop(ids: readonly string[]): void {
    for (const id of ids) if (this.forget(id)) this.file.append({ gone: id });
    if (this.claims.size === 0) this.file.empty();
  }

  /** Nobody will ask again for anything else. */
  keep(ids: readonly string[]): void {
    const kept = new Set(ids);
    this.drop([...this.claims.keys()].filter((id) => !kept.has(id)));
  }

  close(): void {
    this.file.close();
  }

  private async goOn(wish: Wish): Promise<Target | undefined> {
    const own = this.ownOf(wish) ?? this.takeOver(wish);
    if (!own) return undefined;
    const { name, number, content, replaces } = own;
    const { existing, leftovers } = await this.lookAt(wish, name);
    if (!existing) return this.claim(wish, number, false);
    const hasCome = existing === 'file' && (await holds(wish, own));
    if (hasCome && content === contentOf(wish)) {
      // The files of its state go last.
      if (leftovers) this.engine.discardData?.(wish.folder, name);
      return { name, replaces, isThere: true };
    }
    if (hasCome || (existing === 'file' && replaces)) return this.claim(wish, number, true);
    // Something else has come to its place.
    this.discard(wish);
    return undefined;
  }

  private ownOf(copy: Copy): (Claim & { name: string }) | undefined {
    const claim = this.claims.get(topmost(copy.id))?.get(copy.id);
    const name = claim && nameOf(copy, claim.number);
    return name && this.placeOf(copy, name) === claim.place ? { ...claim, name } : undefined;
  }

  /** Older clients have told only which name a copy had. */
  private takeOver(wish: Wish): ReturnType<typeof this.ownOf> {
    if (!wish.formerName) return undefined;
    for (let number = 0; number < MOST_NUMBERED; number += 1) {
      if (nameOf(wish, number) !== wish.formerName) continue;
      return this.claim(wish, number, wish.overwrite) && this.ownOf(wish);
    }
    return undefined;
  }

  /** Nothing where one of the names is another copy's. */
  private claim(wish: Wish, number: number, replaces: boolean): Target | undefined {
    const { id, size } = wish;
    const name = nameOf(wish, number);
    const isOthers = (path: string) => (this.owners.get(this.placeOf(wish, path)) ?? id) !== id;
    if (namesBeside(name).some(isOthers)) return undefined;
    const claim = { id, place: this.placeOf(wish, name), number, content: contentOf(wish) };
    this.add({ ...claim, size, replaces });
    this.file.append({ ...claim, size, replaces });
    return { name, replaces, isThere: false };
  }

  private add(claim: Claim): void {
    this.forget(claim.id);
    const claims = this.claims.get(topmost(claim.id)) ?? new Map<string, Claim>();
    this.claims.set(topmost(claim.id), claims.set(claim.id, claim));
    this.owners.set(claim.place, claim.id);
  }

  /** False where it is unknown. */
  private forget(id: string): boolean {
    const claims = this.claims.get(topmost(id));
    const one = claims?.get(id);
    const gone = id === topmost(id) ? [...(claims?.values() ?? [])] : one ? [one] : [];
    for (const claim of gone) {
      this.owners.delete(claim.place);
      claims!.delete(claim.id);
    }
    if (id === topmost(id)) this.claims.delete(id);
    return gone.length > 0;
  }

  private lookAt({ folder, sha1, size }: Wish, name: string) {
    return this.engine.lookAt(folder, name, sha1, size);
  }

  private placeOf({ folder }: Copy, name: string): string {
    return digest(placeOf(join(folder, name), this.platform));
  }
}

/** "a.txt", "a(1).txt", "a(2).txt" and so on. */
function nameOf({ name }: Copy, number: number): string {
  const wanted = localName(name);
  const { base, extension } = splitName(wanted);
  return number === 0 ? wanted : `${base}(${number})${extension}`;
}

/** A copy of one of these names would share it, or a temporary file, with one of this name. */
function namesBeside(name: string): string[] {
  const own = ENDINGS.map((ending) => name + ending);
  return own.flatMap((each) =>
    ENDINGS.filter((ending) => each.endsWith(ending)).map((ending) =>
      each.slice(0, each.length - ending.length),
    ),
  );
}

function topmost(id: string): string {
  return id.split('/')[0]!;
}

/** Another one for each copy: nobody can tell which are alike. */
function contentOf({ id, sha1 }: Pick<Wish, 'id' | 'sha1'>): string {
  return digest(`${id} ${sha1}`);
}

async function holds(
  { id, folder }: Copy,
  { name, content, size }: Claim & { name: string },
): Promise<boolean> {
  const path = join(folder, name);
  const facts = await callFor(path, () => lstat(path)).catch(unlessAway);
  if (!facts?.isFile() || facts.size !== size) return false;
  const sha1 = await digestOfFile(path, 'sha1').catch(unlessAway);
  return sha1 !== undefined && contentOf({ id, sha1 }) === content;
}

function unlessAway(error: Error): undefined {
  const reason = error.cause ?? error;
  if (reason instanceof ServerAwayError) throw reason;
}

function digest(text: string): string {
  return hash('sha1', text).slice(0, DIGITS);
}
