import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { ownServiceAddress } from '../settings';
import { localFolder } from './localFolder';

/** Stands for the service that the client starts on this machine. */
export const OWN_SERVICE = 'local';

/** The drive service that was named last: links and the start at login name none. */
export function chosenService(applicationData: string): string | undefined {
  try {
    return readFileSync(fileIn(applicationData), 'utf8').trim() || undefined;
  } catch {
    return undefined;
  }
}

/** The user's own is not named by its address, which may be another one the next time. */
export function chooseService(applicationData: string, address: string): void {
  const name = address === ownServiceAddress(applicationData) ? OWN_SERVICE : address;
  if (chosenService(applicationData) === name) return;
  const file = fileIn(applicationData);
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(`${file}.new`, `${name}\n`);
  renameSync(`${file}.new`, file);
}

function fileIn(applicationData: string): string {
  return join(localFolder(applicationData), 'service');
}
