// @vitest-environment happy-dom
import { beforeEach, expect, it } from 'vitest';
import { fakeBridge } from '@bridge/fake';
import { translateCgi, translateNotepicUrl } from './urlTranslator';

/**
 * The pattern for the service's own pictures asks for exactly 32 hex digits at the end of the
 * address.
 */
const KEY = '0123456789abcdef'.repeat(2);

beforeEach(() => {
  window.location.href = 'http://app.zyvo.test/app/index.html';
  Object.assign(
    window,
    fakeBridge({
      'env.settings': { imageGateway: 'gate.test' },
      'env.serviceAddress': 'http://zyvo.test:81',
    }).globals,
  );
});

// An own picture is known by its path and gets the present service address, whatever host it
// names. For the rest the host decides: in the last row the domain stands only in the query, so
// the address still goes through the gateway.
it.each([
  [undefined, ''],
  ['https://elsewhere.test/p.png', 'https://gate.test/mv_tls_gate=elsewhere.test/p.png'],
  ['https://gate.test/mv_tls_gate=x/p.png', 'https://gate.test/mv_tls_gate=x/p.png'],
  ['https://gate.test/mv_tls_gate=pic.zyvo.test/p.png', 'https://pic.zyvo.test/p.png'],
  ['http://data:image/png;base64,AA', 'data:image/png;base64,AA'],
  ['http://pic.zyvo.test/p.png', 'http://pic.zyvo.test/p.png'],
  [`http://10.0.0.9:80/notepic/${KEY}`, `http://zyvo.test:81/notepic/${KEY}`],
  [`https://gate.test/mv_tls_gate=old.test/notepic/${KEY}`, `http://zyvo.test:81/notepic/${KEY}`],
  ['http://evil.test/?x=.zyvo.test/', 'https://gate.test/mv_tls_gate=evil.test/?x=.zyvo.test/'],
])('loads the note picture %s from %s', (address, translated) => {
  expect(translateNotepicUrl(address)).toBe(translated);
});

// `disk` names no host in the table, so it becomes `user` with the path `disk/` before the rest
// `a?b=1`. `share` keeps its label, `other` is not listed, and the last host does not end with the
// domain, so both of these stay as they are.
it.each([
  ['http://disk.zyvo.test/a?b=1', 'https://user.zyvo.test/disk/a?b=1'],
  ['http://share.zyvo.test/s', 'https://share.zyvo.test/s'],
  ['http://other.zyvo.test/s', 'http://other.zyvo.test/s'],
  ['http://disk.zyvo.test.evil/s', 'http://disk.zyvo.test.evil/s'],
])('sends a request for %s to %s', (address, translated) => {
  expect(translateCgi(address)).toBe(translated);
});
