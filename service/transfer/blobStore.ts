import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { open, readdir, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';

const shaPattern = /^[0-9a-f]{40}$/;

/** File contents, each once, by the SHA-1 of the whole content. */
export class BlobStore {
  constructor(private readonly folder: string) {}

  path(sha: string): string {
    if (!shaPattern.test(sha)) throw new Error('A content is named by its SHA-1');
    return join(this.folder, sha.slice(0, 2), sha);
  }

  /** Takes a complete file over. Its bytes lie on the disk before it gets its name. */
  async adopt(temporary: string, sha: string): Promise<void> {
    const file = await open(temporary, 'r+');
    try {
      await file.datasync();
    } finally {
      await file.close();
    }
    await rename(temporary, this.placeFor(sha));
  }

  /** A small content, in one go. It lies on the disk before it gets its name. */
  add(content: Buffer, sha: string): void {
    const path = this.placeFor(sha);
    const temporary = join(this.folder, 'arriving');
    writeFileSync(temporary, content, { mode: 0o600, flush: true });
    renameSync(temporary, path);
  }

  /** The content of empty files, which never comes over a data road. */
  addEmpty(sha: string): void {
    writeFileSync(this.placeFor(sha), '', { mode: 0o600 });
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
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
    return path;
  }
}
