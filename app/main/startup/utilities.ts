import { createHash } from 'node:crypto';
import fs, { createReadStream } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { shareLive, type System } from '../../shell';
import { loggerService, memorize, requireExpr } from '../common';

/** Lower-case hexadecimal, read as a stream. */
export async function calcFileMd5(file: string): Promise<string> {
  const digest = createHash('md5');
  await pipeline(createReadStream(file), digest);
  return digest.digest('hex');
}

/** Modules that windows may load by name; a package is loaded when the first window asks for it. */
export function createUtilities(system: System): { find(name: string): object | undefined } {
  const modules: Record<string, () => object> = {
    fs: () => fs,
    'fs-extra': () => ({ ...fs, ...wholeTrees }),
    path: () => path,
    os: () => os,
    chokidar: () => requireExpr('chokidar'),
    exifr: () => requireExpr('exifr'),
    log: () => loggerService.getLogger('renderer'),
    shell: () => pathsAndAddresses(system),
  };
  const shared = new Map(
    Object.entries(modules).map(([name, load]) => [name, memorize(() => shareLive(load()))]),
  );
  return shareLive({ find: (name) => shared.get(name)?.() });
}

/** What the file system's own module does only when it is told to. */
const wholeTrees = {
  mkdirs: (folder: string) => fs.promises.mkdir(folder, { recursive: true }),
  mkdirsSync: (folder: string) => fs.mkdirSync(folder, { recursive: true }),
  remove: (place: string) => fs.promises.rm(place, { recursive: true, force: true }),
  removeSync: (place: string) => fs.rmSync(place, { recursive: true, force: true }),
};

function pathsAndAddresses(system: System): object {
  return {
    openExternal: (address: string) => system.openExternal(address),
    openPath: (place: string) => system.openPath(place),
    showItemInFolder: (place: string) => system.showItemInFolder(place),
  };
}
