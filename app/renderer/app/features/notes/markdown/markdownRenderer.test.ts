/*
 * Checks what `renderBlocks` and `firstPicture` give for whole notes, called directly and without
 * a worker. The table of short notes looks for a fragment of the joined HTML. The longer texts
 * test that cutting changes nothing, that too much output is left out, and that tables and
 * pictures are still found.
 */
import { expect, it } from 'vitest';
import { createMarkdown, diagramRule, sourceLines } from '@markdown';
import { firstPicture } from './firstPicture';
import { renderBlocks } from './markdownRenderer';

const DIAGRAMS = 'https://diagrams.test';
const rendered = (text: string) => renderBlocks(text, DIAGRAMS).join('');

it.each([
  ['<b>a</b>\n:)', '&lt;b&gt;a&lt;/b&gt;<br />\n:)'],
  ['\n> `a<b`', '<blockquote data-line="1">\n<p data-line="1"><code>a&lt;b</code>'],
  ['## Déjà  vu_? `x` -', 'id="D%C3%A9j%C3%A0-vu-%60x%60"'],
  ['[[<Ctrl>]]', '<kbd>&lt;Ctrl&gt;</kbd>'],
  ['$a<b$ for $ 5 and 6 $', '<span class="math">a&lt;b</span> for $ 5 and 6 $'],
  ['a\n$$\nx\ny $$\nb', '<div class="math">x\ny</div>\n<p data-line="4">b'],
  ['```html5 x\n<i>\n```', 'data-language="html5"><code class="">&lt;i&gt;\n'],
  ['```"onx="\n```', 'data-language="&quot;onx=&quot;"'],
  ['```seq\na\n```', '<pre class="sequence">a'],
  [
    'a\n\n[X]*<i>*',
    'checked" for="checkbox-3"><input type="checkbox" id="checkbox-3" checked /> <em>&lt;i&gt;</em></label>',
  ],
  ['[y] a', '>[y] a</p>'],
  ['|a|b|\n|-|-|\n|c||\n[title]', 'colspan="2"'],
  ['|a|\n|-|\n|b|\n\n$|x|$', '</table>\n<p data-line="4"><span class="math">|x|'],
  ['@startuml\nA -> B', '<img src="https://diagrams.test/svg/'],
])('renders %j', (text, html) => expect(rendered(text)).toContain(html));

it('cuts a text into the blocks that it has as a whole', () => {
  const part = (_: unknown, index: number) =>
    `# ${index}\n[a][far] b[^n]\n- c\n\n  d\n- e\n\n> f\n>\n> g\n\n~~~\nh\n\ni\n~~~\n|j|\n|-|\n|k|\n\n`;
  // The definitions stand last, so even the first blocks need what the parse of the whole text has
  // gathered.
  const text = `${Array.from({ length: 60 }, part).join('')}[far]: http://a.test/\n\n[^n]: l`;
  const whole = createMarkdown().use(diagramRule, DIAGRAMS).use(sourceLines);
  expect(rendered(text)).toBe(whole.render(text));
  // Heading, paragraph, list, quote, fence and table make 6 blocks in each of 60 parts; the
  // footnotes at the end add one, which gives 361.
  expect(renderBlocks(text).length).toBe(361);
});

it('ends where a few words stand for more than a window can show', () => {
  // 1000 links with addresses of over 10,000 characters make more than 10 million, past the limit
  // of 2 million, so only the first block is left.
  const text = `first\n\n${'[a]'.repeat(1000)}\n\n[a]: http://${'a'.repeat(10_000)}`;
  expect(renderBlocks(text)).toEqual(['<p data-line="0">first</p>\n', '<p>…</p>']);
});

it('tells a table from thousands of lines with a "|" above it', () => {
  const html = rendered(`${'time | event\n'.repeat(20_000)}\n|a|b|\n|c|d|\n|:-|=:|\n|e|f|`);
  expect(html.match(/event/g)).toHaveLength(20_000);
  // Two heading rows and one body row with two cells each make 6; the word boundary keeps `thead`
  // from being counted.
  expect(html.match(/<t[hd]\b/g)).toHaveLength(6);
});

it('finds the first picture of the web, outside code and by reference too', () => {
  const text = '```\n![](http://code.test/)\n```\n![](local.png) ![][a]\n\n[a]: ';
  expect(firstPicture(`${text}http://a.test/`)).toBe('http://a.test/');
  // Only the definition differs: one that was remembered from the call before would give the old
  // address.
  expect(firstPicture(`${text}http://b.test/`)).toBe('http://b.test/');
});
