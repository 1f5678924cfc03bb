/*
 * Hands `serviceNamespace` a factory that builds a `TeamMailService` per space.
 */
import { serviceNamespace } from './serviceNamespace';
import { TeamMailService } from './teamMailService';

export const namespace = serviceNamespace((space) => new TeamMailService(space));
