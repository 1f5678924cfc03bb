/*
 * Checks that a claimed folder can't be claimed again until the first claim is closed.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { claimFolder } from './claimFolder';

it('gives a folder to one service at a time', () => {
  const folder = mkdtempSync(join(tmpdir(), 'claim-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const claim = claimFolder(folder);
  expect(() => claimFolder(folder, 0)).toThrow('another service runs');
  claim.close();
  // Would throw if closing the first claim hadn't released the folder.
  claimFolder(folder, 0).close();
});
