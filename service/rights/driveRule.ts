import { recycleBinLifetime } from '../commands/limits';
import type { Store } from '../store';
import { ActivityAction } from '../store/activity';
import { isFile, type SpaceRule } from './spaceRule';

const recentActions: Partial<Record<string, number>> = {
  ...ActivityAction,
  replaced: ActivityAction.uploaded,
};

/** A drive is its owner's alone, and the only space of which the recent activity tells. */
export function driveRule(store: Store): SpaceRule {
  return {
    allows: ({ caller, space }) => caller.uin === space.owner,

    record(uin, { action, item, batch, isUploaded }, space) {
      const recent = recentActions[action];
      if (recent === undefined || uin !== space.owner) return;
      if (isUploaded) store.activity.addUploadedFolder(uin, item.id);
      else {
        const what = isFile(item) ? { file: item.id } : { folder: item.id };
        store.activity.add(uin, recent, what, batch);
      }
    },

    keepsDeletedFor: recycleBinLifetime,
  };
}
