/*
 * Claims a temporary folder twice in one process, as two services would, and again once the first
 * claim is closed.
 */
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { claimFolder } from './claimFolder';

it('gives a folder to one service at a time', () => {
  const folder = mkdtempSync(join(tmpdir(), 'claim-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const claim = claimFolder(folder);
  // A wait of 0 makes this fail at once, not after the usual five seconds.
  expect(() => claimFolder(folder, 0)).toThrow('another service runs');
  // What is made while it is claimed is for the owner alone.
  writeFileSync(join(folder, 'secret'), '');
  expect(statSync(join(folder, 'secret')).mode & 0o777).toBe(0o600);
  claim.close();
  claimFolder(folder, 0).close();
});
