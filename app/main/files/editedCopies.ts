import { lstatSync, readdirSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { enviroment } from '../common';

const PART_OF_DOWNLOAD = /\.zv(dl|cfg)$/;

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
