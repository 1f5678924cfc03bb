import { createHash } from 'node:crypto';
import fs, { createReadStream } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { shareLive } from '../../shell';

/** Lower-case hexadecimal, read as a stream. */
export async function calcFileMd5(file: string): Promise<string> {
  const digest = createHash('md5');
  await pipeline(createReadStream(file), digest);
  return digest.digest('hex');
}

const modules = new Map<string, object>(Object.entries({ fs, path, os }));

/** Modules of the system that windows may load by name. */
export const utilities = shareLive({
  find(name: string): object | undefined {
    const found = modules.get(name);
    return found && shareLive(found);
  },
});
