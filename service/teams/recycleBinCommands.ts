import type { Commands, SlowCommands } from '../commands/command';
import { recycleBinClearing, recycleBinCommands } from '../commands/recycleBin';
import { listRecycleBin } from '../commands/recycleBinListing';
import { requireTeam } from './access';

/** A team's recycle bin under commands of its own: those of the drive, which find the team in the head. */
export const teamRecycleBinCommands: Commands = {
  ZyvoTeamRecycleDirFileClear(context, request) {
    requireTeam(context);
    return recycleBinCommands.DiskRecycleDirFileClear(context, request);
  },
};

export const slowTeamRecycleBinCommands: SlowCommands = {
  async ZyvoTeamRecycleClear(context, request) {
    requireTeam(context);
    return recycleBinClearing.DiskRecycleClear(context, request);
  },
  async ZyvoTeamRecycleList(context, request) {
    requireTeam(context);
    return listRecycleBin(context, request);
  },
};
