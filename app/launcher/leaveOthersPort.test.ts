/*
 * Feeds `leaveOthersPort` invented socket tables and looks at the port file that it leaves behind.
 * The last test compares the real table of the system with the same entry shape, so that the
 * invented ones stay true to it.
 */
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { socketTable } from '@base/socketTable';
import { leaveOthersPort } from './leaveOthersPort';

/**
 * The remote side is all zeros, as a listening socket has no peer.
 */
const listener = (localPort: number, owner: number, localAddress = '127.0.0.1') => ({
  ...{ localAddress, localPort, remoteAddress: '0.0.0.0', remotePort: 0 },
  ...{ isListening: true, owner },
});

// User 7 asks for port 80 throughout. In the last row 80 belongs to user 8 and 81 to user 9, so
// the search goes on to 82. User 0 counts as a stranger like others do.
it.each([
  { holder: 'nobody', sockets: [], own: undefined },
  { holder: 'the user', sockets: [listener(80, 7)], own: undefined },
  {
    holder: 'the user, and another one in the network',
    sockets: [listener(80, 8, '192.168.1.20'), listener(80, 7)],
    own: undefined,
  },
  {
    holder: 'somebody else in the network, to which the own service is open',
    host: '192.168.1.20',
    sockets: [listener(80, 8, '192.168.1.20')],
    own: '81',
  },
  {
    holder: 'the user, but another one where browsers look first',
    sockets: [listener(80, 7), listener(80, 8, '::1')],
    own: '81',
  },
  { holder: 'the administrator', sockets: [listener(80, 0)], own: '81' },
  { holder: 'somebody else', sockets: [listener(80, 8), listener(81, 9)], own: '82' },
])(
  'where $holder has the port, the own one is $own',
  ({ host = 'zyvo.localhost', sockets, own }) => {
    const folder = mkdtempSync(join(tmpdir(), 'port-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    // The `service` folder doesn't exist yet: it has to be created along with the file.
    const file = join(folder, 'service', 'port');
    leaveOthersPort({ host, port: 80 }, file, sockets, 7);
    // A missing file is the expected result where the port can stay: nothing is written then, and
    // the usual port remains in force.
    expect(existsSync(file) ? readFileSync(file, 'utf8') : undefined).toBe(own);
  },
);

// `process.getuid` doesn't exist on Windows, and the owner in the table is compared with it here.
it.runIf(process.platform === 'linux')('knows who listens on this machine', async () => {
  const server = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  expect(socketTable()).toContainEqual(listener(port, process.getuid!()));
});
