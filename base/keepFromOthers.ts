import { chmodSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

/** Leaves the folder, and what lies in it, to its owner alone, whoever could enter it before. */
export function keepFromOthers(folder: string): void {
  for (const path of [folder, ...readdirSync(folder).map((name) => join(folder, name))]) {
    try {
      const { mode } = statSync(path);
      if (mode & 0o077) chmodSync(path, mode & 0o700);
    } catch {
      // It has just gone, or is somebody else's to close.
    }
  }
}
