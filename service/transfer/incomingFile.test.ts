/*
 * Opens an upload whose saved state promises more than its file holds, as after a crash, and opens
 * it again before any new state is saved. Neither may count the missing bytes as stored.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import type { FileDigests } from '@base/digest';
import { IncomingFile } from './incomingFile';

/**
 * A digest that never ends, as only the stored ranges matter here.
 */
const digests = {
  digestGrowing: () => ({ result: new Promise(() => {}), advance() {}, stop() {} }),
} as unknown as FileDigests;

it('takes no hole for bytes that a crash has lost, when a second one follows at once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'incoming-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'film');
  // Eight bytes are promised and three are there, so the state must be dropped.
  writeFileSync(`${path}.json`, '[[0,8]]');
  writeFileSync(path, 'abc');
  const afterFirst = await IncomingFile.open(path, 12, digests);
  // The file is now 12 bytes long with a hole in front. Were the old state still there, its 8
  // would fit and pass for stored.
  await afterFirst.write(Buffer.from('ijkl'), 8);
  const afterSecond = await IncomingFile.open(path, 12, digests);
  expect([afterFirst.processed, afterSecond.processed]).toEqual([0, 0]);
  for (const each of [afterFirst, afterSecond]) await each.close();
});
