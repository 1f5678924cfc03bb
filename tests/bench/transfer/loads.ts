/** Each makes its files in a folder and tells how many they are. */
import { randomBytes } from 'node:crypto';
import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { writeTree } from '@tests/e2e/harness';

export function smallFiles(folder: string, count = 2000): number {
  for (let index = 0; index < count; index += 1) {
    writeTree(folder, { [`${index}.dat`]: randomBytes(20_000) });
  }
  return count;
}

export function deepTree(folder: string, count = 1500): number {
  for (let index = 0; index < count; index += 1) {
    const steps = [1, 6, 36].map((step) => Math.floor(index / step) % 6);
    const path = [...steps.slice(0, index % 7 === 0 ? 2 : 3), `${index}.js`].join('/');
    writeTree(folder, { [path]: randomBytes(500 + ((index * 7919) % 20_000)) });
  }
  return count;
}

export function largeFile(folder: string): number {
  mkdirSync(folder);
  const part = randomBytes(1 << 26);
  for (let index = 0; index < 32; index += 1) appendFileSync(join(folder, 'large'), part);
  return 1;
}
