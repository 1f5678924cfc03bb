import { existsSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { open, readdir, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { flushFolderNow } from '@base/diskFlush';
import { checkDiskRoom } from './diskRoom';

const shaPattern = /^[0-9a-f]{40}$/;

/** File contents, each once, by the SHA-1 of the whole content. */
export class BlobStore {
  private readonly withNewNames = new Set<string>();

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
    rmSync(this.path(sha), { force: true });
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
    const firstMade = mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    if (firstMade) this.withNewNames.add(dirname(firstMade)).add(this.folder);
    return path;
  }
}
