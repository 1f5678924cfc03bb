/*
 * Checks how long markup is divided and that hostile sizes stay bounded. The first table compares
 * exact pieces; the second only measures them, since such input may be cut short.
 */
import { expect, it } from 'vitest';
import { piecesOf } from './piecesOf';

/**
 * Steps by hand because `for...of` would discard the generator's return value, which tells whether
 * everything came.
 */
function read(html: string): { pieces: string[]; isWhole: boolean } {
  const pieces: string[] = [];
  const reading = piecesOf(html);
  for (;;) {
    const { done, value } = reading.next();
    if (done) return { pieces, isWhole: value };
    pieces.push(value);
  }
}

/**
 * With `<p>` before it this makes 3003 characters, just past the 3000 after which a piece may end
 * at the next line.
 */
const long = 'x'.repeat(3000);

it.each([
  ['lines', `<p>${long}</p><p>b</p>`, [`<p>${long}</p>`, '<p>b</p>']],
  [
    'items, in lists of their own',
    `<ol class="a"><li>${long}</li><li>b</li></ol>c`,
    [`<ol class="a"><li>${long}</li></ol>`, '<ol class="a"><li>b</li></ol>c'],
  ],
  ['no line', `<p>${long}<b>b</b>c</p>`, [`<p>${long}<b>b</b>c</p>`]],
  [
    'no line that only a break ends',
    `<div>${long}<b>b</b><br>c</div>`,
    [`<div>${long}<b>b</b><br></div>`, '<div>c</div>'],
  ],
  ['no end of an element', `<div><p>${long}</p></div>`, [`<div><p>${long}</p></div>`]],
  [
    'what is left open',
    `<p>${long}<b>a<p title="<>">b<!-- <p> -->1<2`,
    [`<p>${long}<b>a</b></p>`, '<p title="&lt;>">b1&lt;2</p>'],
  ],
])('divides a long note between its lines: %s', (_what, html, pieces) => {
  expect(read(html)).toEqual({ pieces, isWhole: true });
});

it.each([
  ['a line of many letters', 'x'.repeat(1_000_000)],
  ['a line of many formats', `<p>${'<b>x</b>y'.repeat(100_000)}`],
  ['very many lines', '<div><div></div></div>'.repeat(100_000)],
  ['elements that are never closed', '<b><p>x'.repeat(100_000)],
  ['quotes that are never closed', '<a b="'.repeat(100_001)],
  ['tags that are none', '<'.repeat(1_000_000)],
])('gives an editor no more than it can hold of %s', (_what, html) => {
  const { pieces } = read(html);
  expect(pieces.join('').length).toBeLessThan(1_500_000);
  expect(Math.max(...pieces.map((piece) => piece.length))).toBeLessThan(30_000);
  // Closing tags count here too, so the bound lies above the 1000 opening tags that `piecesOf`
  // lets one piece exceed only briefly.
  expect(Math.max(...pieces.map((piece) => piece.split('<').length))).toBeLessThan(1500);
});
