/*
 * Runs rememberedSortField on real temporary folders, with a preference that stays pending until
 * openPage resolves it. The first call finds no file and gives 2; the 1 that arrives later is
 * there for the next call.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { rememberedSortField } from './index';

it('knows the order of the last start at once, and keeps that of this one for the next', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'preload-'));
  const file = join(folder, 'sortField.json');
  let openPage = (_field: number) => {};
  const stored = new Promise<number>((resolve) => (openPage = resolve));
  const preferences = { getCommonField: () => stored as Promise<never> };

  expect(await rememberedSortField(preferences, folder)).toBe(2);
  openPage(1);
  // The file is written after the call has answered, so the test has to poll for it.
  await vi.waitFor(() => expect(readFileSync(file, 'utf8')).toBe('1'));
  expect(await rememberedSortField(preferences, folder)).toBe(1);

  // Elsewhere, as this one is about to be written again.
  const other = mkdtempSync(join(tmpdir(), 'preload-'));
  // Number('torn') is NaN, which ends in 2 like a missing file.
  writeFileSync(join(other, 'sortField.json'), 'torn');
  expect(await rememberedSortField(preferences, other)).toBe(2);
});
