import { teamOf } from '@features/team';
import type { FileNode } from '@shared/model/fileNode';
import { namespace as teamServices } from '@shared/requests/teamServices';

/** The requests of the team in which the folder lies. */
export function requestsFor(folder: FileNode) {
  return teamServices.ofTeam(teamOf(folder)!.getTeamUin());
}
