/*
 * Opens a file, reads it once from start to end and digests the whole and, given a block size, its
 * blocks. The caller repeats the step while there is work, finishes once when all is processed,
 * and closes the pass whether it succeeded or failed. Size and fingerprint are taken on opening; a
 * file not declared as growing must still have the same fingerprint at the end, or its digests are
 * refused.
 */
import { createHash, type Hash } from 'node:crypto';
import { closeSync, fstatSync, readSync, type Stats } from 'node:fs';
import { openChosen } from '../openChosen';
import type { DigestFailure, FilePass } from './messages';

export class DigestError extends Error {
  constructor(
    readonly reason: DigestFailure,
    cause?: Error,
  ) {
    super(reason, { cause });
  }
}

/** Size and times of a file: another text means another content. */
export function fingerprint({ size, mtimeMs, ino }: Stats): string {
  return `${size} ${mtimeMs} ${ino}`;
}

export function fingerprintOf(descriptor: number) {
  const stats = fstatSync(descriptor);
  // Whole milliseconds for the caller, while the fingerprint keeps the fraction.
  const modified = Math.trunc(stats.mtimeMs);
  return { size: stats.size, modified, fingerprint: fingerprint(stats) };
}

/** Reads a file once, in steps, and digests what it reads. The file may still be growing. */
export class DigestPass {
  processed = 0;
  available: number;
  private readonly descriptor: number;
  private readonly size: number;
  private readonly fingerprint: string;
  private readonly hashes: Hash[];
  private readonly blocks: string[] = [];
  private block = createHash('sha1');
  private inBlock = 0;

  constructor(
    path: string,
    algorithms: string[],
    private readonly blockSize = 0,
    private readonly growsTo?: number,
  ) {
    this.descriptor = open(path);
    const found = fingerprintOf(this.descriptor);
    this.size = growsTo ?? found.size;
    // Nothing of a growing file counts as readable until the caller raises this.
    this.available = growsTo === undefined ? found.size : 0;
    this.fingerprint = found.fingerprint;
    this.hashes = algorithms.map((algorithm) => createHash(algorithm));
  }

  get isDone(): boolean {
    return this.processed === this.size;
  }

  get hasWork(): boolean {
    return this.processed < this.available;
  }

  /** Reads and digests at most one buffer. */
  step(buffer: Buffer): void {
    const wanted = Math.min(buffer.length, this.available - this.processed);
    const read = readSync(this.descriptor, buffer, 0, wanted, this.processed);
    // The file ends before the bytes that should be there, so it was cut short; going on would
    // repeat this read forever.
    if (read === 0) throw new DigestError('changed');
    const bytes = buffer.subarray(0, read);
    for (const hash of this.hashes) hash.update(bytes);
    if (this.blockSize > 0) this.digestBlocks(bytes);
    this.processed += read;
  }

  finish(): FilePass {
    const { fingerprint } = fingerprintOf(this.descriptor);
    // A growing file changes by design, so only its announced size decides when it is done.
    if (this.growsTo === undefined && fingerprint !== this.fingerprint) {
      throw new DigestError('changed');
    }
    // The last block may be short: 2.5 blocks give three digests, while exactly two leave nothing
    // to end here.
    if (this.inBlock > 0) this.endBlock();
    const digests = this.hashes.map((hash) => hash.digest('hex'));
    return { digests, blocks: this.blocks, size: this.size, fingerprint };
  }

  close(): void {
    closeSync(this.descriptor);
  }

  private digestBlocks(bytes: Buffer): void {
    // Buffers and blocks need not line up. With blocks of 4 bytes, 3 already in the block and 6
    // new ones, the parts are 1, 4 and 1: two blocks end and one byte stays for the next step.
    for (let from = 0; from < bytes.length;) {
      const part = bytes.subarray(from, from + this.blockSize - this.inBlock);
      this.block.update(part);
      this.inBlock += part.length;
      from += part.length;
      if (this.inBlock === this.blockSize) this.endBlock();
    }
  }

  private endBlock(): void {
    this.blocks.push(this.block.digest('hex'));
    this.block = createHash('sha1');
    this.inBlock = 0;
  }
}

export function open(path: string): number {
  try {
    const descriptor = openChosen(path);
    if (fstatSync(descriptor).isFile()) return descriptor;
    // A folder, for example, can be opened too; its descriptor must not stay behind when the error
    // is thrown.
    closeSync(descriptor);
  } catch {
    // The reason doesn't matter to anyone who wanted the content.
  }
  throw new DigestError('unreadable');
}
