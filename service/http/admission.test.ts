/*
 * Checks for a row of origins whether a POST that names them counts as foreign, with a service
 * whose own address and whose visitor's host differ.
 */
import type { IncomingMessage } from 'node:http';
import { expect, it } from 'vitest';
import type { ServiceCore } from '../part';
import { isSentFromElsewhere } from './admission';

const core = { address: () => 'http://drive.test:21080' } as ServiceCore;

it.each([
  ['http://drive.test:21080', true],
  ['http://192.168.1.20:21080', true],
  [undefined, true],
  ['null', false],
  ['https://drive.test:21080', false],
  // Anybody may listen at another port, and a name below may be another machine's.
  ['http://192.168.1.20', false],
  ['http://192.168.1.20:8080', false],
  ['http://app.drive.test', false],
  ['http://web.drive.test:21080', false],
])('whether %s is an origin of its own pages: %s', (origin, isOwn) => {
  // Two origins pass here: the core's own, and `http:` with this host, port included.
  const headers = { host: '192.168.1.20:21080', origin };
  const request = { method: 'POST', headers } as IncomingMessage;
  expect(isSentFromElsewhere(request, core)).toBe(!isOwn);
});
