/**
 * `npm run pictures [area…]`: pictures of all screens, or of some areas' screens, each in the smallest
 * and in a large window, to lay beside each other and judge. They are named after what they show and the window's width.
 */
import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { takeArchives } from './archives';
import type { Page, ViewportSize } from 'playwright-core';
import { takeAccount } from './account';
import { takeComponents } from './components';
import { takeDrive } from './drive';
import { takeFeeds } from './feeds';
import { takeGroups } from './groups';
import { takeLibraries } from './libraries';
import { takeSettings } from './settings';
import { takeShares } from './shares';
import { takeTeamPages } from './teamPages';
import { takeTeams } from './teams';
import { takeTeamPeople } from './teamPeople';
import { takeTeamLinks } from './teamLinks';
import { takeTransfers } from './transfers';
import { takeNotes } from './notes';
import { takeNoteEditors } from './noteEditors';
import { takeOffline } from './offline';
import { takeOperations } from './operations';
import { takePreviews } from './previews';
import { takeSafebox } from './safebox';

/** Takes the page as it is now, in every size, or in the one that its window always has. */
export type Camera = (page: Page, name: string, fixed?: ViewportSize) => Promise<void>;

const sizes = [
  { width: 1920, height: 1040 },
  { width: 1200, height: 798 },
];
const root = resolve(fileURLToPath(import.meta.url), '../../..');
const target = join(root, 'out/pictures');
const wanted = process.argv.slice(2);
mkdirSync(target, { recursive: true });

const take: Camera = async (page, name, fixed) => {
  for (const size of fixed ? [fixed] : sizes) {
    await page.setViewportSize(size);
    // Menus and messages have moved to their places by then.
    await page.waitForTimeout(300);
    await page.screenshot({ path: join(target, `${name}-${size.width}.png`) });
  }
};

const areas: Record<string, (take: Camera) => Promise<void>> = {
  drive: takeDrive,
  libraries: takeLibraries,
  transfers: takeTransfers,
  offline: takeOffline,
  operations: takeOperations,
  feeds: takeFeeds,
  groups: takeGroups,
  teamPeople: takeTeamPeople,
  teamPages: takeTeamPages,
  teams: takeTeams,
  notes: takeNotes,
  noteEditors: takeNoteEditors,
  previews: takePreviews,
  archives: takeArchives,
  safebox: takeSafebox,
  account: takeAccount,
  settings: takeSettings,
  shares: (camera) => takeShares(camera, target),
  teamLinks: takeTeamLinks,
  components: takeComponents,
};
for (const name of wanted.length > 0 ? wanted : Object.keys(areas)) await areas[name](take);
console.log(`The pictures are in ${target}`);
process.exit(0);
