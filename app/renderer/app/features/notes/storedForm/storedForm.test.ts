// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { NoteType } from '@shared/model/noteNode';
import { storedMarkdown, typedMarkdown } from './markdownEntities';
import { findTitle, markedAsCopy, nameAfter, plainText, titleAndSummary } from './noteHead';

it('stores Markdown with its entities and gives back what was typed', () => {
  const typed = `> "a" <b> it's $1? & &amp; &lt; &amp;lt;`;
  // An ampersand is coded only before a known entity name: `& ` and `&amp; ` stay, while `&lt;`
  // gets one more `amp;`.
  const stored = '&gt; &quot;a&quot; &lt;b&gt; it&#39;s &#36;1&#63; & &amp; &amp;lt; &amp;amp;lt;';
  expect(storedMarkdown(typed)).toBe(stored);
  expect(typedMarkdown(stored)).toBe(typed);
  // Storing writes `&#39;` for the apostrophe, but `&apos;` has to be readable as well.
  expect(typedMarkdown('it&apos;s')).toBe("it's");
});

// Inside a fence `# comment` is no heading, so the first line is taken; `#word` lacks the blank,
// and a first line with `#` gives no title.
it.each([
  ['plain\n# heading', 'heading'],
  ['```\n# comment\n```', '```'],
  ['#word', ''],
  ['\n##  two ##', ' two ##'],
])('names the Markdown note %j', (text, title) => expect(findTitle(text)).toBe(title));

it('marks the title of a copy until its first line is another one', () => {
  const copy = markedAsCopy(markedAsCopy('周会'));
  expect(copy).toBe('（副本）周会');
  // The mark stays while either title begins with the other, whether the line grows or shrinks.
  expect(['周会记录', '周', '计划'].map((title) => nameAfter(copy, title))).toEqual([
    '（副本）周会记录',
    '（副本）周',
    '计划',
  ]);
  expect(nameAfter('周会', '计划')).toBe('计划');
});

// Lengths count UTF-16 units: 19 letters and an emoji make 21, so the whole emoji moves to the
// summary.
it.each([
  [[' ', `${'a'.repeat(20)}bcd`, ' e ', 'f'], 'a'.repeat(20), 'bcdef'],
  [['a', 'b'.repeat(99), 'cd'], 'a', `${'b'.repeat(99)}c`],
  [[`${'a'.repeat(19)}😀`], 'a'.repeat(19), '😀'],
  [[''], '', ''],
])('takes title and summary from the lines %j', (lines, title, summary) => {
  expect(titleAndSummary(lines)).toEqual({ title, summary });
});

it('gives the words of a note that no editor can hold, line by line', () => {
  // The bare `<` at the end must not be taken for a tag.
  const stored = '<p>a&nbsp;<b>b</b> &lt;i&gt;</p><ul><li>c<br>d</li></ul>1 < 2';
  expect(plainText(NoteType.richText, stored)).toBe('a b <i>\nc\nd\n1 < 2');
});
