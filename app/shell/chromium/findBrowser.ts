/*
 * Lists the paths where the given platform may have a browser and returns the first that `exists`
 * accepts, so the order of the list is the order of preference. An empty search ends in
 * `BrowserMissing`, never in an empty result.
 */
import { posix, win32 } from 'node:path';
import { browserNames, isUsableBrowser } from './usableBrowser.mjs';

export class BrowserMissing extends Error {
  constructor() {
    super(
      'No Chromium browser was found that can show the windows. Install the package "chromium" or, where ' +
        'that is a snap, as on Ubuntu, Google Chrome: https://www.google.com/chrome',
    );
  }
}

export function findBrowser(
  environment: NodeJS.ProcessEnv,
  platform = process.platform,
  exists = isUsableBrowser,
): string {
  const places = platform === 'win32' ? onWindows : platform === 'darwin' ? onMac : onPath;
  const found = places(environment).find((path) => exists(path));
  if (!found) throw new BrowserMissing();
  return found;
}

function onPath({ PATH = '' }: NodeJS.ProcessEnv): string[] {
  return inFolders(posix, PATH.split(':'), browserNames);
}

function onMac(environment: NodeJS.ProcessEnv): string[] {
  const folders = ['/Applications', environment.HOME && `${environment.HOME}/Applications`];
  const programs = ['Chromium', 'Google Chrome', 'Microsoft Edge'].map(
    (name) => `${name}.app/Contents/MacOS/${name}`,
  );
  // Installed apps come first; what is on the PATH is only tried after them.
  return [...inFolders(posix, folders, programs), ...onPath(environment)];
}

function onWindows(environment: NodeJS.ProcessEnv): string[] {
  const folders = ['LOCALAPPDATA', 'ProgramFiles', 'ProgramFiles(x86)'];
  return inFolders(
    win32,
    folders.map((name) => environment[name]),
    [
      'Chromium/Application/chrome.exe',
      'Google/Chrome/Application/chrome.exe',
      'Microsoft/Edge/Application/msedge.exe',
    ],
  );
}

/**
 * The program counts before the folder: folders A, B and programs x, y give A/x, B/x, A/y, B/y.
 * Unset folders are skipped, as joining them would throw or give a relative path.
 */
function inFolders(
  paths: typeof posix,
  folders: (string | undefined)[],
  programs: string[],
): string[] {
  return programs.flatMap((program) =>
    folders.flatMap((folder) => (folder ? [paths.join(folder, program)] : [])),
  );
}
