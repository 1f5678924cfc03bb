import {
  closeSync,
  existsSync,
  mkdirSync,
  open as openWithCallback,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { open, readdir, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { DiskFlush, flushFolder, flushFolderNow } from '@base/diskFlush';
import { checkDiskRoom } from './diskRoom';

const openFile = promisify(openWithCallback);
const shaPattern = /^[0-9a-f]{40}$/;

/** File contents, each once, by the SHA-1 of the whole content. */
export class BlobStore {
  private readonly withNewNames = new Set<string>();
  /** Those that are there for sure. */
  private readonly folders = new Set<string>();
  /** How many commands are bringing each content. */
  private readonly arriving = new Map<string, number>();
  /** Of temporary files, used again and again: a crash leaves few. */
  private readonly freeNames: string[] = [];
  private names = 0;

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
   * The same before the commit that will tell of it, so that nobody waits for the disk. Until the
   * caller lets go by what this answers, no clean-up takes the content away; one that nothing names
   * then (`isKnown`) goes.
   */
  async bring(content: Buffer, sha: string, isKnown: () => boolean): Promise<() => void> {
    this.arriving.set(sha, (this.arriving.get(sha) ?? 0) + 1);
    const letGo = () => {
      const others = this.arriving.get(sha)! - 1;
      if (others > 0) this.arriving.set(sha, others);
      else this.arriving.delete(sha);
      if (!isKnown()) this.remove(sha);
    };
    try {
      await this.write(content, sha);
      return letGo;
    } catch (error) {
      letGo();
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

  /** The SHA-1 digests of all that lies here. */
  async *list(): AsyncGenerator<string> {
    if (!existsSync(this.folder)) return;
    for (const part of await readdir(this.folder)) {
      if (!/^[0-9a-f]{2}$/.test(part)) continue;
      yield* (await readdir(join(this.folder, part))).filter((name) => shaPattern.test(name));
    }
  }

  private async write(content: Buffer, sha: string): Promise<void> {
    this.checkDiskRoom(content.length);
    const path = this.placeFor(sha);
    try {
      // Nobody looks for it yet, so it may grow in its place.
      await writeFlushed(path, 'wx', content);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
      await this.replace(path, content);
      this.withNewNames.add(dirname(path));
    }
  }

  private async replace(path: string, content: Buffer): Promise<void> {
    const name = this.freeNames.pop() ?? `arriving-${(this.names += 1)}`;
    const temporary = join(this.folder, name);
    try {
      await writeFlushed(temporary, 'w', content);
      renameSync(temporary, path);
    } catch (error) {
      rmSync(temporary, { force: true });
      throw error;
    } finally {
      this.freeNames.push(name);
    }
  }

  private placeFor(sha: string): string {
    const path = this.path(sha);
    const folder = dirname(path);
    if (this.folders.has(folder)) return path;
    const firstMade = mkdirSync(folder, { recursive: true, mode: 0o700 });
    if (firstMade) this.withNewNames.add(dirname(firstMade)).add(this.folder);
    this.folders.add(folder);
    return path;
  }
}

/** A new name goes to the disk beside its content. */
async function writeFlushed(path: string, flag: 'w' | 'wx', content: Buffer): Promise<void> {
  // Awaited, since it waits for flushes that are under way.
  const file = await openFile(path, flag, 0o600);
  try {
    writeFileSync(file, content);
    const name = flag === 'wx' ? flushFolder(dirname(path)) : undefined;
    await Promise.all([new DiskFlush(file).end(), name]);
  } finally {
    closeSync(file);
  }
}
