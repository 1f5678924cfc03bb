import { posix } from 'node:path';

/** A cloud name that can't stand for a file or folder on this system. */
export class CloudNameError extends Error {}

/** Room for endings that others append: numbers, and those of unfinished downloads. */
const LONGEST_NAME = 235;

const forbiddenOnWindows = /[\\/:*?"<>|\u0000-\u001f]/g;
const forbiddenElsewhere = /[/\0]/g;
const devicesOfWindows = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i;

/** The name under which a cloud item is kept on this system. Whatever its own name, it leads out of no folder. */
export function localName(name: string, platform: NodeJS.Platform = process.platform): string {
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
  return shortened(clean, platform === 'linux' ? Buffer.byteLength : (text) => text.length);
}

/** As `localName`, but every folder gets a name: what lies in it must not be lost with it. */
export function localFolderName(name: string, platform: NodeJS.Platform): string {
  const namesNothing = platform === 'win32' ? /^[. ]*$/ : /^\.{0,2}$/;
  return localName(namesNothing.test(name) ? '_'.repeat(name.length || 1) : name, platform);
}

/** Other systems than Linux keep names that differ only in letter case in one place. */
export function placeOf(path: string, platform: NodeJS.Platform): string {
  return platform === 'linux' ? path : path.toLowerCase();
}

/** Base and ending: the ending starts with the last dot, unless that is the first letter. */
export function splitName(name: string): { base: string; extension: string } {
  const { ext: extension, name: base } = posix.parse(name);
  return { base, extension };
}

function shortened(name: string, lengthOf: (text: string) => number): string {
  const { base, extension } = splitName(name);
  // A short enough name that has had a number appended keeps it.
  if (lengthOf(base.replace(/\(\d{1,4}\)$/, '') + extension) <= LONGEST_NAME) return name;
  const letters = [...base];
  while (letters.length > 1 && lengthOf(letters.join('') + extension) > LONGEST_NAME) letters.pop();
  return letters.join('') + extension;
}
