import { hash } from 'node:crypto';
import { lstat, mkdir } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import type { DownloadCopy } from '@bridge';
import { withoutPath } from '@base/log/withoutPath';
import { callFor, ServerAwayError } from '@base/mounts';
import { digestOfFile } from '@native/api/digest';
import type { DownloadEngine } from '@native/api/download';
import { loggerService } from '../common';
import { localFolderName, localName, numberedName, placeOf, shownInHome } from '../files/localName';
import { ClaimFile } from './claimFile';

/** Of a download's file, and of its temporary files. */
const ENDINGS = ['', '.zvdl', '.zvcfg', 'v1.zvcfg'];
const DIGITS = 16;
const SMALL_FILE = 1 << 20;
/** No older client has numbered a name higher. */
const MOST_NUMBERED = 10_000;
/** Older clients cut names here, and left the number to follow. */
const FORMERLY_LONGEST = 235;
const logger = loggerService.getLogger('uploaddownload');

interface Copy extends DownloadCopy {
  isFolder?: boolean;
}

interface Wish extends Copy {
  sha1: string;
  size: number;
  /** A file of its name makes way. */
  overwrite: boolean;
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
  /** Its file took its place, or its folder was made. What has become of them since is the user's affair. */
  hasCome?: boolean;
}

type OwnClaim = Claim & { name: string };

/** The user, or another program, has moved it: nothing is made anew beside it unasked. */
class FolderMovedError extends Error {
  readonly code = -8009;
  /** As windows know it. */
  readonly ret = this.code;

  constructor() {
    super('本地文件夹已被移走或改名，重试将重新下载');
  }
}

/**
 * Which local name belongs to which copy. That is written down before anything of it lies on the disk, so each
 * finds its own again and nobody else's, whatever has happened since.
 */
export class Claims {
  /** By what the user has asked for. */
  private readonly claims = new Map<string, Map<string, Claim>>();
  private readonly owners = new Map<string, string>();
  private readonly file: ClaimFile<Claim | { came: string } | { gone: string }>;

  constructor(
    path: string,
    private readonly engine: Pick<DownloadEngine, 'lookAt' | 'discardData'>,
    private readonly platform: NodeJS.Platform,
  ) {
    this.file = new ClaimFile(path);
    for (const entry of this.file.read()) {
      if ('gone' in entry) this.forget(entry.gone);
      else if ('came' in entry) this.learn(entry.came);
      else this.add(entry);
    }
  }

  /** Throws a `CloudNameError` for a name that no file can have. */
  async choose(wish: Wish): Promise<Target> {
    const { folder } = wish;
    if (!(await this.hasMade(folder))) {
      const make = () => mkdir(folder, { recursive: true });
      await callFor(folder, make).catch((error: Error) => {
        unlessAway(error);
        // One that can't be made shows when the download can't write.
        logger.trace(`[download] can't create the folder: ${withoutPath(error)}`);
      });
    }
    const target = (await this.goOn(wish)) ?? (await this.chooseFree(wish));
    // After a power cut, only small ones may come twice.
    if (wish.size > SMALL_FILE) await this.file.flushed;
    return target;
  }

  /**
   * Answers its local name: the same one for good, at whatever moment a crash comes. `isAnew`: it is made again
   * where it was moved away.
   */
  async makeFolder(copy: Copy, isAnew: boolean): Promise<string> {
    await this.hasMade(copy.folder);
    const wish = { ...copy, isFolder: true, sha1: '', size: 0, overwrite: false };
    const own = this.ownOf(wish) ?? this.takeOver(wish);
    const existing = own && (await this.lookAt(wish, own.name)).existing;
    if (own?.hasCome && existing !== 'folder') {
      if (!isAnew && !this.isOlderThanItsFolder(own, copy.folder)) throw new FolderMovedError();
      // By the new claim, what was in it is known to be older.
      if (!existing) this.claim(wish, own.number, false, own.name);
    }
    const { name } = own && existing !== 'file' ? own : await this.chooseFree(wish);
    const path = join(wish.folder, name);
    await callFor(path, () => mkdir(path, { recursive: true }));
    this.arrived(wish.id);
    return name;
  }

  /** Whether a download has made this folder. Throws where it is no longer there. */
  async hasMade(folder: string): Promise<boolean> {
    const id = this.owners.get(this.placeOf(folder)) ?? '';
    if (!this.find(id)?.hasCome) return false;
    const { existing } = await this.engine.lookAt(dirname(folder), basename(folder), '', 0);
    if (existing !== 'folder') throw new FolderMovedError();
    return true;
  }

  /** The local name of the copy, if it has come. */
  async findArrived(copy: Copy): Promise<string | undefined> {
    const own = this.ownOf(copy);
    return own && (await holds(copy, own)) ? own.name : undefined;
  }

  arrived(id: string): void {
    if (this.learn(id)) this.file.append({ came: id });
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
    for (const id of this.claims.keys()) if (!kept.has(id)) this.forget(id);
    this.file.replace([...this.claims.values()].flatMap((claims) => [...claims.values()]));
  }

  private async chooseFree(wish: Wish): Promise<Target> {
    for (let number = 0; ; number += 1) {
      const { existing, leftovers } = await this.lookAt(wish, nameOf(wish, number));
      const replaces = wish.overwrite && existing === 'file';
      const isFree = (!existing || replaces) && leftovers !== 'other';
      const target = isFree && this.claim(wish, number, replaces);
      if (target) return target;
    }
  }

  private async goOn(wish: Wish): Promise<Target | undefined> {
    const own = this.ownOf(wish) ?? this.takeOver(wish);
    if (!own) {
      // Another machine may have renamed or moved it since it came.
      const hasCome = this.find(wish.id)?.hasCome;
      return hasCome ? { name: nameOf(wish, 0), replaces: false, isThere: true } : undefined;
    }
    const { name, number, content, replaces } = own;
    const { existing, leftovers } = await this.lookAt(wish, name);
    if (!existing) return this.claim(wish, number, false, name);
    const hasCome = existing === 'file' && (await holds(wish, own));
    if (hasCome && content === contentOf(wish)) {
      // The files of its state go last.
      if (leftovers) this.engine.discardData?.(wish.folder, name);
      return { name, replaces, isThere: true };
    }
    if (hasCome || (existing === 'file' && replaces)) return this.claim(wish, number, true, name);
    // Something else has come to its place.
    this.discard(wish);
    return undefined;
  }

  private ownOf(copy: Copy): OwnClaim | undefined {
    const claim = this.find(copy.id);
    const isOwn = (name: string) => this.placeOf(join(copy.folder, name)) === claim?.place;
    const name = claim && namesOf(copy, claim.number).find(isOwn);
    return name === undefined ? undefined : { ...claim!, name };
  }

  /** Older clients have told only which name a copy had. */
  private takeOver(wish: Wish): OwnClaim | undefined {
    if (!wish.formerName) return undefined;
    for (let number = 0; number < MOST_NUMBERED; number += 1) {
      if (!namesOf(wish, number).includes(wish.formerName)) continue;
      return this.claim(wish, number, wish.overwrite, wish.formerName) && this.ownOf(wish);
    }
    return undefined;
  }

  /** Nothing where one of the names is another copy's. */
  private claim(
    wish: Wish,
    number: number,
    replaces: boolean,
    name = nameOf(wish, number),
  ): Target | undefined {
    const { id, folder, size } = wish;
    const path = join(folder, name);
    const isOthers = (each: string) => (this.owners.get(this.placeOf(each)) ?? id) !== id;
    if (pathsBeside(path).some(isOthers)) return undefined;
    const content = contentOf(wish);
    const claim: Claim = { id, place: this.placeOf(path), number, content, size, replaces };
    this.add(claim);
    this.file.append(claim);
    return { name, replaces, isThere: false };
  }

  private find(id: string): Claim | undefined {
    return this.claims.get(topmost(id))?.get(id);
  }

  private learn(id: string): boolean {
    const claim = this.find(id);
    return claim !== undefined && !claim.hasCome && (claim.hasCome = true);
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

  /** Claims keep their order, also in the file. Such a folder was moved away with the one that it lay in. */
  private isOlderThanItsFolder({ id }: Claim, folder: string): boolean {
    const claims = this.claims.get(topmost(id))!;
    const parent = this.owners.get(this.placeOf(folder));
    // Another download's tells nothing of this one.
    if (!parent || !claims.has(parent)) return false;
    for (const each of claims.keys()) if (each === id || each === parent) return each === id;
    return false;
  }

  private lookAt({ folder, sha1, size }: Wish, name: string) {
    return this.engine.lookAt(folder, name, sha1, size);
  }

  private placeOf(path: string): string {
    return digest(placeOf(resolve(path), this.platform));
  }
}

function nameOf(
  { name, folder, isFolder = false }: Copy,
  number: number,
  longest?: number,
): string {
  const { platform } = process;
  const wanted = (isFolder ? localFolderName : localName)(name, platform, longest);
  return numberedName(shownInHome(wanted, folder, platform), number, isFolder, platform);
}

/** The copy may have either: the second is that of older clients. */
function namesOf(copy: Copy, number: number): string[] {
  return [nameOf(copy, number), nameOf(copy, number, FORMERLY_LONGEST)];
}

/** A copy at one of these would share it, or a temporary file, with one at this path. */
function pathsBeside(path: string): string[] {
  const own = ENDINGS.map((ending) => path + ending);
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

async function holds({ id, folder }: Copy, { name, content, size }: OwnClaim): Promise<boolean> {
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
