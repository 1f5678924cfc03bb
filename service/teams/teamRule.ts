import { resultCodes } from '@protocol';
import { recycleBinLifetime } from '../commands/limits';
import type { Need, SpaceRule } from '../rights';
import type { Store } from '../store';
import { TeamLevel } from '../store/teams';
import { recordDeed } from './log';

/** The highest level that meets each need. */
const levelFor: Record<Need, number> = {
  read: TeamLevel.read,
  add: TeamLevel.upload,
  change: TeamLevel.edit,
  manage: TeamLevel.edit,
};

/** Levels on the folders say who does what. An item on which a member has none doesn't exist for them. */
export function teamRule(store: Store): SpaceRule {
  const { teamLevels } = store;
  return {
    allows({ caller, need, item }) {
      const level = teamLevels.of(caller.uin, item);
      return level !== undefined && level <= levelFor[need];
    },
    refusalCode: ({ caller, item }) =>
      teamLevels.of(caller.uin, item) === undefined ? undefined : resultCodes.notAllowed,
    hiddenIn: ({ uin }, folder) => teamLevels.hiddenIn(uin, folder),
    replacingNeeds: 'add',
    record: (uin, deed, space) => recordDeed(store, uin, deed, space),
    keepsDeletedFor: recycleBinLifetime,
  };
}
