import {
  closeSync,
  constants,
  fstatSync,
  lstatSync,
  openSync,
  readlinkSync,
  realpathSync,
  rmSync,
  type Stats,
} from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';

const { O_RDONLY, O_RDWR, O_NOFOLLOW, O_NONBLOCK } = constants;

/** Not every name on the way is a text, so each byte stands here as one letter. */
const lettersOf = (path: string) => Buffer.from(path).toString('latin1');
const bytesOf = (letters: string) => Buffer.from(letters, 'latin1');

/**
 * Opens a file that the user has chosen. Where others can write, they may have laid a link in its place
 * since, or in that of its folder: it is followed only to what is theirs.
 */
export function openChosen(path: string, flags = 0): number {
  const descriptor = openSync(path, O_RDONLY | flags);
  try {
    const place = placeOf(descriptor) ?? realpathSync(path, 'latin1');
    checkWay(path, place, descriptor, fstatSync(descriptor).uid);
    return descriptor;
  } catch (error) {
    closeSync(descriptor);
    throw error;
  }
}

/** Makes a file in a folder that the user has chosen, with the same care. */
export function openNew(path: string): number {
  const descriptor = openSync(path, 'wx+');
  const place = placeOf(descriptor) ?? realpathSync(path, 'latin1');
  try {
    checkWay(path, place, descriptor, lstatSync(bytesOf(dirname(place))).uid);
    return descriptor;
  } catch (error) {
    closeSync(descriptor);
    rmSync(bytesOf(place), { force: true });
    throw error;
  }
}

/** Opens a plain file that the user's own programs have left, to go on with it. Throws for any other one. */
export function openOwn(path: string): number {
  const descriptor = openSync(path, O_RDWR | O_NONBLOCK | O_NOFOLLOW);
  const facts = fstatSync(descriptor);
  if (facts.isFile() && facts.nlink === 1 && isOwn(facts)) return descriptor;
  closeSync(descriptor);
  throw new Error('This file is somebody else’s');
}

/** The user's, or the system's: whoever that is in a container, the topmost folder belongs to it. */
function isOwn({ uid }: Stats): boolean {
  return !process.getuid || uid === process.getuid() || uid === lstatSync('/').uid;
}

/** Nothing where the system doesn't tell. */
function placeOf(descriptor: number): string | undefined {
  try {
    return readlinkSync(`/proc/self/fd/${descriptor}`, 'latin1');
  } catch {
    return undefined;
  }
}

/** Throws where a link has led to the place that is neither the user's nor of the owner of what lies there. */
function checkWay(path: string, place: string, descriptor: number, owner: number): void {
  // One that was replaced while it was opened is still the one that was chosen.
  const isThere = (name: string) => place === name || place === `${name} (deleted)`;
  if (isThere(lettersOf(path))) return;
  const way = follow(lettersOf(resolve(path)), (link) => isOwn(link) || link.uid === owner);
  if (isThere(way)) return;
  // Some disks take small letters for large ones.
  const [found, opened] = [lstatSync(bytesOf(way)), fstatSync(descriptor)];
  if (found.ino !== opened.ino || found.dev !== opened.dev) {
    throw new Error('Somebody else has laid a link there');
  }
}

function follow(path: string, mayLead: (link: Stats) => boolean): string {
  const folder = dirname(path);
  if (folder === path) return path;
  const place = join(follow(folder, mayLead), basename(path));
  const facts = lstatSync(bytesOf(place));
  if (!facts.isSymbolicLink()) return place;
  if (!mayLead(facts)) throw new Error('Somebody else has laid a link there');
  return follow(resolve(dirname(place), readlinkSync(bytesOf(place), 'latin1')), mayLead);
}
