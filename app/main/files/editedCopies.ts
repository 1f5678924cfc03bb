import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join, relative, sep } from 'node:path';
import { enviroment, logger } from '../common';

const { localEditPath, localEditBackupPath } = enviroment;
const backup = basename(localEditBackupPath);

/**
 * Whether the cloud may still have to get what lies at the path. Snapshots of edited files wait in the
 * backup folder of the local-edit folder. An edited copy is marked by an empty file there, which bears
 * the name of its folder.
 */
export function isNeededForUpload(path: string): boolean {
  const entry = entryOf(path);
  if (entry === undefined) return false;
  return entry === '' || entry === backup || existsSync(markOf(entry));
}

export function keepUntilUploaded(path: string): void {
  const entry = entryOf(path);
  if (!entry || entry === backup) return;
  try {
    writeFileSync(markOf(entry), '');
  } catch (error) {
    logger.error(`an edited copy can't be marked: ${String(error)}`);
  }
}

export function releaseUploaded(path: string): void {
  const entry = entryOf(path);
  if (entry && entry !== backup) rmSync(markOf(entry), { force: true });
}

/** The entry of the local-edit folder in which the path lies; nothing for paths elsewhere. */
function entryOf(path: string): string | undefined {
  if (!path.startsWith(localEditPath)) return undefined;
  const [entry] = relative(localEditPath, path).split(sep);
  return entry === '..' ? undefined : entry;
}

function markOf(entry: string): string {
  return join(localEditBackupPath, entry);
}
