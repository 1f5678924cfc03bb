import { store } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import { throttle } from '@shared/base/throttle';
import { account } from '@shared/requests/account';
import { whenTeamRefuses } from '@shared/requests/teamRefusals';
import { driveSpace, registerSpace, teamSpace, type Space } from '@shared/spaces';
import { teamOf } from './teamNode';

const TIME_BETWEEN_CHECKS = 3000;

/** The items of these views lie in a team: that of their tree, else the current one. */
export function registerTeamSpaces(): void {
  whenTeamRefuses(throttle(() => void store.dispatch('team/catchUp'), TIME_BETWEEN_CHECKS));
  for (const alias of ['teamFile', 'teamRecycle', 'teamRecord', 'teamShare']) {
    registerSpace(alias, spaceInTeam);
  }
  registerSpace('search', (node) =>
    store.state.control.diskMode === 'team' ? spaceInTeam(node) : driveSpace,
  );
}

/** The user's name in that team, where it wants it over what members look at. */
export function teamWatermark(teamUin?: number): string | undefined {
  if (!teamUin) return undefined;
  const team = store.state.team.teamList.find((each) => each.getTeamUin() === teamUin);
  return team?.getWatermark(account.getUin());
}

export function spaceInTeam(node?: FileNode): Space {
  const team = teamOf(node) ?? store.state.team.curTeamNode;
  if (!team) throw new Error('no team is current');
  return teamSpace(team.getTeamUin(), team.getManagerName());
}
