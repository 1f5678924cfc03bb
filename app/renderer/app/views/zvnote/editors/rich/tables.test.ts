/*
 * Drives the rich editor in a browser page and checks what becomes of tables and pictures when
 * something is pasted, typed or deleted around them. There are two ways in: `pasted` calls the
 * clipboard's handler on an editor outside the document and returns the outcome at once, while
 * `select` leaves an editor in `window.quill` for real keys and later calls of `evaluate`. What
 * runs in the page is source text, so fragments such as `held` are pasted into it or evaluated on
 * their own, and read whichever `quill` is in reach there. Expected strings are written in the
 * short notation of `held` or `lines`.
 */
import { join } from 'node:path';
import { moduleInBrowser } from '@tests/moduleInBrowser';
import { expect, it } from 'vitest';

const page = moduleInBrowser('editor', join(import.meta.dirname, 'createQuill.ts'), {
  globals: { ZyvoJSBridge: { env: { settings: {} } } },
});

/** What the editor holds: lines apart by "/", cells by "|", breaks within them by "+". */
const held = `{
  const lines = [...quill.root.querySelectorAll('p, li, tr')];
  const textOf = (line) => line.innerHTML.replace(/<br class="ql-cell-break">/g, '+');
  const cells = (line) => [...line.cells].map(textOf).join('|');
  lines.map((line) => (line.cells ? cells(line) : textOf(line))).join('/').replace(/<[^>]*>/g, '');
}`;

/**
 * The braces keep `quill` local to one call, and the value of the last expression, which is the
 * one in `held`, is what `evaluate` returns. JSON.stringify turns the arguments into literals, so
 * quotes and line ends in them can't break the source.
 */
function pasted(html: string, index: number, given: { html?: string; text?: string }, length = 0) {
  return page().evaluate<string>(`{
    const quill = editor.createQuill(document.createElement('div'), {});
    quill.setContents(quill.clipboard.convert({ html: ${JSON.stringify(html)} + '<p><br></p>' }));
    quill.clipboard.onPaste({ index: ${index}, length: ${length} }, ${JSON.stringify(given)});
    ${held}
  }`);
}

const table = '<table><tr><td>a</td><td>b</td></tr><tr><td>c</td></tr></table>';

// Positions count every character and every line end, and each cell is a line: `table` fills 0 to
// 5, so 6 is the start of the x behind it. A single break at the end of a cell is dropped, but two
// are kept, hence `b++`. With merged cells, a and the double-width b cover three columns of the
// next row, so d follows three empty cells as `|||d`; nothing is filled in behind t, as no cell
// follows it in its row.
it.each([
  ['behind a line', '<p>line</p><p>next</p>', 4, { html: table }, 'line/a|b/c//next'],
  ['behind an item of a list', '<ul><li>line</li></ul>', 4, { html: table }, 'line/a|b/c/'],
  ['into an empty line', '', 0, { html: table }, 'a|b/c/'],
  [
    'of one row behind another',
    `${table}<p>x</p>`,
    6,
    { html: '<table><tr><td>d</td></table>' },
    'a|b/c/d/x',
  ],
  [
    'with lines in its cells',
    '',
    0,
    { html: '<table><tr><td><p>a<br></p>\n<p><b>b</b></p><td>c<br><br>d</table>' },
    'a+b|c++d/',
  ],
  [
    'with empty lines at the edges of its cells',
    '',
    0,
    { html: '<table><tr><td><br>a<td>b<br><br><td><p><br></p><p>c</p><p><br></p><td><br></table>' },
    '+a|b++|+c++|/',
  ],
  [
    'with pictures and lists in its cells',
    '',
    0,
    { html: '<table><tr><td><ul><li>a</li><li>b</li></ul><img src="http://a.test/"></table>' },
    'a+b+/',
  ],
  [
    'with merged cells, each text in its own column',
    '',
    0,
    {
      html:
        '<table><tr><th colspan="3">t<tr><td rowspan="2">a<td colspan="2" rowspan="2">b<td>c' +
        '<tr><td>d<tr><td>e<td>f</table>',
    },
    't/a|b||c/|||d/e|f/',
  ],
])('takes a table %s', async (_where, html, index, given, held) => {
  expect(await pasted(html, index, given)).toBe(held);
});

// "text" and "y" have no element of their own, so only the blocks beside them can set them apart.
it('gives each part that unfolds, or stands aside, a line of its own', async () => {
  const html = '<details><summary>more</summary>text<aside>x</aside>y</details>';
  expect(await pasted('', 0, { html })).toBe('more/text/x/y');
});

// Position 1 is behind the a of the first cell. All three inputs come down to two lines joined by
// one break: heading, list and table formats are left behind, and the last line end of the plain
// text adds no break.
it.each([
  ['lines of text', { text: 'x\ny\n' }],
  ['paragraphs', { html: '<h1>x</h1><ul><li>y</li></ul>' }],
  ['another table', { html: '<table><tr><td>x</td><td>y</td></tr></table>' }],
])('keeps a cell whole into which %s are pasted', async (_what, given) => {
  expect(await pasted(table, 1, given)).toBe('ax+y|b/c');
});

// The numbers are index and length. With `<p>1</p>` in front, 0 and 5 cover "1", its end, "a", its
// end and "b", so both cells are emptied but stay. The 400 lines take 800 positions, so 1 and 802
// reach just past the b at 802. In the last case the table and 397 lines also make 800, the
// selection ends behind the second c, and one empty line remains between the two tables.
it.each([
  ['of two cells', 0, 3, 'x|/c/2'],
  ['of a cell with its end', 0, 2, 'x|b/c/2'],
  ['from a line into a table', 0, 5, 'x/|/c/2', '<p>1</p>'],
  ['from a table into the next line', 4, 3, 'a|b/x/'],
  ['of a whole table and more', 0, 7, 'x'],
  ['of many lines that ends in a table', 1, 802, 'lx/|/c/2', '<p>l</p>'.repeat(400)],
  ['from one table into another, far below', 1, 804, 'ax|///|//2', table + '<p>l</p>'.repeat(397)],
])('keeps the cells of a selection %s', async (_what, index, length, held, before = '') => {
  expect(await pasted(before + table + '<p>2</p>', index, { text: 'x' }, length)).toBe(held);
});

// The row numbers show whether the order holds, and the empty middle cells whether any gets lost.
// Position 2 is the start of the second line, so the z, which has no line end of its own, runs
// into its text as `z2`.
it('builds a long table in the order of its cells, between other lines', async () => {
  const cells = Array.from({ length: 120 }, (_, row) => [`${row}`, '', `<b>${row}</b> c`]);
  const rows = cells.map((row) => `<tr>${row.map((text) => `<td>${text}</td>`).join('')}</tr>`);
  const html = `<p>x</p><table>${rows.join('')}</table><p>y</p><table>${rows.join('')}</table>z`;
  const read = cells.map((row) => row.join('|').replace(/<\/?b>/g, '')).join('/');
  expect(await pasted('<p>1</p><p>2</p>', 2, { html })).toBe(`1/x/${read}/y/${read}/z2`);
});

/**
 * Unlike in `pasted`, the editor stands in the document, since only there can it get the keyboard.
 * The line with the 2 ends each text, so there is always something behind the table that could be
 * pulled into it.
 */
function select(html: string, index: number, length = 0): Promise<void> {
  return page().evaluate(`{
    document.body.replaceChildren(document.createElement('div'));
    window.quill = editor.createQuill(document.body.firstChild, {});
    quill.setContents(quill.clipboard.convert({ html: ${JSON.stringify(`${html}<p>2</p>`)} }));
    quill.setSelection(${index}, ${length});
  }`);
}

// Only an empty line beside the table may go; elsewhere Delete and Backspace leave the text as it
// was. Enter over "x", its end and "a" empties the line and the cell, then adds one line: `//|b`.
it.each([
  ['Delete', 'at the end of the line before it', '<p>x</p>', 1, 0, 'x/a|b/c/2'],
  ['Control+Delete', 'at the end of the line before it', '<p>x</p>', 1, 0, 'x/a|b/c/2'],
  ['Delete', 'in an empty line before it', '<p>x</p><p><br></p>', 2, 0, 'x/a|b/c/2'],
  ['Delete', 'at the end of a cell', '', 1, 0, 'a|b/c/2'],
  ['Backspace', 'at the start of a cell', '<p>x</p>', 2, 0, 'x/a|b/c/2'],
  ['Backspace', 'at the start of the line behind it', '', 6, 0, 'a|b/c/2'],
  ['Enter', 'over a line and a cell', '<p>x</p>', 0, 3, '//|b/c/2'],
])('keeps a table through %s %s', async (key, _where, before, index, length, kept) => {
  await select(before + table, index, length);
  await page().keyboard.press(key);
  expect(await page().evaluate(held)).toBe(kept);
});

// Length 6 takes in the end of the last cell as well, which makes the table wholly selected.
it.each(['Delete', 'Enter', 'x'])('leaves no cell when %s replaces a whole table', async (key) => {
  await select(table, 0, 6);
  await page().keyboard.press(key);
  expect(await page().evaluate(held)).toBe({ Delete: '2', Enter: '/2', x: 'x2' }[key]);
});

const picture = '<div class="ql-image-block"><img src="http://a.test/"></div>';
/**
 * Lists the blocks at the top level in order: `P1` is a paragraph with the text 1, a picture's DIV
 * reads as IMG, and a table is named without its text.
 */
const lines = `[...quill.root.children].map(({ tagName, textContent }) =>
  ({ DIV: 'IMG', TABLE: 'TABLE' })[tagName] ?? tagName + textContent).join(' ')`;

// The last picture is clicked, and a table follows it, so a line has to be made for what is typed.
// Enter makes just that line and not a second one, while Delete isn't writing and removes the
// picture itself.
it.each([
  ['x', 'P1 IMG IMG Px TABLE P2'],
  ['Enter', 'P1 IMG IMG P TABLE P2'],
  ['Delete', 'P1 IMG TABLE P2'],
])('selects a picture that is clicked, and takes %s behind it', async (key, kept) => {
  await select(`<p>1</p>${picture}${picture}${table}`, 0);
  await page().evaluate("[...quill.root.querySelectorAll('img')].at(-1).click()");
  await page().keyboard.press(key);
  expect(await page().evaluate(lines)).toBe(kept);
});

it('goes on behind a picture that was pasted at the end of a line', async () => {
  await select('<p>1</p>', 1);
  // The HTML goes between single quotes in the page's source, which works because `picture`
  // contains only double ones.
  await page().evaluate(`quill.clipboard.onPaste({ index: 1, length: 0 }, { html: '${picture}' })`);
  await page().keyboard.press('x');
  expect(await page().evaluate(lines)).toBe('P1 IMG Px P2');
});

const clickPicture = "quill.root.querySelector('img').click()";
const pasteTable = `quill.clipboard.onPaste({ index: 1, length: 0 }, { html: '${table}' })`;
it.each([
  ['behind a pasted table', '<p>1</p>', pasteTable, 'P1 TABLE Py P2'],
  [
    'behind a picture that was clicked',
    `<p>1</p>${picture}<p>3</p>`,
    clickPicture,
    'P1 IMG Py P3 P2',
  ],
])('goes on %s after what was typed there was undone', async (_where, html, act, kept) => {
  await select(html, 1);
  // The history merges changes that follow closely on each other. The cutoff makes Control+z take
  // back the x alone, and not the pasted table with it.
  await page().evaluate(`${act}; quill.history.cutoff()`);
  for (const key of ['x', 'Control+z', 'y']) await page().keyboard.press(key);
  expect(await page().evaluate(lines)).toBe(kept);
});

it('changes and clears formats around cells, their breaks and pictures', async () => {
  const picture = '<img src="http://a.test/">';
  const cells = `<table><tr><td>a<br>b</td><td>${picture}</td></tr></table>`;
  // Eight positions run from the bold x to the picture in the second cell: x, picture, line end,
  // a, break, b, cell end, picture.
  await select(`<p><b>x</b>${picture}</p>${cells}`, 0, 8);
  await page().evaluate("quill.format('list', 'bullet', 'user')");
  // Row marks differ from one table to the next, so they are cut out before comparing.
  const shown = `quill.root.innerHTML.replace(/ (class|data-row|contenteditable)="[^"]*"/g, '')`;
  // The X marks where the first line closes, which is `</li></ol>` as a list and `</p>` once the
  // formats are cleared.
  const kept = `${picture}X<table><tbody><tr><td>a<br>b</td><td>${picture}</td></tr></tbody></table><p>2</p>`;
  expect(await page().evaluate(shown)).toBe(
    `<ol><li data-list="bullet"><span></span><strong>x</strong>${kept.replace('X', '</li></ol>')}`,
  );
  await page().evaluate("quill.removeFormat(0, 8, 'user')");
  expect(await page().evaluate(shown)).toBe(`<p>x${kept.replace('X', '</p>')}`);
});
