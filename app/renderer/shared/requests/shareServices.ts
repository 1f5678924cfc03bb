/*
 * Gives `serviceNamespace` the factory that builds a `ShareService` for a space.
 */
import { ShareService } from './shareService';
import { serviceNamespace } from './serviceNamespace';

export const namespace = serviceNamespace((space) => new ShareService(space));
