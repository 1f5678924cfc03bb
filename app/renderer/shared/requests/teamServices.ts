/*
 * Gives `serviceNamespace` the factory that builds a `TeamService` for a space.
 */
import { TeamService } from './teamService';
import { serviceNamespace } from './serviceNamespace';

export const namespace = serviceNamespace((space) => new TeamService(space));
