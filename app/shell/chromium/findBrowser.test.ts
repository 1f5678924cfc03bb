/*
 * Searches with a made-up environment and a fake check of each path, so what is installed on the
 * testing machine doesn't matter: one accepted path is returned, none throws `BrowserMissing`.
 */
import { expect, it } from 'vitest';
import { BrowserMissing, findBrowser } from './findBrowser';

const environment = { PATH: '/bin:/usr/bin', HOME: '/Users/mira', ProgramFiles: 'C:\\Programs' };

it.each([
  ['linux', '/usr/bin/chromium-browser'],
  ['darwin', '/Users/mira/Applications/Chromium.app/Contents/MacOS/Chromium'],
  ['win32', 'C:\\Programs\\Microsoft\\Edge\\Application\\msedge.exe'],
] as const)('finds the browser where %s keeps it', (platform, installed) => {
  expect(findBrowser(environment, platform, (path) => path === installed)).toBe(installed);
  expect(() => findBrowser(environment, platform, () => false)).toThrow(BrowserMissing);
});
