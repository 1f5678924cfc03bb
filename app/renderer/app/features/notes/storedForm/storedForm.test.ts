import { expect, it } from 'vitest';
import {
  escHrefScript,
  escHtml,
  escRegexp,
  escUrl,
  UriComponentEncode,
  VaildURL,
} from './escapeHelpers';
import { storedMarkdown, typedMarkdown } from './markdownEntities';
import { findTitle, titleAndSummary } from './noteHead';

it('stores Markdown with its entities and gives back what was typed', () => {
  const typed = `> "a" <b> it's $1? & &amp;`;
  const stored = '&gt; &quot;a&quot; &lt;b&gt; it&#39;s &#36;1&#63; & &amp;';
  expect(storedMarkdown(typed)).toBe(stored);
  expect(typedMarkdown(stored)).toBe(typed);
  expect(typedMarkdown('it&apos;s')).toBe("it's");
});

it.each([
  ['plain\n# heading', 'heading'],
  ['```\n# comment\n```', '```'],
  ['#word', ''],
  ['\n##  two ##', ' two ##'],
])('names the Markdown note %j', (text, title) => expect(findTitle(text)).toBe(title));

it.each([
  [[' ', `${'a'.repeat(20)}bcd`, ' e ', 'f'], 'a'.repeat(20), 'bcdef'],
  [['a', 'b'.repeat(99), 'cd'], 'a', `${'b'.repeat(99)}c`],
  [[`${'a'.repeat(19)}😀`], 'a'.repeat(19), '😀'],
  [[''], '', ''],
])('takes title and summary from the lines %j', (lines, title, summary) => {
  expect(titleAndSummary(lines)).toEqual({ title, summary });
});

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
  expect([...own, ...others].filter((address) => VaildURL(address, ['own.test']))).toEqual(own);
});
