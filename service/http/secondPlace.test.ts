/*
 * Tries the listener at `::1`: that the service answers there, and what happens when the port is
 * taken already.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import { networkInterfaces } from 'node:os';
import type { AddressInfo } from 'node:net';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { isOthersPlace } from '@base/socketOwner';
import { startTestService } from '../testing';
import { takeSecondPlace } from './secondPlace';

// The rest of the module stays real. Whose place it is gets decided by the test, as one user can't
// play two.
vi.mock(import('@base/socketOwner'), async (original) => ({
  ...(await original()),
  isOthersPlace: vi.fn(() => false),
}));

beforeEach(({ skip }) => {
  const addresses = Object.values(networkInterfaces()).flatMap((each) => each!);
  skip(!addresses.some(({ address }) => address === '::1'), 'This system has no IPv6');
});

it('answers where browsers look first for a name of this machine', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const page = await fetch(`http://[::1]:${service.port}/support`);
  expect(page.status).toBe(200);
});

it.each([true, false])('gives up when another user has that place: %s', async (isOthers) => {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  // The same port at `::1` is held in both runs, so listening fails in both, and the mocked answer
  // alone decides whether that error is passed on.
  const holder = createServer().listen((server.address() as AddressInfo).port, '::1');
  await once(holder, 'listening');
  onTestFinished(() => void [server, holder].forEach((each) => each.close()));
  vi.mocked(isOthersPlace).mockReturnValueOnce(isOthers);
  // `String` turns a rejection into its text, in which the error code can be found.
  const taken = takeSecondPlace(server).then(() => 'went on', String);
  expect(await taken).toMatch(isOthers ? 'EADDRINUSE' : 'went on');
});
