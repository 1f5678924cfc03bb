import { constants, rmSync } from 'node:fs';
import { open, readFile, rename, writeFile, type FileHandle } from 'node:fs/promises';
import type { FileDigests, GrowingDigest } from '@base/digest';
import { ByteRanges, type ByteRange } from '@base/byteRanges';
import { DiskFlush } from '@base/diskFlush';

export interface ContentDigests {
  sha: string;
  md5: string;
}

const SAVE_INTERVAL = 250;

const statePath = (path: string) => `${path}.json`;

/**
 * A file that comes in blocks, in any order, over any time. It is digested while it grows. After a
 * crash at most its last moment is missing.
 */
export class IncomingFile {
  private readonly digests: GrowingDigest[];
  private savedAt = Date.now();
  private readonly flush: DiskFlush;
  private writing = Promise.resolve();
  private saving = Promise.resolve();

  private constructor(
    readonly path: string,
    size: number,
    private readonly file: FileHandle,
    private readonly stored: ByteRanges,
    digests: FileDigests,
  ) {
    this.digests = ['sha1', 'md5'].map((name) => digests.digestGrowing(path, size, [name]));
    for (const { result } of this.digests) result.catch(() => {});
    this.flush = new DiskFlush(file.fd);
    this.advance();
  }

  static async open(path: string, size: number, digests: FileDigests): Promise<IncomingFile> {
    const stored = await readFile(statePath(path), 'utf8')
      .then((text) => JSON.parse(text) as ByteRange[])
      .catch(() => []);
    const file = await open(path, constants.O_RDWR | constants.O_CREAT, 0o600);
    const { size: length } = await file.stat();
    const isWhole = stored.every(([, to]) => to <= length);
    return new IncomingFile(path, size, file, new ByteRanges(isWhole ? stored : []), digests);
  }

  /** Bytes stored from the start on without a gap. */
  get processed(): number {
    return this.stored.prefix;
  }

  /**
   * Every byte is written once. A later one in its place would escape the digests, and the content
   * would lie under the name of another, which may be anybody's.
   */
  async write(block: Buffer, offset: number): Promise<void> {
    const writing = this.writing.then(() => this.fillGaps(block, offset));
    this.writing = writing.catch(() => {});
    await writing;
    this.advance();
    this.flush.wrote(block.length);
    if (Date.now() - this.savedAt >= SAVE_INTERVAL) await this.save();
  }

  /** Digests of the whole content, once all of it has come and lies on the disk. */
  async digest(): Promise<ContentDigests> {
    const [[sha], [md5]] = await Promise.all(this.digests.map(({ result }) => result));
    await this.flush.end();
    return { sha, md5 };
  }

  /** What has come stays for a later `open`. */
  async close(): Promise<void> {
    for (const digest of this.digests) digest.stop();
    await this.save();
    await this.file.close();
  }

  static remove(path: string): void {
    for (const each of [path, statePath(path), `${statePath(path)}.new`]) {
      rmSync(each, { force: true });
    }
  }

  private async fillGaps(block: Buffer, offset: number): Promise<void> {
    const end = offset + block.length;
    for (const [from, gapEnd] of this.stored.missing(end)) {
      const to = Math.min(gapEnd, end);
      for (let place = Math.max(from, offset); place < to;) {
        place += (await this.file.write(block, place - offset, to - place, place)).bytesWritten;
      }
    }
    this.stored.add(offset, end);
  }

  private advance(): void {
    for (const digest of this.digests) digest.advance(this.processed);
  }

  /** One save after the other; the latest holds. */
  private save(): Promise<void> {
    this.savedAt = Date.now();
    const path = statePath(this.path);
    this.saving = this.saving
      .catch(() => {})
      .then(() => writeFile(`${path}.new`, JSON.stringify(this.stored), { mode: 0o600 }))
      .then(() => rename(`${path}.new`, path));
    return this.saving;
  }
}
