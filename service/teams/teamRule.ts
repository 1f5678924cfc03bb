import { resultCodes } from '@protocol';
import { recycleBinLifetime } from '../commands/limits';
import { Refusal } from '../refusal';
import { isFile, type Need, type SpaceRule } from '../rights';
import type { Store } from '../store';
import type { DriveFile } from '../store/files';
import { TeamLevel } from '../store/teams';
import { recordDeed } from './log';

/** The highest level that meets each need. */
const levelFor: Record<Need, number> = {
  read: TeamLevel.read,
  add: TeamLevel.upload,
  change: TeamLevel.edit,
  remove: TeamLevel.edit,
  manage: TeamLevel.owner,
};

/** Levels on the folders say who does what. An item on which a member has none doesn't exist for them. */
export function teamRule(store: Store): SpaceRule {
  const { teamLevels, teamPassages } = store;
  return {
    allows({ caller, need, item }) {
      const level = teamLevels.of(caller.uin, item);
      if (level === undefined || level > levelFor[need]) return false;
      const isRestored = need === 'change' && item.recycled !== null;
      const takesAllAlong = need === 'remove' || need === 'manage' || isRestored;
      return (
        !takesAllAlong || isFile(item) || teamLevels.hasAllBelow(caller.uin, item, levelFor[need])
      );
    },
    refusalCode: ({ caller, item }) =>
      teamLevels.of(caller.uin, item) === undefined ? undefined : resultCodes.notAllowed,
    sightIn: ({ uin }, folder) => teamLevels.sightIn(uin, folder),
    sightOf: ({ uin }, space) => teamLevels.sightOf(uin, space),
    beforeMove({ uin }, item, target) {
      const owner = teamPassages.lastingOwner(uin, item, target);
      if (!isFile(item)) {
        if (owner) teamLevels.set(item, { member: owner.id }, TeamLevel.owner);
        teamPassages.keepShutBelow(item, target);
      } else if (owner) leaveCopy(store, item);
    },
    replacingNeeds: 'change',
    record: (uin, deed, space) => recordDeed(store, uin, deed, space),
    keepsDeletedFor: recycleBinLifetime,
  };
}

/** A file has no levels of its own, so its owner finds it in the recycle bin. */
function leaveCopy({ spaces, recycleBin }: Store, file: DriveFile): void {
  if (file.size > spaces.freeBytes(file.space)) throw new Refusal(resultCodes.teamSpaceFull);
  recycleBin.putCopy(file, recycleBinLifetime);
}
