import { lstatSync, readdirSync } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { dirname, join, resolve, sep } from 'node:path';
import { enviroment } from '../common';

const PART_OF_DOWNLOAD = /\.zv(dl|cfg)$/;
/** Locks, swap files, backups, drafts and what is only half written: programs call them as nobody calls a document. */
const OF_PROGRAM = /^\.|^~\$|~$|^#.*#$|\.tmp$/i;

/** When each was modified: its program may still save while the client quits. */
let uploaded = new Map<string, number | undefined>();

/** Names all edited copies whose content the cloud has. */
export function setUploadedCopies(paths: string[]): void {
  uploaded = new Map(paths.map((path) => [resolve(path), modifiedAt(path)]));
}

/**
 * Whether an entry of the local-edit folder holds anything but such copies. It may be there only: a save that
 * waits for its upload, or what a program has saved under another name, for which it offers that folder.
 */
export function mayBeOnlyCopy(path: string): boolean {
  if (dirname(path) !== resolve(enviroment.localEditPath)) return false;
  const isKnown = (name: string) => isUploaded(join(path, name)) || PART_OF_DOWNLOAD.test(name);
  try {
    return !readdirSync(path).every(isKnown);
  } catch {
    return true;
  }
}

function isUploaded(path: string): boolean {
  const known = uploaded.get(path);
  return known !== undefined && known === modifiedAt(path);
}

function modifiedAt(path: string): number | undefined {
  return lstatSync(path, { throwIfNoEntry: false })?.mtimeMs;
}

/**
 * What lies in these folders, which end with a slash, and is a document of the user's. An empty one is still to
 * be written. The paths begin as the folders do, so that they can be compared.
 */
export async function documentsIn(folders: string[]): Promise<string[]> {
  const found = await Promise.all(folders.map(documentsOf));
  return [...new Set(found.flat())];
}

async function documentsOf(folder: string): Promise<string[]> {
  const names = await readdir(folder, { recursive: true }).catch(() => []);
  const isOfUser = (name: string) =>
    !PART_OF_DOWNLOAD.test(name) && !name.split(sep).some((part) => OF_PROGRAM.test(part));
  const paths = names.filter(isOfUser).map((name) => folder + name.replaceAll(sep, '/'));
  const facts = await Promise.all(paths.map((path) => lstat(path).catch(() => undefined)));
  return paths.filter((_path, index) => facts[index]?.isFile() && facts[index].size > 0);
}
