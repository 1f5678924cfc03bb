/*
 * Reads the installed Quill's version from its package file and fails unless it is exactly 2.0.3,
 * so even a patch release stops here.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';

it('replaces the inner functions of the version for which it was written', () => {
  const { version } = JSON.parse(readFileSync('node_modules/quill/package.json', 'utf8')) as {
    version: string;
  };
  const advice = `Compare what this folder replaces with the library's new code, try long notes and tables, and name the version here`;
  expect(version, advice).toBe('2.0.3');
});
