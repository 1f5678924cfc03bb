/*
 * Checks that the origin derived for pages differs from the service's own: by a further label
 * before a name, by the port for an IP address.
 */
import { expect, it } from 'vitest';
import { readSettings } from './index';

it.each([
  ['http://zyvo.localhost:21080', 'http://app.zyvo.localhost'],
  ['https://drive.test', 'https://app.drive.test'],
  ['http://192.168.1.20:21080', 'http://192.168.1.20'],
  ['http://192.168.1.20', 'http://192.168.1.20:8080'],
])('puts the pages for %s on its site, and never on its own origin', (service, pages) => {
  expect(readSettings({ ZYVO_SERVICE: service }).pagesOrigin).toBe(pages);
});
