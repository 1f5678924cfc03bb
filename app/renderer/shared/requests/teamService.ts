import { BaseService } from './baseService';

/** Requests of the team spaces. */
export class TeamService extends BaseService {}
