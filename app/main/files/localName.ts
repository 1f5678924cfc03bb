import { homedir } from 'node:os';
import { posix } from 'node:path';
import { withoutLinks } from '@base/mounts';

/** A cloud name that can't stand for a file or folder on this system. */
export class CloudNameError extends Error {}

/** In bytes on Linux, elsewhere in letters. */
const LONGEST_NAME = 255;
/** In letters: leaves room for a number, whatever they are. */
const LONGEST_ENDING = 60;

const forbiddenOnWindows = /[\\/:*?"<>|\u0000-\u001f]/g;
const forbiddenElsewhere = /[/\0]/g;
const devicesOfWindows = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;

/** The name under which a cloud item is kept on this system. Whatever its own name, it leads out of no folder. */
export function localName(
  name: string,
  platform: NodeJS.Platform = process.platform,
  longest = LONGEST_NAME,
): string {
  const isWindows = platform === 'win32';
  const clean = isWindows
    ? name
        .replace(forbiddenOnWindows, '_')
        .replace(/[. ]+$/, (end) => (end === name ? end : '_'.repeat(end.length)))
        .replace(devicesOfWindows, '$1_')
    : name.replace(forbiddenElsewhere, '_');
  if (/^(\.{1,2})?$/.test(clean) || (isWindows && /^[. ]*$/.test(clean))) {
    throw new CloudNameError(`No file can be called "${name}"`);
  }
  const { base, extension } = splitName(clean);
  return fitted(base, extension, platform, longest);
}

/** As `localName`, but every folder gets a name: what lies in it must not be lost with it. */
export function localFolderName(name: string, platform: NodeJS.Platform, longest?: number): string {
  const namesNothing = platform === 'win32' ? /^[. ]*$/ : /^\.{0,2}$/;
  return localName(
    namesNothing.test(name) ? '_'.repeat(name.length || 1) : name,
    platform,
    longest,
  );
}

/** "a.txt", "a(1).txt", "a(2).txt" and so on; a folder has its number at the end. */
export function numberedName(
  name: string,
  number: number,
  isFolder: boolean,
  platform: NodeJS.Platform,
): string {
  if (number === 0) return name;
  const { base, extension } = isFolder ? { base: name, extension: '' } : splitName(name);
  return fitted(base, `(${number})${extension}`, platform, LONGEST_NAME);
}

/** In the home folder, programs obey what is hidden there: nothing from the cloud is. */
export function shownInHome(name: string, folder: string, platform: NodeJS.Platform): string {
  const isHidden = name.startsWith('.') && platform !== 'win32';
  const placeOfFolder = (path: string) => placeOf(withoutLinks(path), platform);
  const isInHome = isHidden && placeOfFolder(folder) === placeOfFolder(homedir());
  return isInHome ? `_${name.slice(1)}` : name;
}

/** Other systems than Linux keep names that differ only in letter case in one place. */
export function placeOf(path: string, platform: NodeJS.Platform): string {
  return platform === 'linux' ? path : path.toLowerCase();
}

/** Base and ending: the ending starts with the last dot, unless that is the first letter, or much follows. */
function splitName(name: string): { base: string; extension: string } {
  const { ext: extension, name: base } = posix.parse(name);
  return extension.length > LONGEST_ENDING ? { base: name, extension: '' } : { base, extension };
}

/** What is too long loses the end of its base. */
function fitted(base: string, ending: string, platform: NodeJS.Platform, longest: number): string {
  const lengthOf = platform === 'linux' ? Buffer.byteLength : (text: string) => text.length;
  if (lengthOf(base + ending) <= longest) return base + ending;
  const letters = [...base];
  while (letters.length > 0 && lengthOf(letters.join('') + ending) > longest) letters.pop();
  return letters.join('') + ending;
}
