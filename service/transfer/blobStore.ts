import { hash } from 'node:crypto';
import { existsSync, mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { open, readdir, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { FileDigests } from '@base/digest';
import { flushFolderNow } from '@base/diskFlush';
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import { writeContent, type Content } from './contentFiles';
import { ContentThread } from './contentThread';
import { checkDiskRoom } from './diskRoom';

const shaPattern = /^[0-9a-f]{40}$/;

/** What lies in its place, and is to be let go of once a commit has named it, or none will. */
export interface Brought {
  content: Content;
  letGo: () => void;
}

/** A content that no clean-up takes away until it is let go; one that is not known then goes. */
export interface Held {
  path: string;
  letGo: () => void;
}

/** Where a content lies. Whoever reads one asks the `BlobStore` for it. */
export function contentPath(folder: string, sha: string): string {
  if (!shaPattern.test(sha)) throw new Error('A content is named by its SHA-1');
  return join(folder, sha.slice(0, 2), sha);
}

/** File contents, each once, by the SHA-1 of the whole content. */
export class BlobStore {
  private readonly withNewNames = new Set<string>();
  private hasFolders = false;
  /** How many hold each content. */
  private readonly held = new Map<string, number>();
  private readonly thread = new ContentThread();
  private readonly digests = new FileDigests(1);
  /** Works on the place of each content; the next one waits for the last. */
  private readonly placing = new Map<string, Promise<unknown>>();

  constructor(
    private readonly folder: string,
    /** Whether a commit has told of the content, and none has forgotten it since. */
    private readonly isKnown: (sha: string) => boolean = () => true,
    private readonly flushFolder = flushFolderNow,
  ) {}

  /** Refuses what the disk can't take. */
  checkDiskRoom(bytes: number): void {
    checkDiskRoom(dirname(this.folder), bytes);
  }

  /** Takes a complete file over. Its bytes lie on the disk before it gets its name. */
  async adopt(temporary: string, sha: string): Promise<void> {
    const file = await open(temporary, 'r+');
    try {
      await file.datasync();
    } finally {
      await file.close();
    }
    const path = this.placeFor(sha);
    await this.place(new Map([[sha, temporary]]), () => rename(temporary, path));
    this.withNewNames.add(dirname(path));
  }

  /** Holds the content while it is read. */
  async read<Result>(sha: string, read: (path: string) => Promise<Result>): Promise<Result> {
    const { path, letGo } = this.hold(sha);
    try {
      return await read(path);
    } finally {
      letGo();
    }
  }

  /** For a content that a later commit will tell of, or that waits to be read. */
  hold(sha: string): Held {
    const path = this.path(sha);
    this.held.set(sha, (this.held.get(sha) ?? 0) + 1);
    const letGo = () => {
      const others = this.held.get(sha)! - 1;
      if (others > 0) this.held.set(sha, others);
      else this.held.delete(sha);
      try {
        if (!this.isKnown(sha)) this.remove(sha);
      } catch {
        // The next start removes it.
      }
    };
    return { path, letGo };
  }

  /**
   * A small content before the commit that will tell of it, so that nobody waits for the disk. The
   * caller lets go of it as of one that it has held.
   */
  async bring(content: Buffer, sha: string): Promise<() => void> {
    const { letGo } = this.hold(sha);
    try {
      this.checkDiskRoom(content.length);
      const path = this.placeFor(sha);
      await this.place(new Map([[sha, content]]), () =>
        writeContent(path, content, join(this.folder, 'arriving')),
      );
      return letGo;
    } catch (error) {
      letGo();
      throw error;
    }
  }

  /** The same for many that come one after the other, all or none. */
  async bringAll(body: Buffer, sizes: number[]): Promise<Brought[]> {
    this.checkDiskRoom(body.length);
    const contents = await this.thread.run({ body, sizes });
    const brought = contents.map((content) => ({ content, letGo: this.hold(content.sha).letGo }));
    try {
      const paths = contents.map(({ sha }) => this.placeFor(sha));
      const places = { paths, temporary: join(this.folder, 'arriving') };
      await this.place(partsOf(body, contents), () => this.thread.run({ body, sizes, places }));
      return brought;
    } catch (error) {
      for (const { letGo } of brought) letGo();
      throw error;
    }
  }

  /** The content of empty files, which never comes over a data road. */
  addEmpty(sha: string): void {
    const path = this.placeFor(sha);
    if (statSync(path, { throwIfNoEntry: false })?.isFile()) return;
    writeFileSync(path, '', { mode: 0o600 });
    this.withNewNames.add(dirname(path));
  }

  /** Before a commit that may tell of new contents: until then a power cut can undo their names. */
  flushNames(): void {
    for (const folder of this.withNewNames) {
      this.flushFolder(folder);
      this.withNewNames.delete(folder);
    }
  }

  remove(sha: string): void {
    if (!this.held.has(sha)) rmSync(this.path(sha), { force: true });
  }

  async close(): Promise<void> {
    await Promise.all([this.thread.close(), this.digests.close()]);
  }

  /** The SHA-1 digests of all that lies here. */
  async *list(): AsyncGenerator<string> {
    if (!existsSync(this.folder)) return;
    for (const part of await readdir(this.folder)) {
      if (!/^[0-9a-f]{2}$/.test(part)) continue;
      yield* (await readdir(join(this.folder, part))).filter((name) => shaPattern.test(name));
    }
  }

  /**
   * Everybody can have two contents with one SHA-1. The first one that is whole keeps its place, and
   * another is refused; what a crash or the disk has damaged is replaced.
   */
  private async place(
    contents: Map<string, Uint8Array | string>,
    write: () => Promise<unknown>,
  ): Promise<void> {
    const earlier = [...contents.keys()].flatMap((sha) => this.placing.get(sha) ?? []);
    const placed = Promise.allSettled(earlier).then(async () => {
      for (const [sha, content] of contents) await this.checkPlace(sha, content);
      await write();
    });
    for (const sha of contents.keys()) this.placing.set(sha, placed);
    await placed.finally(() => {
      for (const sha of contents.keys()) {
        if (this.placing.get(sha) === placed) this.placing.delete(sha);
      }
    });
  }

  /** `content`: the bytes, or the path of a file that holds them. */
  private async checkPlace(sha: string, content: Uint8Array | string): Promise<void> {
    const path = this.path(sha);
    if (!existsSync(path)) return;
    const coming =
      typeof content === 'string'
        ? await this.digests.digestWhole(content, 'sha256')
        : hash('sha256', content);
    const digest = (algorithm: 'sha1' | 'sha256') =>
      this.digests.digestWhole(path, algorithm).catch(() => 'unreadable');
    if ((await digest('sha256')) === coming) return;
    if ((await digest('sha1')) === sha) throw new Refusal(resultCodes.contentTaken);
  }

  private path(sha: string): string {
    return contentPath(this.folder, sha);
  }

  private placeFor(sha: string): string {
    const path = this.path(sha);
    if (!this.hasFolders) this.makeFolders();
    return path;
  }

  /** All at once: one after the other, each would cost a flush. */
  private makeFolders(): void {
    const make = (folder: string) => {
      const firstMade = mkdirSync(folder, { recursive: true, mode: 0o700 });
      if (firstMade) this.withNewNames.add(dirname(firstMade));
    };
    make(this.folder);
    for (let number = 0; number < 256; number += 1) {
      make(join(this.folder, number.toString(16).padStart(2, '0')));
    }
    this.hasFolders = true;
  }
}

/** The bytes of each content, which come one after the other. */
function partsOf(body: Buffer, contents: Content[]): Map<string, Buffer> {
  const parts = new Map<string, Buffer>();
  let end = 0;
  for (const { sha, size } of contents) {
    const part = body.subarray(end, (end += size));
    if (parts.get(sha)?.equals(part) === false) throw new Refusal(resultCodes.contentTaken);
    parts.set(sha, part);
  }
  return parts;
}
