/*
 * Gives windows a fixed set of modules by name, and computes MD5 digests of files.
 * `createUtilities` keeps one loader per name, runs it at the first `find` and passes the result
 * through `shareLive`. Some entries are Node's own modules, others are small objects that offer a
 * chosen part of a package or of the system.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { FileWatcher, SystemModule, UtilityModules } from '@bridge';
import { callFor } from '@base/mounts';
import { digestOfFile } from '@native/api/digest';
import { shareLive, type System } from '@shell';
import { loggerService, memorize, requireExpr } from '../common';
import { webRequests } from './webRequests';

export function calcFileMd5(file: string): Promise<string> {
  return digestOfFile(file, 'md5');
}

/** Modules that windows may load by name; a package is loaded when the first window asks for it. */
export function createUtilities(system: System): { find(name: string): object | undefined } {
  // The mapped type makes the compiler demand a loader for each name in `UtilityModules`, so a
  // name added there fails to compile until it gets one.
  const modules: { [Name in keyof UtilityModules]: () => UtilityModules[Name] } = {
    fs: () => fs,
    'fs-extra': () => ({ ...fs, ...wholeTrees }),
    path: () => path,
    os: () => os,
    chokidar: () => ({ watch }),
    exifr: () => exifReader,
    log: () => loggerService.getLogger('renderer'),
    shell: () => pathsAndAddresses(system),
    net: () => webRequests,
  };
  // `memorize` wraps the loading and the sharing together, so windows that ask for the same name
  // get the same shared object.
  const shared = new Map(
    Object.entries(modules).map(([name, load]) => [name, memorize(() => shareLive(load()))]),
  );
  // An unknown name gives `undefined`. A `Map` has no inherited keys, so "constructor" isn't found
  // either.
  return shareLive({ find: (name) => shared.get(name)?.() });
}

const exifReader: UtilityModules['exifr'] = {
  rotation: async (source) => (await import('@base/exifr')).default.rotation(source),
  parse: (path, options) =>
    callFor(path, async () => (await import('@base/readExif')).readExif(path, options)),
};

/** The watcher ends with the page that asked for it. */
function watch(paths: string | string[]): FileWatcher & AsyncDisposable {
  const watcher = requireExpr<typeof import('chokidar')>('chokidar').watch(paths);
  return Object.assign(watcher, { [Symbol.asyncDispose]: () => watcher.close() });
}

/** What the file system's own module does only when it is told to. */
const wholeTrees = {
  mkdirs: (folder: string) => fs.promises.mkdir(folder, { recursive: true }),
  mkdirsSync: (folder: string) => fs.mkdirSync(folder, { recursive: true }),
  // With `force`, a place that doesn't exist counts as removed instead of raising an error.
  remove: (place: string) => fs.promises.rm(place, { recursive: true, force: true }),
  removeSync: (place: string) => fs.rmSync(place, { recursive: true, force: true }),
};

/**
 * Passes on three calls of `system` and nothing else of it.
 */
function pathsAndAddresses(system: System): SystemModule {
  return {
    openExternal: (address: string) => system.openExternal(address),
    openPath: (place: string) => system.openPath(place),
    showItemInFolder: (place: string) => system.showItemInFolder(place),
  };
}
