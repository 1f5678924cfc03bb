import type { SmallFileFacts } from '@bridge';
import { LARGEST_ENCLOSED_CONTENT, type ItemExtInfo } from '@protocol';
import type { LocalFileNode, UploadCategory } from './localFileNode';
import { readMediaDetails } from './mediaDetails';
import type { UploadEngine } from './uploadEngine';

const READ_AT_ONCE = 32;
/** While so many of the next files have been read, there is time. */
const ENOUGH = 16;
/** An older reading says little of the file. */
const LONGEST_KEPT = 10_000;
/** Contents don't go along to these, so nobody would see that a file has changed since it was read. */
const LATE_READ: readonly (UploadCategory | undefined)[] = ['sharedir', 'zvNote'];

type SmallFile = SmallFileFacts & { details: ItemExtInfo };

interface Reading {
  at: number;
  file: Promise<SmallFile | undefined>;
}

/** They go with their nodes, so what is never asked for leaves nothing. */
const readings = new WeakMap<LocalFileNode, Reading>();

/**
 * Reads the small ones of the files that come next, many in one go: most of the time of a small file
 * is the way to its reader and back. A single one may as well be read when its turn comes. Those in a
 * folder that is being prepared take its category later.
 */
export function readAhead(
  engine: UploadEngine,
  coming: Iterable<LocalFileNode>,
  category: UploadCategory | undefined,
): void {
  const unread: LocalFileNode[] = [];
  let known = 0;
  for (const node of coming) {
    if (isRead(node)) known += 1;
    else if (isSmall(node) && !LATE_READ.includes(node.getCategory() ?? category))
      unread.push(node);
    if (known === ENOUGH || unread.length === READ_AT_ONCE) break;
  }
  if (known === ENOUGH || unread.length < 2) return;
  const paths = unread.map((node) => node.getRawPath() ?? '');
  const all = engine.readSmallFiles(paths).catch(() => []);
  for (const [place, node] of unread.entries()) {
    const file = all.then((facts) => withDetails(engine, node, facts[place]));
    readings.set(node, { at: Date.now(), file });
  }
}

async function withDetails(engine: UploadEngine, node: LocalFileNode, facts?: SmallFileFacts) {
  if (!facts) return undefined;
  node.setModified(facts.modified);
  const details = await readMediaDetails(node, engine, node.isVideo() && facts.isVideo);
  return { ...facts, details };
}

/** What is known of a file whose turn has come; whether it still holds is seen when it is sent. */
export function takeReading(node: LocalFileNode): Promise<SmallFile | undefined> | undefined {
  const reading = isRead(node) ? readings.get(node) : undefined;
  forgetReading(node);
  return reading?.file;
}

/** Answers whether there was one. */
export function forgetReading(node: LocalFileNode): boolean {
  return readings.delete(node);
}

function isRead(node: LocalFileNode): boolean {
  const reading = readings.get(node);
  return reading !== undefined && Math.abs(Date.now() - reading.at) < LONGEST_KEPT;
}

function isSmall(node: LocalFileNode): boolean {
  const size = node.getSize();
  return !node.isDir() && size > 0 && size <= LARGEST_ENCLOSED_CONTENT;
}
