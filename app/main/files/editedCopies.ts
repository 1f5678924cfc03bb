import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join, relative, sep } from 'node:path';
import { enviroment, logger } from '../common';

/**
 * Whether an unfinished upload may still need what lies at the path. Snapshots of edited files wait
 * in the backup folder of the local-edit folder. Where none could be made, the edited copy itself is
 * uploaded: until that is done, an empty file in the backup folder bears the name of its folder.
 */
export function isNeededForUpload(path: string): boolean {
  const entry = entryOf(path);
  if (entry === undefined) return false;
  return entry === '' || isBackup(entry) || existsSync(markOf(entry));
}

export function keepUntilUploaded(path: string): void {
  const entry = entryOf(path);
  if (!entry || isBackup(entry)) return;
  try {
    writeFileSync(markOf(entry), '');
  } catch (error) {
    logger.error(`an edited copy can't be marked: ${String(error)}`);
  }
}

export function releaseUploaded(path: string): void {
  const entry = entryOf(path);
  if (entry && !isBackup(entry)) rmSync(markOf(entry), { force: true });
}

/** The entry of the local-edit folder in which the path lies; nothing for paths elsewhere. */
function entryOf(path: string): string | undefined {
  const [entry] = relative(enviroment.localEditPath, path).split(sep);
  return entry === '..' ? undefined : entry;
}

function isBackup(entry: string): boolean {
  return entry === basename(enviroment.localEditBackupPath);
}

function markOf(entry: string): string {
  return join(enviroment.localEditBackupPath, entry);
}
