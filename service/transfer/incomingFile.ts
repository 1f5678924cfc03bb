import { constants, rmSync } from 'node:fs';
import { open, readFile, rename, stat, writeFile, type FileHandle } from 'node:fs/promises';
import type { FileDigests, GrowingDigest } from '@base/digest';
import { ByteRanges, type ByteRange } from '@base/byteRanges';
import { DiskFlush } from '@base/diskFlush';
import { Turns } from '@base/turns';

const SAVE_INTERVAL = 250;

const statePath = (path: string) => `${path}.json`;

/**
 * A file that comes in blocks, in any order, over any time. It is digested while it grows. After a
 * crash at most its last moment is missing.
 */
export class IncomingFile {
  private readonly sha: GrowingDigest;
  private savedAt = performance.now();
  private readonly flush: DiskFlush;
  private readonly writes = new Set<{ from: number; to: number; ended: Promise<unknown> }>();
  /** The system takes one write to a file at a time: more than one in waiting only keep cores busy. */
  private readonly writers = new Turns(2);
  private saving = Promise.resolve();
  private endWaiting!: () => void;
  private readonly closed = new Promise<void>((resolve) => (this.endWaiting = resolve));

  private constructor(
    readonly path: string,
    size: number,
    private readonly file: FileHandle,
    private readonly stored: ByteRanges,
    digests: FileDigests,
  ) {
    this.sha = digests.digestGrowing(path, size, ['sha1']);
    this.sha.result.catch(() => {});
    this.flush = new DiskFlush(file.fd);
    this.sha.advance(this.processed);
  }

  static async open(path: string, size: number, digests: FileDigests): Promise<IncomingFile> {
    const stored = await readFile(statePath(path), 'utf8')
      .then((text) => JSON.parse(text) as ByteRange[])
      .catch(() => []);
    const { size: length } = await stat(path).catch(() => ({ size: 0 }));
    const isWhole = stored.every(([, to]) => to <= length);
    // Until its next save a second crash would find a file that has grown, and take it for what was lost.
    if (!isWhole) IncomingFile.remove(path);
    const file = await open(path, constants.O_RDWR | constants.O_CREAT, 0o600);
    return new IncomingFile(path, size, file, new ByteRanges(isWhole ? stored : []), digests);
  }

  /** Bytes stored from the start on without a gap. */
  get processed(): number {
    return this.stored.prefix;
  }

  /**
   * Every byte is written once. A later one in its place would escape the digest, and the content
   * would lie under the name of another, which may be anybody's.
   */
  async write(block: Buffer, offset: number): Promise<void> {
    const end = offset + block.length;
    const overlapping = [...this.writes].filter(({ from, to }) => from < end && offset < to);
    const writing = Promise.all(overlapping.map(({ ended }) => ended)).then(() =>
      this.writers.run(() => this.fillGaps(block, offset)),
    );
    const write = { from: offset, to: end, ended: writing.catch(() => {}) };
    this.writes.add(write);
    await writing.finally(() => this.writes.delete(write));
    this.sha.advance(this.processed);
    this.flush.wrote(block.length);
    // A save waits for the disk behind every flush. Without it blocks are only sent once more.
    if (performance.now() - this.savedAt >= SAVE_INTERVAL) this.save().catch(() => {});
  }

  /** SHA-1 of the whole content, once all of it has come and lies on the disk. None if it is closed before. */
  async digest(): Promise<string | undefined> {
    const digested = Promise.all([this.sha.result, this.flush.end()]);
    return Promise.race([digested.then(([[sha]]) => sha), this.closed.then(() => undefined)]);
  }

  /** What has come stays for a later `open`. */
  async close(): Promise<void> {
    this.sha.stop();
    this.endWaiting();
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

  /** One save after the other; the latest holds. */
  private save(): Promise<void> {
    this.savedAt = performance.now();
    const path = statePath(this.path);
    this.saving = this.saving
      .catch(() => {})
      .then(() => writeFile(`${path}.new`, JSON.stringify(this.stored), { mode: 0o600 }))
      .then(() => rename(`${path}.new`, path));
    return this.saving;
  }
}
