import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { logger } from '../common';
import type { Preferences } from '../preferences';

const KEY = 'disk_sort_field';
const BY_NAME = 2;

/**
 * By what the drive is sorted, as of the last start. The preference itself comes too late for this one:
 * the page that keeps it opens behind the main window.
 */
export function rememberedSortField(
  preferences: Pick<Preferences, 'getCommonField'>,
  folder: string,
): Promise<number> {
  const file = join(folder, 'sortField.json');
  const remembered = readFile(file, 'utf8').then(Number, () => BY_NAME);
  remembered
    .then(() => preferences.getCommonField<number>(KEY, BY_NAME))
    .then((field) => writeFile(file, String(field || BY_NAME)))
    .catch((error: unknown) =>
      logger.warn(`[preload] the sort field is not kept: ${String(error)}`),
    );
  return remembered.then((field) => field || BY_NAME);
}
