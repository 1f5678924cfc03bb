import { resultCodes } from '@protocol';
import { recycleBinLifetime } from '../commands/limits';
import { isFile, type Need, type SpaceRule } from '../rights';
import type { Store } from '../store';
import { TeamLevel } from '../store/teams';
import { recordDeed } from './log';

/** The highest level that meets each need. */
const levelFor: Record<Need, number> = {
  read: TeamLevel.read,
  add: TeamLevel.upload,
  change: TeamLevel.edit,
  remove: TeamLevel.edit,
  manage: TeamLevel.edit,
};

/** Levels on the folders say who does what. An item on which a member has none doesn't exist for them. */
export function teamRule(store: Store): SpaceRule {
  const { teamLevels } = store;
  return {
    allows({ caller, need, item }) {
      const level = teamLevels.of(caller.uin, item);
      if (level === undefined || level > levelFor[need]) return false;
      const isRestored = need === 'change' && item.recycled !== null;
      const takesAllAlong = need === 'remove' || need === 'manage' || isRestored;
      return !takesAllAlong || isFile(item) || teamLevels.mayEditAllBelow(caller.uin, item);
    },
    refusalCode: ({ caller, item }) =>
      teamLevels.of(caller.uin, item) === undefined ? undefined : resultCodes.notAllowed,
    sightIn: ({ uin }, folder) => teamLevels.sightIn(uin, folder),
    sightOf: ({ uin }, space) => teamLevels.sightOf(uin, space),
    replacingNeeds: 'change',
    record: (uin, deed, space) => recordDeed(store, uin, deed, space),
    keepsDeletedFor: recycleBinLifetime,
  };
}
