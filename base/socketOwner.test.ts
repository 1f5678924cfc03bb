/*
 * Checks how the holder of a connection's far end is found among the system's sockets: first with
 * invented entries handed over in place of the table, then on Linux with real connections and
 * servers, where a changed `getuid` plays the other user.
 */
import { once } from 'node:events';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import { isOfAnotherUser, isOwnPlace, ownerOfFarEnd } from './socketOwner';
import { NOBODY, type SocketEntry } from './socketTable';

const [user, stranger] = [1000, 1001];
const [here, there] = ['127.0.0.1', '192.168.1.20'];
/**
 * The server's side of a connection. The far end's own entry has the same addresses and ports the
 * other way round, so its local port is 5000.
 */
const accepted = { localAddress: here, localPort: 80, remoteAddress: here, remotePort: 5000 };

/** A socket from port 5000 of the address to port 80. */
const from = (localAddress: string, owner: number, remoteAddress = here): SocketEntry => ({
  ...{ localAddress, localPort: 5000, remoteAddress, remotePort: 80 },
  ...{ isListening: false, owner },
});

it.each<[string, number | undefined, SocketEntry[] | undefined, object?]>([
  ['its user', user, [from(here, user)]],
  [
    'its user, though another has the same ports',
    user,
    [from('127.0.0.2', stranger), from(here, user)],
  ],
  [
    'another, though the user has the same ports',
    stranger,
    [from(there, user, there), from(here, stranger)],
  ],
  ['nobody, when it was closed at once', NOBODY, [from('127.0.0.2', user)]],
  [
    'its user, over IPv6',
    user,
    [from('::1', user, '::1')],
    { localAddress: '::1', remoteAddress: '::1' },
  ],
  [
    'its user, to a server of both kinds',
    user,
    [from(here, user)],
    { localAddress: `::ffff:${here}`, remoteAddress: `::ffff:${here}` },
  ],
  [
    'its user, by the address in the network',
    user,
    [from(there, user, there)],
    { localAddress: there, remoteAddress: there },
  ],
  [
    'whoever borrows an address of the machine',
    stranger,
    [from(there, stranger)],
    { remoteAddress: there },
  ],
  [
    'nobody of this machine',
    undefined,
    [from(here, user)],
    { localAddress: there, remoteAddress: '192.168.1.21' },
  ],
  ['nobody knows whom, where the system does not tell', undefined, undefined],
])('the far end is held by %s', (_holder, owner, sockets, ends) => {
  // The spread makes a new object for each case, so an owner remembered for an earlier one can't
  // answer here.
  expect(ownerOfFarEnd({ ...accepted, ...ends }, () => sockets)).toBe(owner);
});

it('finds a line again that has slipped by', () => {
  const readings = [[from(there, stranger)], [from(here, user)]];
  expect(ownerOfFarEnd(accepted, () => readings.shift()!)).toBe(user);
});

it.runIf(process.platform === 'linux').for([here, '::1'])(
  'knows who holds the far end of a connection to %s',
  async (address, { skip }) => {
    const server = createServer().listen(0, address);
    onTestFinished(() => void server.close());
    // A failed listen emits an error, which rejects `once`; the test is then skipped, not failed.
    await once(server, 'listening').catch(() => skip(`This system has no ${address}`));
    const socket = connect((server.address() as AddressInfo).port, address);
    onTestFinished(() => void socket.destroy());
    const [far] = (await once(server, 'connection')) as [Socket];
    expect(ownerOfFarEnd(far)).toBe(process.getuid!());
    expect(isOfAnotherUser(far)).toBe(false);
  },
);

it.runIf(process.platform === 'linux')(
  'knows its own place from that of others, or nobody',
  async () => {
    const server = createServer().listen(0, '127.0.0.1');
    await once(server, 'listening');
    const { port } = server.address() as AddressInfo;
    const place = { host: 'zyvo.localhost', port };
    expect(isOwnPlace(place)).toBe(true);
    const user = process.getuid!();
    vi.spyOn(process, 'getuid').mockReturnValue(user + 1);
    expect(isOwnPlace(place)).toBe(false);
    // Restored before the server closes, so that the last answer is false because nobody listens,
    // not because the user differs.
    vi.restoreAllMocks();
    await once(server.close(), 'close');
    expect(isOwnPlace(place)).toBe(false);
  },
);
