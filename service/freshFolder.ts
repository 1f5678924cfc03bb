import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';

/** A folder for what is under way. What a crash has left there goes. */
export function freshFolder(dataFolder: string, name: string): string {
  const folder = join(dataFolder, name);
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return folder;
}
