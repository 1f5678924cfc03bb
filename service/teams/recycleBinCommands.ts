import type { Commands, SlowCommands } from '../commands/command';
import { recycleBinCommands } from '../commands/recycleBin';
import { listRecycleBin } from '../commands/recycleBinListing';
import { requireTeam } from './access';

/** A team's recycle bin under commands of its own: those of the drive, which find the team in the head. */
export const teamRecycleBinCommands: Commands = {
  ZyvoTeamRecycleDirFileClear(context, request) {
    requireTeam(context);
    return recycleBinCommands.DiskRecycleDirFileClear(context, request);
  },
  ZyvoTeamRecycleClear(context, request) {
    requireTeam(context);
    return recycleBinCommands.DiskRecycleClear(context, request);
  },
};

export const slowTeamRecycleBinCommands: SlowCommands = {
  async ZyvoTeamRecycleList(context, request) {
    requireTeam(context);
    return listRecycleBin(context, request);
  },
};
