/*
 * Builds a `TeamVerifyService` for the space that `serviceNamespace` hands in.
 */
import { TeamVerifyService } from './teamVerifyService';
import { serviceNamespace } from './serviceNamespace';

export const namespace = serviceNamespace((space) => new TeamVerifyService(space));
