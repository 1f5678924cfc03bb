import { existsSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { open, readdir, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { flushFolderNow } from '@base/diskFlush';
import { writeContent, type Content } from './contentFiles';
import { ContentThread } from './contentThread';
import { checkDiskRoom } from './diskRoom';

const shaPattern = /^[0-9a-f]{40}$/;

/** What lies in its place, and is to be let go of once a commit has named it, or none will. */
export interface Brought {
  content: Content;
  letGo: () => void;
}

/** File contents, each once, by the SHA-1 of the whole content. */
export class BlobStore {
  private readonly withNewNames = new Set<string>();
  private hasFolders = false;
  /** How many commands are bringing each content. */
  private readonly arriving = new Map<string, number>();
  private readonly thread = new ContentThread();

  constructor(
    private readonly folder: string,
    private readonly flushFolder = flushFolderNow,
  ) {}

  path(sha: string): string {
    if (!shaPattern.test(sha)) throw new Error('A content is named by its SHA-1');
    return join(this.folder, sha.slice(0, 2), sha);
  }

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
    await rename(temporary, path);
    this.withNewNames.add(dirname(path));
  }

  /** A small content, in one go. It lies on the disk before it gets its name. */
  add(content: Buffer, sha: string): void {
    const path = this.placeFor(sha);
    this.checkDiskRoom(content.length);
    const temporary = join(this.folder, 'arriving');
    writeFileSync(temporary, content, { mode: 0o600, flush: true });
    renameSync(temporary, path);
    this.withNewNames.add(dirname(path));
  }

  /**
   * Before a content comes that a later commit will tell of. Until the caller lets go by what this
   * answers, no clean-up takes it away; one that nothing names then (`isKnown`) goes.
   */
  expect(sha: string, isKnown: () => boolean): () => void {
    this.arriving.set(sha, (this.arriving.get(sha) ?? 0) + 1);
    return () => {
      const others = this.arriving.get(sha)! - 1;
      if (others > 0) this.arriving.set(sha, others);
      else this.arriving.delete(sha);
      if (!isKnown()) this.remove(sha);
    };
  }

  /**
   * A small content before the commit that will tell of it, so that nobody waits for the disk. The
   * caller lets go of it as of one that it has expected.
   */
  async bring(content: Buffer, sha: string, isKnown: () => boolean): Promise<() => void> {
    const letGo = this.expect(sha, isKnown);
    try {
      this.checkDiskRoom(content.length);
      await writeContent(this.placeFor(sha), content, join(this.folder, 'arriving'));
      return letGo;
    } catch (error) {
      letGo();
      throw error;
    }
  }

  /** The same for many that come one after the other, all or none. */
  async bringAll(
    body: Buffer,
    sizes: number[],
    isKnown: (sha: string) => boolean,
  ): Promise<Brought[]> {
    this.checkDiskRoom(body.length);
    const contents = await this.thread.run({ body, sizes });
    const brought = contents.map((content) => {
      return { content, letGo: this.expect(content.sha, () => isKnown(content.sha)) };
    });
    try {
      const paths = contents.map(({ sha }) => this.placeFor(sha));
      const places = { paths, temporary: join(this.folder, 'arriving') };
      await this.thread.run({ body, sizes, places });
      return brought;
    } catch (error) {
      for (const { letGo } of brought) letGo();
      throw error;
    }
  }

  /** The content of empty files, which never comes over a data road. */
  addEmpty(sha: string): void {
    const isThere = statSync(this.path(sha), { throwIfNoEntry: false })?.isFile();
    if (!isThere) this.add(Buffer.alloc(0), sha);
  }

  /** Before a commit that may tell of new contents: until then a power cut can undo their names. */
  flushNames(): void {
    for (const folder of this.withNewNames) {
      this.flushFolder(folder);
      this.withNewNames.delete(folder);
    }
  }

  remove(sha: string): void {
    if (!this.arriving.has(sha)) rmSync(this.path(sha), { force: true });
  }

  async close(): Promise<void> {
    await this.thread.close();
  }

  /** The SHA-1 digests of all that lies here. */
  async *list(): AsyncGenerator<string> {
    if (!existsSync(this.folder)) return;
    for (const part of await readdir(this.folder)) {
      if (!/^[0-9a-f]{2}$/.test(part)) continue;
      yield* (await readdir(join(this.folder, part))).filter((name) => shaPattern.test(name));
    }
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
