/*
 * Describes folders of random files to be transferred, each written only when its `make` is
 * called.
 */
import { randomBytes } from 'node:crypto';
import { appendFileSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { writeTree } from '@tests/e2e/harness';

export interface Load {
  name: string;
  /** What is sent of the folder, if not all of it. */
  only?: string;
  make(folder: string): void;
}

export const smallFiles: Load = {
  name: '2,000 files of 20 KB',
  make(folder) {
    for (let index = 0; index < 2000; index += 1) {
      writeTree(folder, { [`${index}.dat`]: randomBytes(20_000) });
    }
  },
};

export const deepTree: Load = {
  name: '1,500 files in 258 folders',
  make(folder) {
    for (let index = 0; index < 1500; index += 1) {
      // Index 100 gives 4/4/2/100.js; every seventh stays a level higher, as 7 does with 1/1/7.js.
      // That makes 6 + 36 + 216 folders.
      const steps = [1, 6, 36].map((step) => Math.floor(index / step) % 6);
      const path = [...steps.slice(0, index % 7 === 0 ? 2 : 3), `${index}.js`].join('/');
      writeTree(folder, { [path]: randomBytes(500 + ((index * 7919) % 20_000)) });
    }
  },
};

export const largeFile: Load = {
  name: 'one file of 2 GiB',
  only: 'large',
  make(folder) {
    mkdirSync(folder);
    // 64 MiB, appended 32 times, without ever holding the whole file.
    const part = randomBytes(1 << 26);
    for (let index = 0; index < 32; index += 1) appendFileSync(join(folder, 'large'), part);
  },
};
