import type { IncomingMessage } from 'node:http';
import { expect, it } from 'vitest';
import type { ServiceCore } from '../part';
import { admit } from './admission';

const core = {
  address: () => 'http://drive.test:21080',
  partnerSites: ['docs.example'],
} as ServiceCore;

it.each([
  ['http://drive.test:21080', true],
  ['http://web.drive.test:21080', true],
  // The client's pages.
  ['http://app.drive.test', true],
  ['https://docs.example', true],
  ['http://drive.test:8080', false],
  ['http://web.drive.test:8080', false],
  ['http://web.drive.test', false],
])('whether a page of %s can send something: %s', (origin, isAdmitted) => {
  const headers = { host: 'drive.test:21080', origin };
  const send = () => admit({ method: 'POST', url: '/disk', headers } as IncomingMessage, core);
  if (isAdmitted) expect(send().pathname).toBe('/disk');
  else expect(send).toThrow('Pages of other sites');
});
