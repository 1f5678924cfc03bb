/*
 * Checks that IPv4 addresses stand for themselves, also when mapped into IPv6, and other IPv6 ones
 * for their first three groups.
 */
import { expect, it } from 'vitest';
import { networkOf } from './networkOf';

it.each([
  ['192.0.2.7', '192.0.2.7'],
  ['::ffff:192.0.2.7', '192.0.2.7'],
  ['2001:db8:5:1:2:3:4:5', '2001:db8:5'],
  ['2001:db8:5:9::1', '2001:db8:5'],
  ['2001:db8::1', '2001:db8:0'],
  ['::1', '0:0:0'],
])('knows the network of %s', (remoteAddress, network) => {
  expect(networkOf({ socket: { remoteAddress } } as never)).toBe(network);
});
