import { createHash } from 'node:crypto';
import { closeSync, readSync, statSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { fingerprint, type SmallFile } from '@base/digest';
import { callFor, serverOf } from '@base/mounts';
import { openChosen } from '@base/openChosen';
import { readFar } from '@base/readFar';
import { Turns } from '@base/turns';

/** Bytes. What has no room is read once more. */
const MOST_KEPT = 8 << 20;
/** Milliseconds after the latest reading: by then nobody comes for what is left. */
const LONGEST_KEPT = 60_000;

/** Bytes that go ahead at a time, by what the line has taken lately. */
const [LEAST_AT_ONCE, FIRST_AT_ONCE, MOST_AT_ONCE] = [32 << 10, 64 << 10, 768 << 10];
/** Milliseconds: a part that takes less may grow, one that takes longer keeps its files waiting. */
const [QUICK, SLOW, HOPELESS] = [250, 1000, 5000];
/** Milliseconds after a failure, in which the contents go along with their announcements. */
const REST = 60_000;

interface Kept extends SmallFile {
  batch?: Batch;
  /** Whether the service has it by now. */
  isThere?: Promise<boolean>;
}

type Road = (contents: Uint8Array[]) => Promise<unknown>;

const kept = new Map<string, Kept>();
/** Files whose announcements wait for them. */
const awaited = new Set<string>();
/** What nobody wants any more, until its announcement or a new reading comes. */
const withdrawn = new Set<string>();
let road: Road | undefined;
let restsUntil = 0;
let atOnce = FIRST_AT_ONCE;
/** Those of a few folders side by side: each part waits for the service's disk. */
const turns = new Turns(3);
let size = 0;
let end: NodeJS.Timeout | undefined;

/**
 * Files that were read together, in the order of their turns. Their contents go ahead in parts, the next
 * one when a file of them has its turn: what is paused or cancelled before that stays here.
 */
class Batch {
  private underWay?: Promise<boolean>;

  constructor(private readonly waiting: Set<Kept>) {
    for (const file of waiting) file.batch = this;
  }

  /** Whether the service has the file, whose turn has come. */
  async bring(file: Kept): Promise<boolean> {
    this.sendNext(file);
    while (!file.isThere && this.underWay) {
      await this.underWay;
      this.sendNext(file);
    }
    return (await file.isThere) ?? false;
  }

  sendNext(first?: Kept): void {
    if (!road || this.underWay || performance.now() < restsUntil) return;
    const part: Kept[] = [];
    let length = 0;
    const isFirst = first && this.waiting.delete(first);
    for (const file of isFirst ? [first, ...this.waiting] : this.waiting) {
      length += file.size;
      if (length > atOnce && part.length > 0) break;
      part.push(file);
      this.waiting.delete(file);
    }
    if (part.length === 0) return;
    const isThere = turns.run(() => send(part));
    for (const file of part) file.isThere = isThere;
    this.underWay = isThere;
    void isThere.then(() => (this.underWay = undefined));
  }

  leaveOut(file: Kept): void {
    this.waiting.delete(file);
  }
}

/**
 * The contents of small files that were read ahead. Such a content travels with its pre-upload, which
 * is then all that there is to do for it.
 */
export const smallContents = {
  /** By which contents go ahead of their announcements. */
  setRoad(newRoad: Road): void {
    road = newRoad;
  },

  keep(path: string, file: SmallFile): void {
    withdrawn.delete(path);
    const known = kept.get(path);
    if (known?.sha1 !== file.sha1 || known.fingerprint !== file.fingerprint) {
      drop(path);
      kept.set(path, file);
      size += file.content.length;
    }
    for (const oldest of kept.keys()) {
      if (size <= MOST_KEPT) break;
      drop(oldest);
    }
    end ??= setTimeout(forgetAll, LONGEST_KEPT).unref();
    end.refresh();
  },

  /** Many in one go, so that no announcement waits for its content to reach the service's disk. */
  sendAhead(paths: string[]): void {
    // The service would refuse an empty one, and with it all that go along.
    const isToGo = ({ batch, content }: Kept) => !batch && content.length > 0;
    const files = paths.flatMap((path) => kept.get(path) ?? []).filter(isToGo);
    const batch = new Batch(new Set(files));
    batch.sendNext();
  },

  /** The announcement that comes for it, or waits for it, doesn't go out. */
  withdraw(path: string): void {
    if (kept.has(path) || awaited.has(path)) withdrawn.add(path);
    drop(path);
  },

  /**
   * In Base64, or empty when the service has it already. Nothing when the file was withdrawn, or is
   * another than the one with this digest.
   */
  async take(path: string, sha1: string, length: number): Promise<string | undefined> {
    awaited.add(path);
    try {
      const content = withdrawn.has(path) ? undefined : await bring(path, sha1, length);
      return withdrawn.has(path) ? undefined : content;
    } finally {
      awaited.delete(path);
      withdrawn.delete(path);
    }
  },
};

async function bring(path: string, sha1: string, length: number): Promise<string | undefined> {
  const file = forget(path);
  const isKnown = file?.sha1 === sha1 && (await isUnchanged(path, file));
  if (isKnown && (await file.batch?.bring(file))) return '';
  if (isKnown) return textOf(file.content);
  return serverOf(path)
    ? asHashed(await callFor(path, () => readFar(path, length + 1)), sha1)
    : readAsHashed(path, sha1, length);
}

async function isUnchanged(path: string, file: SmallFile): Promise<boolean> {
  // On a disk of this machine the way to another thread and back takes a hundred times as long.
  const stats = serverOf(path) ? await callFor(path, () => stat(path)) : statSync(path);
  return fingerprint(stats) === file.fingerprint;
}

async function send(files: Kept[]): Promise<boolean> {
  if (performance.now() < restsUntil) return false;
  const start = performance.now();
  const sent = road!(files.map(({ content }) => content)).then(() => performance.now() - start);
  const given = new Promise<number>((resolve) => setTimeout(resolve, HOPELESS, HOPELESS).unref());
  const time = await Promise.race([sent, given]).catch(() => HOPELESS);
  if (time < QUICK) atOnce = Math.min(2 * atOnce, MOST_AT_ONCE);
  if (time > SLOW) atOnce = Math.max(atOnce / 2, LEAST_AT_ONCE);
  if (time >= HOPELESS) restsUntil = performance.now() + REST;
  return time < HOPELESS;
}

function forgetAll(): void {
  [...kept.keys()].forEach(drop);
  withdrawn.clear();
}

function drop(path: string): void {
  const file = forget(path);
  file?.batch?.leaveOut(file);
}

function forget(path: string): Kept | undefined {
  const file = kept.get(path);
  if (kept.delete(path)) size -= file!.content.length;
  return file;
}

function readAsHashed(path: string, sha1: string, length: number): string | undefined {
  const file = openChosen(path);
  try {
    const buffer = Buffer.allocUnsafe(length + 1);
    return asHashed(buffer.subarray(0, readSync(file, buffer)), sha1);
  } finally {
    closeSync(file);
  }
}

function textOf({ buffer, byteOffset, length }: Uint8Array<ArrayBuffer>): string {
  return Buffer.from(buffer, byteOffset, length).toString('base64');
}

function asHashed(content: Buffer, sha1: string): string | undefined {
  const isSame = createHash('sha1').update(content).digest('hex') === sha1;
  return isSame ? content.toString('base64') : undefined;
}
