import type { FileNode } from '@shared/model/fileNode';
import { namespace as teamServices } from '@shared/requests/teamServices';
import { teamOf } from './teamNode';

/** The requests of the team that this is, or in which the folder lies. */
export function requestsFor(folder: FileNode) {
  return teamServices.ofTeam(teamOf(folder)!.getTeamUin());
}
