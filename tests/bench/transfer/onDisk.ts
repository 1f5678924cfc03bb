import { readdirSync } from 'node:fs';
import { appendFile } from 'node:fs/promises';
import { Turns } from '@base/turns';

/** At any depth, without the temporary files of downloads. */
export function filesIn(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.zv(dl|cfg)$/.test(entry.name))
    .map((entry) => `${entry.parentPath}/${entry.name}`);
}

export async function flushAll(paths: string[]): Promise<void> {
  const turns = new Turns(4);
  await Promise.all(paths.map((path) => turns.run(() => appendFile(path, '', { flush: true }))));
}
