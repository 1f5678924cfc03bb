/*
 * Checks the markup that noteMarkup writes for rich text, type 2, and Markdown, type 6. The table
 * compares short notes with their exact output, one test draws formulas and diagrams with
 * unlimited time, and the last gives them too little.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { noteMarkup } from './noteMarkup';

// Each row holds a title, the note's type, its content and the whole expected markup. The
// comparison is exact, so a changed space or attribute order fails too.
it.each([
  [
    'inner items in lists of their own',
    2,
    '<ol><li>1</li><li class="ql-indent-2">i</li><li class="ql-indent-1">a</li><li>2</li></ol>',
    '<ol><li>1</li><ol><ol><li>i</li></ol><li>a</li></ol><li>2</li></ol>',
  ],
  [
    'a table with its links',
    2,
    '<table><tbody><tr><td><a rel="x" href="http://a.test/?b&amp;c=%22">go</a></td></tr></tbody></table>',
    '<table><tbody><tr><td><a href="http://a.test/?b&#38;c=%22">go</a></td></tr></tbody></table>',
  ],
  [
    'a picture of another site by way of the service',
    2,
    '<p><img src="https://a.test/b.png"><img src="http://a.test/notepic/c.png"></p>',
    '<p><img src="/mv_tls_gate=a.test/b.png" alt="图片" loading="lazy" /><img src="/notepic/c.png" alt="" /></p>',
  ],
  [
    'the end of all that a note leaves open, and no other',
    2,
    '</table></div><p><a href="http://a.test/">go<b>x</p><table><tr><td>1</a></table><h1>y',
    '<p><a href="http://a.test/">go<b>x</b></a></p><table><tr><td>1</td></tr></table><h1>y</h1>',
  ],
  [
    'the same in Markdown',
    6,
    '![<i>cat](https://a.test/b.png)',
    '<p><img src="/mv_tls_gate=a.test/b.png" alt="&#60;i&#62;cat" loading="lazy" /></p>\n',
  ],
  [
    'links without a scheme as they are meant',
    6,
    '[a](www.a.test/b?c) [b](README.md) ![c](a.test/d.png) [d](example.com)',
    '<p><a href="http://www.a.test/b?c">a</a> <a href="README.md">b</a> ' +
      '<img src="/mv_tls_gate=a.test/d.png" alt="c" loading="lazy" /> <a href="http://example.com">d</a></p>\n',
  ],
  [
    'web addresses in the text as links, but no names of files',
    6,
    'See www.a.test/b, https://a.test and README.md.',
    '<p>See <a href="http://www.a.test/b">www.a.test/b</a>, ' +
      '<a href="https://a.test">https://a.test</a> and README.md.</p>\n',
  ],
])('shows %s', async (_what, type, content, shown) => {
  expect(await noteMarkup(type, content)).toBe(shown);
});

it('shows a Markdown note as the client does', async () => {
  // However slow the machine, there is time for every diagram.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Registered before anything can fail, so that the real clock comes back in any case.
  onTestFinished(() => void vi.useRealTimers());
  const shown = await noteMarkup(
    6,
    [
      '# 标题\n[回到](#标题) $a^2$ 见[^1]',
      '$$\n\\frac{1}{2}\n$$',
      '- [x] 完成\n- [ ] 未完成',
      '[^1]: 脚注',
      '@startuml 图\nA -> B: <b>x\n@enduml',
      '```flow\nst=>start: 开始:>javascript:a()\ne=>end: 完\nst->e\n```',
      '```flow\nnothing\n```',
      '|a|b|\n|-|-|\n|c||',
    ].join('\n\n'),
    Infinity,
  );
  // The matches come in the order of the note. There are two pictures for three diagrams, since
  // the last one can't be drawn and stays as text.
  const [uml, flowchart] = [
    ...shown.matchAll(/<img src="data:image\/svg\+xml,([^"]*)" alt="(.*?)"/g),
  ];
  expect(decodeURIComponent(uml![1]!)).toMatch(/^<svg.*>A<\/text>.*<\/svg>$/s);
  expect(uml![2]).toBe('图');
  // The lookahead spans the whole picture, so the javascript address of the start symbol may not
  // turn up anywhere in it.
  expect(decodeURIComponent(flowchart![1]!)).toMatch(/^<svg(?!.*javascript).*>开始<.*<\/svg>$/s);
  expect(shown).toContain('<pre class="flowchart">nothing');
  // The \1 demands that the link leads to the very id of the heading, with the prefix of the note
  // in both.
  expect(shown).toMatch(/<h1 id="(note-\w+-%[^"]+)".*<a href="#\1">回到</s);
  expect(shown).toMatch(/<math[^>]*>.*<msup><mi>a<\/mi><mn>2<.*<mfrac>/s);
  expect(shown).toMatch(/<input disabled type="checkbox" checked \/> 完成/);
  expect(shown).toMatch(/<section class="footnotes">.*脚注/s);
  // The empty cell after c is merged into it.
  expect(shown).toContain('<td colspan="2">c</td>');
  // Drawing may not leave a window behind in the global scope.
  expect('window' in globalThis).toBe(false);
});

it('shows the rest of a note whose formula or diagram takes too long', async () => {
  // A macro of 20,000 letters used 900 times: fewer than 22,000 characters of source grow to 18
  // million.
  const endless = `\\def\\a{${'x'.repeat(20_000)}}${'\\a'.repeat(900)}`;
  const steps = Array.from({ length: 5000 }, (_, step) => `s${step}=>operation: s`).join('\n');
  // Turns each definition, such as s0=>operation: s, into a connection s0->s1, which links the
  // steps into one long chain.
  const flow = steps + steps.replace(/s(\d+)=.*/g, (_, step) => `\ns${step}->s${Number(step) + 1}`);
  const shown = await noteMarkup(6, `$${endless}$ one\n\n\`\`\`flow\n${flow}\n\`\`\`\n\ntwo`, 300);
  // Formula and diagram both appear as they were written, and the text between and after them is
  // still there.
  expect(shown).toMatch(/^<p>\\def.* one<\/p>\n<pre class="flowchart">s0.*<p>two<\/p>\n$/s);
});
