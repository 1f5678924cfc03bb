/*
 * Lets a `ServiceKeeper` start small Node.js processes in the place of the service, some of which
 * exit at once, and checks what `keep` makes of them. Who owns the port is decided by a mock,
 * because a test can't listen as another user.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { expect, it, onTestFinished, vi } from 'vitest';
import { isOthersPlace } from '@base/socketOwner';
import { answers } from './answers';
import { ServiceKeeper } from './serviceKeeper';

// By default nobody is a stranger, so an answer at the port is enough.
vi.mock('@base/socketOwner', () => ({ isOthersPlace: vi.fn(() => false) }));

it.each([
  { deaths: 1, isUp: true },
  { deaths: Infinity, isUp: false },
])('waits for a service that dies $deaths times as it starts: $isUp', async ({ deaths, isUp }) => {
  // Finds a free port by opening and closing a listener, as the child and the keeper must agree on
  // the number beforehand.
  const probe = createServer().listen(0, '127.0.0.1');
  await once(probe, 'listening');
  const { port } = probe.address() as AddressInfo;
  await once(probe.close(), 'close');
  const listening = `require('node:net').createServer().listen(${port}, '127.0.0.1')`;
  let starts = 0;
  const onFailing = vi.fn();
  // With one death the first start exits and the second listens. With `Infinity` each start exits.
  const start = () =>
    spawn(process.execPath, ['-e', starts++ < deaths ? 'process.exit(1)' : listening]);
  const keeper = new ServiceKeeper({ host: '127.0.0.1', port }, start, onFailing);
  // Ends the watching that `keep` leaves running, and the child with it.
  onTestFinished(() => keeper.stop());

  await keeper.keep();
  expect(await answers({ host: '127.0.0.1', port })).toBe(isUp);
  // Three failures in turn are reported once, while a single one is forgotten when the next start
  // succeeds.
  expect(onFailing).toHaveBeenCalledTimes(isUp ? 0 : 1);
});

it('takes nobody for its service who listens there as another user', async () => {
  const stranger = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void stranger.close());
  await once(stranger, 'listening');
  const { port } = stranger.address() as AddressInfo;
  // Only this port is held by a stranger, so its answer counts as silence.
  vi.mocked(isOthersPlace).mockImplementation((held) => held.port === port);
  onTestFinished(() => void vi.mocked(isOthersPlace).mockReturnValue(false));
  const start = vi.fn(() => spawn(process.execPath, ['-e', 'process.exit(1)']));
  const keeper = new ServiceKeeper({ host: '127.0.0.1', port }, start);
  onTestFinished(() => keeper.stop());
  // The stranger goes on answering, yet the keeper starts its own service, sees it exit each time
  // and gives up after three tries.
  expect(await keeper.keep()).toBe(false);
  expect(start).toHaveBeenCalled();
});
