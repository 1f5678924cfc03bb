import { bussType } from '../base/businessTypes';
import { TeamService } from './teamService';
import { serviceNamespace } from './serviceNamespace';

export const namespace = serviceNamespace(TeamService, bussType.PERSON);
