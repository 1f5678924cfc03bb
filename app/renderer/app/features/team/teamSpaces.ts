import { store } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import { throttle } from '@shared/base/throttle';
import { account } from '@shared/requests/account';
import { whenTeamRefuses } from '@shared/requests/teamRefusals';
import { driveSpace, registerSpace, teamSpace, type Space } from '@shared/spaces';
import { teamOf } from './teamNode';

const TIME_BETWEEN_CHECKS = 3000;

/** The items of these views lie in a team. */
export function registerTeamSpaces(): void {
  whenTeamRefuses(throttle(() => void store.dispatch('team/catchUp'), TIME_BETWEEN_CHECKS));
  for (const alias of ['teamFile', 'teamRecycle', 'teamRecord', 'teamShare']) {
    registerSpace(alias, spaceInTeam);
  }
  registerSpace('search', (node, teamUin) =>
    teamUin || teamOf(node) ? spaceInTeam(node, teamUin) : driveSpace,
  );
}

export function isCurrentTeam(teamUin: number): boolean {
  return store.state.team.curTeamNode?.getTeamUin() === teamUin;
}

/** The user's name in that team, where it wants it over what members look at. */
export function teamWatermark(teamUin?: number): string | undefined {
  if (!teamUin) return undefined;
  const team = store.state.team.teamList.find((each) => each.getTeamUin() === teamUin);
  return team?.getWatermark(account.getUin());
}

/** That of the item's tree, else the one whose pages it was chosen on. */
export function spaceInTeam(node?: FileNode, teamUin?: number): Space {
  const team =
    teamOf(node) ?? store.state.team.teamList.find((each) => each.getTeamUin() === teamUin);
  if (!team) throw new Error('the item lies in no team');
  return teamSpace(team.getTeamUin(), team.getManagerName());
}
