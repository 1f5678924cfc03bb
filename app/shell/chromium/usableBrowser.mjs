import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { basename } from 'node:path';

/** The set-up asks here, too, before anything is built. */
export const browserNames = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
];

/** A snap's browser can't show any window of ours: it may not write where the profile lies. */
export function isUsableBrowser(path) {
  try {
    accessSync(path, constants.X_OK);
    return !isSnap(realpathSync(path));
  } catch {
    return false;
  }
}

/** Ubuntu also has a script that does nothing but start the snap. */
function isSnap(program) {
  if (basename(program) === 'snap') return true;
  return statSync(program).size < 20_000 && readFileSync(program, 'utf8').includes('/snap/bin/');
}
