/*
 * Runs the note page in a real browser and drives it from both sides: as the host, through the
 * `CallJS_` functions, and as the user, with mouse, keys and clipboard. The page's
 * `window.external` is replaced by functions that put every call into `told`, and the tests
 * compare that record with what the editor's frame shows. The record is emptied before each test,
 * so a test sees only its own calls.
 */
import { join } from 'node:path';
import { moduleInBrowser } from '@tests/moduleInBrowser';
import { beforeEach, expect, it } from 'vitest';

/** A native client that shows the page keeps what it is told. */
const page = moduleInBrowser('noteview', join(import.meta.dirname, 'index.ts'), {
  body: `<div id="note_viewer" hidden><div id="note_editor" style="height: 400px"></div></div>
    <script>
      const told = [];
      const offered = ['UpdateContent_Begin', 'UpdateContent_Step', 'UpdateContent_End', 'SaveNote',
        'OnDocumentChange', 'SaveCacheFail'];
      const external = Object.fromEntries(offered.map((name) =>
        ['CallZyvoClient_' + name, (...args) => void told.push([name, ...args])]));
      Object.defineProperty(window, 'external', { value: external });
    </script>`,
});
const text = () => page().frameLocator('.editor-area').locator('body');
/**
 * `splice(0)` hands over the record and empties it in one step, so two readings never share a
 * call.
 */
const told = () => page().evaluate<[string, ...string[]][]>('told.splice(0)');
const show = (id: string, html: string, type = 2) =>
  page().evaluate(`CallJS_ShowNote(${JSON.stringify(id)}, ${type}, ${JSON.stringify(html)})`);
/**
 * A dispatched paste event makes the browser insert nothing by itself, so whatever appears in the
 * note was put there by the page's own handler.
 */
const paste = (html: string) =>
  text().evaluate((body, pasted) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/html', pasted);
    const init = { clipboardData, bubbles: true, cancelable: true };
    body.dispatchEvent(new ClipboardEvent('paste', init));
  }, html);

beforeEach(() => told());

it('hands a native client the whole note in pieces', async () => {
  await show('a', `<p>标题</p><p>${'字'.repeat(11_000)}</p><p>one</p>`);
  await text().getByText('one').click();
  await page().keyboard.press('End');
  await page().keyboard.type('!');
  await page().keyboard.press('Control+s');
  const calls = (await told()).filter(([name]) => name !== 'OnDocumentChange');
  expect(calls.map(([name, id]) => `${name} ${id}`)).toEqual([
    'UpdateContent_Begin a',
    ...Array<string>(3).fill('UpdateContent_Step a'),
    'UpdateContent_End a',
    'SaveNote a',
  ]);
  // The six calls are Begin, three Steps, End and SaveNote, so indexes 1 to 3 hold the pieces.
  // They are one JSON text cut up, and parse only when joined in order.
  const pieces = calls.slice(1, 4).map(([, , piece]) => piece);
  expect(JSON.parse(pieces.join(''))).toMatchObject({
    session_id: 'a',
    title: '标题',
    summary: '字'.repeat(50),
    text: expect.stringMatching(/<p>one!<\/p>$/) as string,
  });
  // Note `b` isn't the shown one, so the host gets its key back as a failure and no content of
  // `a`.
  await page().evaluate("CallJS_SaveCacheFromZyvo('b', 'key')");
  expect(await told()).toEqual([['SaveCacheFail', 'key']]);
});

it('refuses a paste that is too long, and keeps what stands around it', async () => {
  await show('a', '<p>before after</p>');
  await text().getByText('before').click();
  await page().keyboard.press('Home');
  // The pasted text alone is as long as the limit of 204,800, and the 12 characters already there
  // take it over.
  await paste(`<b onclick="x()" class="x">${'x'.repeat(204_800)}</b>`);
  expect(await text().innerText()).toBe('before after');
  // It lands in front of `before`, which shows that the refusal left the caret where it was. The
  // attributes are gone, the bold stays.
  await paste('<b onclick="x()" class="x">short,</b>');
  expect(await text().innerHTML()).toBe('<p><b>short,</b>before after</p>');
});

it('refuses plain text that is too long, too', async () => {
  await show('a', '<p>before</p>');
  // The copy fills the real clipboard, so that Control+V takes the browser's own way of pasting
  // instead of the dispatched event.
  await page().evaluate(`{
    const field = document.body.appendChild(document.createElement('textarea'));
    field.value = 'x'.repeat(204_800);
    field.select();
    document.execCommand('copy');
    field.remove();
  }`);
  await text().getByText('before').click();
  await page().keyboard.press('Control+v');
  // It is refused a moment later, and a full note takes no keys.
  await expect.poll(() => text().innerText()).toBe('before');
  await page().keyboard.press('End');
  await page().keyboard.type('!');
  expect(await text().innerText()).toBe('before!');
});

it.each([
  ['article', 1, ''],
  ['Markdown', 6, '# one'],
])('saves no rich text over a note of another kind: %s', async (_, type, shown) => {
  await show('a', '<p>other</p>');
  await text().getByText('other').click();
  await show('b', '# one', type);
  await page().keyboard.type('x');
  await page().keyboard.press('Control+s');
  // The id matches, so this request gets as far as `save` and is stopped there because the body
  // can't be edited.
  await page().evaluate("CallJS_SaveFromZyvo('b', true)");
  expect((await told()).map(([name]) => name)).not.toContain('SaveNote');
  expect(await text().textContent()).toBe(shown);
});

// Both notes use the same editor, so the undo history has to end where the next note is put in.
it('undoes nothing of another note', async () => {
  await show('a', '<p>first</p>');
  await text().getByText('first').click();
  await page().keyboard.type('secret');
  await show('b', '<p>second</p>');
  await text().getByText('second').click();
  await page().keyboard.press('Control+z');
  expect(await text().innerText()).toBe('second');
});
