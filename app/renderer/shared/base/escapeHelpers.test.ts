/*
 * Holds the escape functions to one tricky text each, and has VaildURL sort accepted addresses
 * from refused ones.
 */
import { expect, it } from 'vitest';
import {
  escHrefScript,
  escHtml,
  escRegexp,
  escUrl,
  UriComponentEncode,
  VaildURL,
} from './escapeHelpers';

it.each([
  [UriComponentEncode, 'a !~', 'a%20%21%7E'],
  [escHtml, '<é\t\r\n 中', '&#60;&#233;&#9;<BR>&nbsp;中'],
  [escUrl, 'a+é中/', 'a%2B%E9%u4E2D/'],
  [escRegexp, 'a.|-[', 'a\\.|-\\['],
  [escHrefScript, "'-", '%5C%27&#45;'],
])('escapes by %o', (escape, text, escaped) => expect(escape(text)).toBe(escaped));

it('knows paths and own hosts from other addresses', () => {
  const own = ['/a', 'a/b', 'https://www.own.test/a?b'];
  const others = ['//a.test', 'a b', 'a', '', 'https://www.own.test.evil.test/'];
  // The filter keeps the order, so equality shows both that no own address is lost and that no
  // other passes.
  expect([...own, ...others].filter((address) => VaildURL(address, ['own.test']))).toEqual(own);
});
