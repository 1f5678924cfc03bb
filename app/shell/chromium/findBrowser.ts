import { accessSync, constants } from 'node:fs';
import { posix, win32 } from 'node:path';

export class BrowserMissing extends Error {
  constructor() {
    super(
      'No Chromium browser was found. Install the package "chromium" ' +
        '(on Debian and Ubuntu: apt install chromium), or name its program in the settings.',
    );
  }
}

export function findBrowser(
  environment: NodeJS.ProcessEnv,
  platform = process.platform,
  exists = isExecutable,
): string {
  const places = platform === 'win32' ? onWindows : platform === 'darwin' ? onMac : onPath;
  const found = places(environment).find((path) => exists(path));
  if (!found) throw new BrowserMissing();
  return found;
}

function onPath({ PATH = '' }: NodeJS.ProcessEnv): string[] {
  const names = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome'];
  return inFolders(posix, PATH.split(':'), names);
}

function onMac(environment: NodeJS.ProcessEnv): string[] {
  const folders = ['/Applications', environment.HOME && `${environment.HOME}/Applications`];
  const programs = ['Chromium', 'Google Chrome', 'Microsoft Edge'].map(
    (name) => `${name}.app/Contents/MacOS/${name}`,
  );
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

function inFolders(
  paths: typeof posix,
  folders: (string | undefined)[],
  programs: string[],
): string[] {
  return programs.flatMap((program) =>
    folders.flatMap((folder) => (folder ? [paths.join(folder, program)] : [])),
  );
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
