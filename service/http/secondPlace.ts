import { once } from 'node:events';
import type { Server } from 'node:http';
import { createServer, type AddressInfo, type Server as Listener } from 'node:net';
import { isOthersPlace } from '@base/socketOwner';

/**
 * Browsers look for names of this machine over IPv6 first, and would take another user who listened there
 * for the service. So that place is the service's, too; without it there is no start.
 */
export async function takeSecondPlace(server: Server): Promise<Listener> {
  const { port } = server.address() as AddressInfo;
  const second = createServer({ allowHalfOpen: true, noDelay: true }, (socket) => {
    server.emit('connection', socket);
  });
  await once(second.listen(port, '::1'), 'listening').catch((error: Error) => {
    // Systems without IPv6 have no such place.
    if (isOthersPlace({ host: '::1', port })) throw error;
  });
  return second;
}
