/*
 * Checks that the hint about keeping downloads appears just where Chromium would hold a file back.
 * The rows vary the protocol, the host and the browser one at a time around a single case that
 * gets the hint.
 */
import type { IncomingMessage } from 'node:http';
import { expect, it } from 'vitest';
import { howToKeepDownloads } from './keepDownloads';

const chromium =
  'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 Chrome/156.0.0.0 Safari/537.36';
const firefox = 'Mozilla/5.0 (X11; Linux x86_64; rv:150.0) Gecko/20100101 Firefox/150.0';

it.each([
  ['http:', '192.168.1.20:21080', chromium, true],
  ['http:', '192.168.1.20:21080', firefox, false],
  ['http:', 'zyvo.localhost:21080', chromium, false],
  ['http:', '[::1]:21080', chromium, false],
  ['https:', 'drive.example', chromium, false],
])('by %s from %s, %s is told how to keep a download: %s', (protocol, host, browser, isTold) => {
  const request = { headers: { host, 'user-agent': browser } } as IncomingMessage;
  const url = new URL(`${protocol}//service.example/disk`);
  // An empty string stands for no hint. The name in `url` plays no part: the host is read from the
  // header, and the protocol from `url`.
  expect(howToKeepDownloads({ request, url }) !== '').toBe(isTold);
});
