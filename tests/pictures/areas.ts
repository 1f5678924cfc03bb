import type { Page, ViewportSize } from 'playwright-core';
import { takeAccount } from './account';
import { takeArchives } from './archives';
import { takeComponents } from './components';
import { takeDrive } from './drive';
import { takeFeeds } from './feeds';
import { takeGroups } from './groups';
import { takeLibraries } from './libraries';
import { takeNoteEditors } from './noteEditors';
import { takeNotes } from './notes';
import { takeOffline } from './offline';
import { takeOperations } from './operations';
import { takePreviews } from './previews';
import { takeSafebox } from './safebox';
import { takeSettings } from './settings';
import { takeShares } from './shares';
import { takeSitePages } from './sitePages';
import { takeTeamLinks } from './teamLinks';
import { takeTeamPages } from './teamPages';
import { takeTeamPeople } from './teamPeople';
import { takeTeams } from './teams';
import { takeTransfers } from './transfers';
import { takeWindows } from './windows';

/** Looks at the page as it is now: in every size, or in the one that its window always has. */
export type Camera = (page: Page, name: string, fixed?: ViewportSize) => Promise<void>;

/** Walks that show every screen of the client and of the service's pages to a camera. */
export const areas: Record<string, (take: Camera) => Promise<void>> = {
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
  windows: takeWindows,
  shares: takeShares,
  teamLinks: takeTeamLinks,
  sitePages: takeSitePages,
  components: takeComponents,
};
