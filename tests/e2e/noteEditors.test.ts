/*
 * Drives the rich text and Markdown editors and compares what the service stores with the exact
 * text expected. `addNote` returns a function that reads the stored note, so most tests type or
 * paste, call `save`, and compare. The tests cover unchanged round trips, input methods, hostile
 * content, list numbers and pictures whose upload is refused, delayed or cut off by a crash. Where
 * uploads are held, the order matters: the page is left, reloaded or crashed first, and only then
 * may the uploads go.
 */
import { readdirSync } from 'node:fs';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { resultCodes } from '@protocol';
import { Faults } from '@service/faults';
import { NoteType } from '@service/notes/noteItems';
import { addNote, EVERY_MARKDOWN, everyFormat } from '../samples/notes';
import { accessibilityFaults, crash, openDrive } from './harness';

/**
 * Each entry contains the word `attacked`, in a script, an address or a style. So one search of
 * the stored and shown HTML finds what got through, and `window.attacked` tells whether any of it
 * ran.
 */
const ATTACKS = [
  '<img src="http://x.invalid/" onerror="top.attacked=1">',
  '<script>top.attacked=1</script>',
  '<a href=" java&#x09;script:top.attacked=1">链接</a>',
  '<svg><a xlink:href="javascript:top.attacked=1"><animate onbegin="top.attacked=1"/></a></svg>',
  '<iframe class="ql-video" src="javascript:top.attacked=1"></iframe>',
  '<span class="ql-formula" data-value="x"></span><img src="data:image/svg+xml,attacked">',
  '<form><math><mtext></form><form><mglyph><style></math><img src onerror=top.attacked=1>',
  '<noscript><p title="</noscript><img src=x onerror=top.attacked=1>"></noscript>',
  '<svg></p><style><a id="</style><img src=1 onerror=top.attacked=1>"></svg>',
  '<p style="position:fixed;background:url(http://attacked.invalid)">样式</p>',
];

const showNotes = (page: Page) => page.getByText('笔记', { exact: true }).click();
const richText = (page: Page) => page.locator('.ql-editor');
const preview = (page: Page) => page.frameLocator('#markdown');

async function open(page: Page, name: string): Promise<void> {
  await page.getByRole('option', { name }).click();
  // Waits for the selection too, so that the keys which follow do not go to the note that was open
  // before.
  await page.getByRole('option', { name, selected: true }).waitFor();
}

async function save(page: Page): Promise<void> {
  await page.keyboard.press('Control+s');
  await page.getByRole('button', { name: '已保存' }).waitFor();
}

/** As an input method does it: letters that are still open, then the word in their place. */
async function compose(page: Page, letters: string, word?: string): Promise<void> {
  // Playwright's keyboard sends finished keys only; an open composition needs the browser's own
  // protocol.
  const session = await page.context().newCDPSession(page);
  // Grows the composition a letter at a time with the cursor at its end: `n`, `ni`, `nih` and so
  // on up to `nihao`.
  for (let end = 1; end <= letters.length; end += 1) {
    const text = letters.slice(0, end);
    await session.send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
  }
  // Without a word the composition stays open, which lets a test leave the note in the middle of
  // it.
  if (!word) return;
  await session.send('Input.insertText', { text: word });
  // The editor puts the caret back a millisecond later, sooner than any hand finds the next key.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 10)));
}

function paste(
  page: Page,
  content: { html?: string; pictures?: string[]; type?: string },
): Promise<void> {
  // Runs in the page, where the clipboard data has to be built; pictures therefore cross over as
  // base64 text and become bytes again there.
  return richText(page).evaluate((editor, { html, pictures = [], type = 'image/png' }) => {
    const clipboardData = new DataTransfer();
    if (html) clipboardData.setData('text/html', html);
    for (const picture of pictures) {
      const bytes = Uint8Array.from(atob(picture), (sign) => sign.charCodeAt(0));
      // Every pasted file gets this name, whatever its type, so that a name with steps to parent
      // folders is covered by each picture test.
      clipboardData.items.add(new File([bytes], '../../x.png', { type }));
    }
    const init = { clipboardData, bubbles: true, cancelable: true };
    editor.dispatchEvent(new ClipboardEvent('paste', init));
  }, content);
}

it('keeps every format of rich text, takes Chinese whole, and lets no attack through', async () => {
  const { page, user, service } = await openDrive();
  // The picture in this sample points at the service's own address, which is known only once the
  // drive is open.
  const original = everyFormat(`${service.address}/notepic/none`);
  const picture = '<img src="//pictures.invalid/a.png">';
  const hostile = await addNote(user, '来历不明', `<p>来历不明</p>${picture}${ATTACKS.join('')}`);
  await addNote(user, '收藏的文章', '<p>只读</p>', NoteType.article);
  const stored = await addNote(user, '季度计划', original);
  await showNotes(page);

  // The second round works on a note that was left and opened again, so it also covers the way
  // back from storage to the editor.
  for (const round of [1, 2]) {
    await richText(page).getByText('季度计划').click();
    await page.keyboard.press('End');
    await page.keyboard.type('x');
    await save(page);
    expect(await stored(), `round ${round}`).toBe(original.replace('季度计划', '季度计划x'));
    await page.keyboard.press('Backspace');
    await save(page);
    // Strict equality with the original: any format that the editor rewrites, drops or reorders
    // fails here.
    expect(await stored()).toBe(original);
    await open(page, '收藏的文章');
    // An article can be read but not edited, unlike the note opened before and after it.
    expect(await richText(page).getAttribute('contenteditable')).toBe('false');
    await open(page, '季度计划');
  }
  expect(await accessibilityFaults(page)).toEqual([]);

  await richText(page).getByText('季度计划').click();
  await page.keyboard.press('End');
  await page.keyboard.type('😀😁好');
  // The two Backspaces take `好` and then `😁`. An emoji is two UTF-16 units, so deleting by unit
  // would leave half of one behind.
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Enter');
  await save(page);
  expect(await stored()).toContain('季度计划😀<');
  // Six undos are enough to take back the typing, the deletions and the new line.
  for (let step = 0; step < 6; step += 1) await page.keyboard.press('Control+z');
  await save(page);
  expect(await stored()).toBe(original);

  await page.keyboard.press('Control+a');
  // Each of the 99 lines has a format inside, so the paste has to keep both the paragraphs and
  // their inner markup.
  const lines = Array.from({ length: 99 }, (_, number) => `<p>第${number}<em>行</em></p>`).join('');
  await paste(page, { html: lines });
  await save(page);
  // Everything was selected, so the paste replaces the note whole, and a single undo has to bring
  // it back.
  expect(await stored()).toBe(lines);
  await page.keyboard.press('Control+z');
  await save(page);
  expect(await stored()).toBe(original);

  await open(page, '来历不明');
  await richText(page).getByText('来历不明').click();
  for (const html of ATTACKS) await paste(page, { html });
  await save(page);
  expect(await hostile()).toContain('样式');
  // The picture was stored with an address that has no scheme; saving has to write it out with
  // https.
  expect(await hostile()).toContain('"https://pictures.invalid/a.png"');
  // Checks the stored note and the live editor together, as either could keep something that the
  // other has dropped.
  expect((await hostile()) + (await richText(page).innerHTML())).not.toMatch(
    /attacked|fixed|iframe/,
  );
  expect(await page.evaluate('window.attacked')).toBeUndefined();

  await page.getByRole('button', { name: '新建笔记', exact: true }).click();
  // The new note must be empty and have the cursor before composing starts, as `compose` types
  // into whatever has the focus.
  await page.locator('.ql-blank:focus').waitFor();
  await compose(page, 'nihao', '你好');
  await page.keyboard.press('Control+b');
  await compose(page, 'shijie', '世界');
  await page.keyboard.press('Control+b');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: '待办清单' }).click();
  // Left open on purpose: leaving the note must keep the letters `mai`, although no word was ever
  // chosen.
  await compose(page, 'mai');
  await open(page, '季度计划');
  // The new note is found by its first line, which has become its title.
  await open(page, '你好世界');
  // Gives undefined until the note is in the list, which is why it is polled.
  const written = async () => {
    const { items = [] } = await user.command('NotePageListGet', {});
    const note = items.find((item) => item.note_basic_info?.note_title === '你好世界');
    const note_id = note?.note_basic_info?.note_id;
    return note_id && (await user.command('NoteDetail', { note_id })).item?.item_htmltext;
  };
  await expect.poll(written).toEqual({
    note_html_content: '<p>你好<strong>世界</strong></p><p><input type="checkbox">mai</p>',
  });
  // Opening this note in the midst of the other one's composition must not have put any letters
  // into it.
  expect(await stored()).toBe(original);

  await page.getByRole('button', { name: '笔记类型' }).click();
  await page.getByRole('menuitem', { name: 'Markdown' }).click();
  await page.locator('.CodeMirror-focused').waitFor();
  // A field without the cursor has the focus, but takes no real keys.
  expect(await page.evaluate('getSelection().type')).toBe('Caret');
});

it('writes a long note back as it was, but for what was typed', async () => {
  const { page, user } = await openDrive();
  const lines = (count: number, line: (number: number) => string) =>
    Array.from({ length: count }, (_, number) => line(number)).join('');
  const formatted = lines(60, (number) => `<strong>${number}</strong>、`);
  const picture = '<img alt="图" src="https://a.test/b.png">';
  // Combines the shapes that are long in different ways: many formats in one line, list item or
  // cell, one line of 100,000 characters, and hundreds of items, code lines and table rows.
  const content = [
    '<p>长篇</p>',
    `<p>${formatted}${picture}${formatted}尾</p><p>下一行</p>`,
    `<ol><li>${formatted}</li><li>项</li></ol>`,
    `<table><tbody><tr><td>${formatted}</td><td>${formatted}</td></tr></tbody></table>`,
    `<p>${'一段没有换行的文字。'.repeat(10_000)}</p>`,
    `<ol>${lines(400, (number) => `<li>第${number}项</li>`)}</ol>`,
    `<pre class="ql-syntax" spellcheck="false">${lines(400, (number) => `make${number}<br><br>`)}</pre>`,
    `<table><tbody>${lines(200, (number) => `<tr><td>${number}</td><td>格</td></tr>`)}</tbody></table>`,
    '<p>完</p>',
  ].join('');
  const stored = await addNote(user, '长篇', content);
  await showNotes(page);
  // This sign occurs only in the last line, so the edit is made at the far end and everything
  // before it must come back untouched.
  await richText(page).getByText('完').click();
  await page.keyboard.press('End');
  await page.keyboard.type('x');
  await save(page);
  // Compared to a boolean so that a failure does not print two texts of well over 100,000
  // characters.
  expect((await stored()) === content.replace('完', '完x')).toBe(true);
});

async function pictureOf(background: string): Promise<string> {
  // `as const` keeps `channels` as the literal 3 that sharp's types ask for. The width of 40 is
  // what a later test looks for in the loaded picture.
  const create = { width: 40, height: 30, channels: 3, background } as const;
  return (await sharp({ create }).png().toBuffer()).toString('base64');
}

it('goes on counting below what stands between two steps, and begins anew below a text', async () => {
  const { page, user } = await openDrive();
  const steps = (...names: string[]) => `<ol><li>${names.join('</li><li>')}</li></ol>`;
  const between = [
    '<pre class="ql-syntax" spellcheck="false">make</pre>',
    '<blockquote>引用</blockquote>',
    '<table><tbody><tr><td>甲</td></tr></tbody></table>',
    '<p>文字</p>',
  ];
  // Gives a step, code, a step, a quote, a step, a table, a step, a text and then two steps. The
  // numbers run on to 4 across the first three blocks, and the text starts them again at 1.
  const content = between.map((each) => steps('做') + each).join('') + steps('做', '做');
  await addNote(user, '步骤', content);
  await showNotes(page);
  await richText(page).getByText('文字').waitFor();
  const session = await page.context().newCDPSession(page);
  // Only there does the browser tell the numbers that it draws.
  const { documents, strings } = await session.send('DOMSnapshot.captureSnapshot', {
    computedStyles: [],
  });
  // The snapshot holds positions in a shared table of strings, so each drawn text has to be looked
  // up there.
  const drawn = documents.flatMap(({ layout }) => layout.text.map((text) => strings[text]));
  // A list number is drawn as two pieces, the number and then `. `, so whatever stands before that
  // second piece is a number.
  const numbers = drawn.filter((_, place) => drawn[place + 1] === '. ');
  expect(numbers).toEqual(['1', '2', '3', '4', '1', '2']);
});

it('puts a pasted picture into its own note, also after the user has left it', async () => {
  const faults = new Faults();
  let uploadsMayGo = Promise.resolve();
  let letGo = () => {};
  const { page, user, service } = await openDrive({
    intercept: async (request, response) => {
      // The variable is read anew for each upload, so replacing the promise later holds back only
      // uploads that start after that.
      if (request.url?.startsWith('/upload')) await uploadsMayGo;
      return faults.intercept(request, response);
    },
  });
  const other = await addNote(user, '别的', '<p>别的</p>');
  const own = await addNote(user, '照片', '<p>照片</p><p>结尾</p>');
  await showNotes(page);
  await richText(page).getByText('照片').click();

  // Two kinds of refusal: this one is turned down for its type, the next claims to be PNG but
  // holds no picture, and each has its own message.
  await paste(page, { pictures: [btoa('<svg/>')], type: 'image/svg+xml' });
  await page.getByText('笔记只支持 PNG、JPEG').waitFor();
  await paste(page, { pictures: [btoa('no picture')] });
  await page.getByText('图片上传出错，请稍后重试').waitFor();

  faults.plan('NotePreUpload', { kind: 'refuse', code: resultCodes.noSpaceLeft });
  await paste(page, { pictures: [await pictureOf('red')] });
  await richText(page).getByTitle('图片未上传：空间不足').waitFor();
  // The refused picture stays in the note, with the reason as its title, instead of vanishing.
  expect(await richText(page).locator('img').count()).toBe(1);

  uploadsMayGo = new Promise((resolve) => (letGo = resolve));
  const picture = await pictureOf('blue');
  // HTML and a file together, where the HTML names a local file that the page cannot use; the
  // picture has to come from the file.
  const asOfficeProgram = '<p><img src="file:///tmp/x.png"><br></p>';
  await paste(page, { html: asOfficeProgram, pictures: [picture] });
  await page.keyboard.type('1');
  await save(page);
  // Pictures that are not uploaded yet are left out of the stored note, while the text typed after
  // them is saved at once.
  expect(await own()).toBe('<p>照片</p><p>1</p><p>结尾</p>');
  await page.evaluate('location.reload()');
  // The reload is answered with a question, because an upload is still under way; cancelling keeps
  // the page and its upload.
  await page.getByText('它已保存在本机').waitFor();
  await page.getByRole('button', { name: '取消' }).click();
  await open(page, '别的');
  await open(page, '照片');
  // Back in the note, the waiting picture has to show again from its local copy.
  await richText(page).locator('img[src^="blob:"]').last().waitFor();
  // The other note is open when the upload ends, so a picture put into whichever note is on screen
  // would land in the wrong one.
  await open(page, '别的');
  letGo();
  // One `/notepic/` address has to stand before the captured `src`. The pattern is greedy, so it
  // captures the last picture, the blue one, whose bytes are compared below.
  const withBoth = /^<p>照片<\/p><div>.*\/notepic\/.* src="([^"]+)".*<\/div><p>1<\/p><p>结尾<\/p>$/;
  await expect.poll(own).toMatch(withBoth);
  const address = withBoth.exec((await own())!)![1]!;
  // Only the path is taken from the stored address; the host is that of the service under test.
  const served = await fetch(service.address + new URL(address).pathname);
  expect(Buffer.from(await served.arrayBuffer()).toString('base64')).toBe(picture);
  expect(await other()).toBe('<p>别的</p>');

  await richText(page).getByText('别的').click();
  const inHtml = `<img src="data:image/png;base64,${await pictureOf('green')}">`;
  const table = '<table><tr><th>地点</th><th>时间</th></tr></table>';
  await paste(page, { html: `<b>附图</b>${table}${inHtml}` });
  // The header cells come back as plain cells, and text, table and picture keep their order.
  await expect.poll(other).toMatch(/附图.*>地点<\/td><td>时间<.*\/notepic\//);
  const arrived = richText(page).locator('img[src^="http"]');
  await expect
    .poll(() => arrived.evaluate((picture: HTMLImageElement) => picture.naturalWidth))
    .toBe(40);
  const temporary = await page.evaluate<string>('ZyvoJSBridge.env.tempPath');
  // Files written to the temporary folder for the uploads must be gone once those are done.
  await expect.poll(() => readdirSync(temporary).filter((name) => /png$/.test(name))).toEqual([]);
});

it('keeps each of many pictures in its place, through a crash too, and takes one back', async () => {
  let isHeld = true;
  const drive = await openDrive({
    intercept: async (request) => {
      // This promise never settles, so an upload that was caught stays unanswered even after
      // `isHeld` is cleared; only later requests get through.
      if (isHeld && request.url?.startsWith('/upload')) await new Promise(() => {});
      return false;
    },
  });
  const { page, user, service } = drive;
  const stored = await addNote(user, '网页', '<p>网页</p>');
  await showNotes(page);
  await richText(page).getByText('网页').click();
  const colours = ['red', 'blue', 'lime', 'cyan'];
  // `Promise.all` keeps the order of the colours, so `files` holds lime and cyan. The order is
  // compared again at the end.
  const [red, blue, ...files] = await Promise.all(colours.map(pictureOf));
  const inText = (picture = '') => `<img src="data:image/png;base64,${picture}">`;
  await paste(page, { html: `<p>一${inText(red)}二</p><p>三</p><p>${inText(blue)}</p><p>四</p>` });
  await paste(page, { pictures: files });
  await page.keyboard.type('完');
  await save(page);
  // None of the four pictures is in the stored text yet. The paragraph that held only the blue one
  // is kept as an empty line, so that its place is not lost.
  expect(await stored()).toBe('<p>网页一二</p><p>三</p><p><br></p><p>四</p><p>完</p>');
  // Reads both databases in the page. A draft counts as the number of parts between `blob:`
  // addresses, so four pictures give 5; a picture row has no content and counts as 1, which gives
  // `1,1,1,1`.
  const keptPictures = `(async () => {
    const answer = (request) => new Promise((end) => (request.onsuccess = () => end(request.result)));
    const named = (await indexedDB.databases()).map(({ name }) => name);
    const tables = [['notedrafts', 'drafts'], ['notepictures', 'pictures']];
    return Promise.all(tables.map(async ([database, table]) => {
      const opened = await answer(indexedDB.open(named.find((name) => name.includes(database))));
      const rows = await answer(opened.transaction(table).objectStore(table).getAll());
      opened.close();
      return rows.map((row) => row.content?.split('blob:').length ?? 1).join();
    }));
  })()`;
  // The crash may come only when the draft and all four pictures are on disk, or there would be
  // nothing to go on from.
  await expect.poll(() => page.evaluate(keptPictures)).toEqual(['5', '1,1,1,1']);

  const { page: later } = await crash(drive);
  isHeld = false;
  const place = '(/notepic/[0-9a-f]{32})';
  // The two shapes differ: a picture pasted as a file gets a block of its own, one from pasted
  // HTML stays inside its paragraph. Both capture the address.
  const line = `<div><div><div class="image-wrap"><img src="[^"]*${place}" alt=""></div></div></div>`;
  const within = `<img[^>]* src="[^"]*${place}"[^>]*>`;
  const whole = new RegExp(
    `^<p>网页一${within}二</p><p>三</p><p>${within}</p><p>四</p>${line}${line}<p>完</p>$`,
  );
  // The note has not been opened since the restart, so the uploads have to go on by themselves
  // from what was kept on disk.
  await expect.poll(stored, { timeout: 40_000 }).toMatch(whole);
  // Drops the whole match and leaves the four captured addresses in the order of the text.
  const arrived = whole.exec((await stored())!)!.slice(1);
  const served = await Promise.all(
    arrived.map(async (address) => (await fetch(service.address + address)).arrayBuffer()),
  );
  const bytes = served.map((content) => Buffer.from(content).toString('base64'));
  // Equal bytes in equal order show that no picture was swapped with another on the way.
  expect(bytes).toEqual([red, blue, ...files]);

  await showNotes(later);
  await richText(later).getByText('完').click();
  await later.keyboard.press('End');
  await paste(later, { pictures: [await pictureOf('pink')] });
  await expect.poll(stored).toMatch(new RegExp(`<p>完</p>${line}`));
  await later.keyboard.press('Control+z');
  await save(later);
  // The undo comes after the upload, so it has to remove a picture whose address was already
  // replaced, and the redo has to bring back that uploaded address.
  expect(await stored()).toMatch(whole);
  await later.keyboard.press('Control+y');
  await save(later);
  expect(await stored()).toMatch(new RegExp(`<p>完</p>${line}`));

  await richText(later).locator('.image-wrap').first().click();
  await later.keyboard.press('x');
  await save(later);
  // Typing with a picture selected must not overwrite it: the `x` gets a paragraph of its own
  // between the two pictures.
  expect(await stored()).toMatch(new RegExp(`<p>四</p>${line}<p>x</p>${line}<p>完</p>`));
});

it('shows Markdown as it was typed, with its libraries only when they are needed', async () => {
  const { page, user } = await openDrive();
  // Builds the stored form, in which these signs are written as entities, `<` as `&lt;` and `$` as
  // `&#36;`. Saving has to produce the same form, or the note would change without an edit.
  const original = EVERY_MARKDOWN.replace(
    /[<>"'?$]/g,
    (sign) => ({ '<': '&lt;', '>': '&gt;', '"': '&quot;' })[sign] ?? `&#${sign.charCodeAt(0)};`,
  );
  const stored = await addNote(user, '发布清单', original, NoteType.markdown);
  const typed = [...ATTACKS, '[link](javascript:top.attacked=1)'].join('\n\n');
  const hostile = await addNote(user, '来历不明', typed, NoteType.markdown);
  const loaded: string[] = [];
  // Listens before the notes are shown, so that the libraries loaded for the first preview are
  // recorded too.
  page.on('request', (request) => loaded.push(request.url()));
  await showNotes(page);
  await preview(page).getByText('<script>top.attacked=1</script>').waitFor();
  // The preview may hold only paragraphs and http links, so everything typed as HTML has to appear
  // as text; a single other element shows up in the failure.
  expect(
    await preview(page)
      .locator('#_markdown_body :not(p, a[href^="http"])')
      .evaluateAll((all) => all.map((each) => each.outerHTML)),
  ).toEqual([]);
  expect(loaded.join()).toMatch(/ZvMarkdown/);
  // This note has no formula, flowchart or diagram, so the libraries for those must not have been
  // fetched.
  expect(loaded.join()).not.toMatch(/typeset|drawFlowchart|drawDiagram/);

  for (const word of ['一', '二']) {
    await open(page, '发布清单');
    await page.locator('.CodeMirror-line').first().click();
    await page.keyboard.press('End');
    await compose(page, 'yier', word);
    await preview(page).getByRole('heading', { name: word }).waitFor();
    await save(page);
    // The first line ends in `:tada:`, so the composed word has to follow it directly and the raw
    // letters `yier` must not remain.
    expect(await stored()).toBe(original.replace(':tada:', `:tada:${word}`));
    await page.keyboard.press('Backspace');
    // Not saved by hand this time: leaving the note has to store the deletion.
    await open(page, '来历不明');
    await expect.poll(stored).toBe(original);
  }
  expect(await hostile()).toBe(typed);

  await open(page, '发布清单');
  const shown = preview(page);
  // The code, formula and flowchart are waited for one by one, as they appear only after their
  // libraries have loaded.
  await shown.locator('.cm-keyword', { hasText: 'def' }).waitFor();
  await shown.locator('.katex-display').waitFor();
  await shown.locator('.flowchart svg').waitFor();
  // The lookahead rejects `javascript` anywhere in the drawing, across line breaks too, while the
  // link to a normal address has to survive.
  expect(await shown.locator('pre.flowchart').innerHTML()).toMatch(
    /^(?!.*javascript).*example\.com/s,
  );
  const diagram = shown.getByAltText('类图');
  expect(decodeURIComponent((await diagram.getAttribute('src'))!)).toContain('分组');
  await shown.locator('.footnote-ref a').click();
  const column = page.getByRole('region', { name: '预览' });
  // Following the footnote has to scroll the preview column itself.
  await expect.poll(() => column.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0);
  expect(await accessibilityFaults(page)).toEqual([]);

  await page.locator('.CodeMirror-line', { hasText: '通知客服' }).click();
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await save(page);
  // Enter continues the task list with a new empty box, and Tab indents that item by one tab.
  expect(await stored()).toContain('通知客服\n\t- [ ] \n');
  await page.keyboard.press('Control+End');
  await page.keyboard.type('\n\nList<String>\nnext');
  await save(page);
  expect(await stored()).toContain('List&lt;String&gt;\nnext');
  await page.locator('.CodeMirror-line', { hasText: 'next' }).click({ button: 'right' });
  await page.getByText('撤销').click();
  // Undo from the context menu has to act on the editor's own history and take the typed text
  // back.
  await expect.poll(() => page.locator('.CodeMirror-code').innerText()).not.toContain('next');
  await page.keyboard.press('Control+Home');
  await page.keyboard.press('ArrowDown');
  const line = EVERY_MARKDOWN.split('\n')[1]!;
  // The live region has to read out the line the cursor has moved to, with a word in place of an
  // empty line, since a screen reader would get nothing from that.
  expect(await page.locator('.markdown-editor [aria-live]').textContent()).toBe(line || '空行');

  await save(page);
  const text = await stored();
  const isInEditor = () => page.evaluate('!!document.activeElement.closest(".CodeMirror")');
  // Tab indents while writing, so Escape has to free it first; without that, a user with only a
  // keyboard could not leave the editor.
  await page.keyboard.press('Escape');
  for (let step = 0; step < 2; step += 1) await page.keyboard.press('Tab');
  expect(await isInEditor()).toBe(false);
  for (let step = 0; step < 2; step += 1) await page.keyboard.press('Shift+Tab');
  expect(await isInEditor()).toBe(true);
  // The editor was entered by Tab this time, and Tab has to lead out again without another Escape.
  for (let step = 0; step < 2; step += 1) await page.keyboard.press('Tab');
  expect(await isInEditor()).toBe(false);
  await page.keyboard.press('Control+s');
  // None of the Tabs may have been written into the note on the way.
  expect(await stored()).toBe(text);

  await page.locator('.CodeMirror-line').first().click();
  await page.keyboard.press('Control+f');
  await page.getByText('查找：').waitFor();
  await page.keyboard.type('客服');
  await page.keyboard.press('Enter');
  await page.locator('.cm-searching').first().waitFor();
  await page.keyboard.press('Escape');
  // Closing the search must also clear its marks from the text.
  await page.locator('.cm-searching').first().waitFor({ state: 'detached' });
  // Asked last, after every preview has been drawn, so that a script which ran late is noticed as
  // well.
  expect(await page.evaluate('window.attacked')).toBeUndefined();
});
