import { store } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import { driveSpace, registerSpace, teamSpace, type Space } from '@shared/spaces';
import { teamOf } from './teamNode';

/** The items of these views lie in a team: that of their tree, else the current one. */
export function registerTeamSpaces(): void {
  for (const alias of ['teamFile', 'teamRecycle', 'teamRecord', 'teamShare']) {
    registerSpace(alias, spaceInTeam);
  }
  registerSpace('search', (node) =>
    store.state.control.diskMode === 'team' ? spaceInTeam(node) : driveSpace,
  );
}

export function spaceInTeam(node?: FileNode): Space {
  const team = teamOf(node) ?? store.state.team.curTeamNode;
  if (!team) throw new Error('no team is current');
  return teamSpace(team.getTeamUin());
}
