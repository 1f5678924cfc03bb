import type { DiskBridge } from '@bridge';
import { bussType } from '../base/businessTypes';
import { BaseService } from './baseService';

/** The typed calls of that team's drive, whichever team is current; without one, of the user's own. */
export function diskOf(teamUin: number | undefined): DiskBridge {
  return new BaseService(teamUin ? { bussType: bussType.ZYVO_TEAM, teamUin } : {}).disk();
}
