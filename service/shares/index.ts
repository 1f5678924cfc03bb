import type { ServiceCore, ServicePart } from '../part';
import { serveRoutes } from '../site/visit';
import { qrRoutes } from './qrCode';

/** Share links, and the ways by which they are passed on. */
export function startShares(core: ServiceCore): ServicePart {
  return serveRoutes(core, qrRoutes);
}
