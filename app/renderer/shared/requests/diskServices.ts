import { createDiskService, type DiskService } from './diskService';
import { serviceNamespace } from './serviceNamespace';

export const namespace = serviceNamespace(createDiskService);

/** The requests of that team's drive, whichever team is current; without one, of the user's own. */
export function driveOf(teamUin: number | undefined): DiskService {
  return teamUin ? namespace.ofTeam(teamUin) : namespace('PERSON');
}
