/*
 * Plays a user of the notes view with real mouse and key input, and compares what the window shows
 * with what the service has stored. A test opens a drive, acts on its page through the small
 * helpers here, and then reads titles from the list or texts from the service's store. Saves and
 * loads run beside the typing, so such reads are mostly polled. Where the moment matters, a Faults
 * object given to openDrive as intercept refuses a command or holds it until the test lets go.
 * Commands sent through the drive's user reach the service without the page and stand for another
 * machine.
 */
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { NoteType } from '@service/notes/noteItems';
import { addNote } from '../samples/notes';
import {
  accessibilityFaults,
  button,
  crash,
  openDrive,
  type OpenDrive,
  type TestDesktop,
} from './harness';

/**
 * Without this, expect.poll falls back on vitest's own timeout, which is far shorter than a save
 * or a refresh may take here.
 */
const patiently = { timeout: 40_000 };
/**
 * Planned with Infinity, it makes a command fail again and again until faults.clear(). The const
 * assertion keeps kind a literal type instead of a plain string.
 */
const refused = { kind: 'refuse', code: 400004 } as const;

/**
 * A locator is looked up anew at each use, so notes(page).first() follows the list as saves
 * reorder it.
 */
const notes = (page: Page) => page.getByRole('listbox', { name: '笔记列表' }).getByRole('option');
const goToNotes = (page: Page) => page.locator('nav').getByText('笔记', { exact: true }).click();
/**
 * Compares the whole list in order, so a wrong place, a leftover or a duplicate fails as well as a
 * missing title.
 */
const expectTitles = (page: Page, titles: string[]) =>
  expect.poll(() => page.locator('.note-item-title').allTextContents(), patiently).toEqual(titles);

/**
 * The click lands somewhere in the text, so Control+End is what makes this an append. An empty
 * text just puts focus and caret at the end, ready for other keys.
 */
async function write(page: Page, text: string): Promise<void> {
  await page.locator('.ql-editor').click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(text);
}

/**
 * Has to see the blank editor focused before it types; sooner, the keys could end up in the note
 * that was open before.
 */
async function writeNew(page: Page, text: string): Promise<void> {
  await button(page, '新建笔记').click();
  await page.locator('.ql-blank:focus').waitFor();
  await page.keyboard.type(text);
}

/**
 * The head is clicked just when the groups are hidden, as the list may still be open from an
 * earlier step. The tool is sought by title in the whole list, not in the row, and a Playwright
 * click fails if two elements match, so the hover has to come first.
 */
async function useGroupTool(page: Page, name: string, tool: string): Promise<void> {
  const groups = page.getByRole('group', { name: '笔记分组' });
  if (!(await groups.isVisible())) await page.locator('.note-groups-head').click();
  await groups.getByText(name, { exact: true }).hover();
  await groups.getByTitle(tool).click();
}

/**
 * Unlike useGroupTool, this clicks the head without looking, so call it while the group list is
 * closed.
 */
async function chooseGroup(page: Page, name: string): Promise<void> {
  await page.locator('.note-groups-head').click();
  await page.getByRole('group', { name: '笔记分组' }).getByText(name, { exact: true }).click();
}

/**
 * Takes a snapshot straight from the service's store, past the page. It waits for nothing: poll it
 * wherever a save may still be on its way. Texts are trimmed, so line ends around them don't
 * count.
 */
function storedTexts({ service, user }: OpenDrive): string[] {
  const { notes: stored } = service.store;
  return stored.list(Number(user.tickets.uin), 0).map((id) => stored.wordsOf(id).trim());
}

it('writes notes, groups one, finds it, deletes and restores it', async () => {
  const drive = await openDrive();
  const { page } = drive;
  await goToNotes(page);
  await writeNew(page, 'Trip\nmeet at the lighthouse');
  await writeNew(page, 'Bread');
  // The newest note comes first, and the first line alone serves as title: the lighthouse line
  // isn't part of it.
  await expectTitles(page, ['Bread', 'Trip']);

  await notes(page).filter({ hasText: 'Trip' }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: '更改分组' }).click();
  // One cancel must be enough to get out after a double click, and the count of two radios further
  // down shows that no extra group came of it.
  await button(page, '新建分组').dblclick();
  await button(page, '取消').click();
  await notes(page).filter({ hasText: 'Trip' }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: '更改分组' }).click();
  await button(page, '新建分组').click();
  await page.getByLabel('分组名').fill('旅行');
  await page.getByLabel('分组名').press('Enter');
  // By default waitFor wants a visible element; being in the document is enough for this radio.
  await page.getByRole('radio', { name: '旅行', checked: true }).waitFor({ state: 'attached' });
  expect(await page.getByRole('radio').count()).toBe(2);
  await button(page, '确定').click();
  await chooseGroup(page, '旅行');
  await expectTitles(page, ['Trip']);
  await page.getByText('旅行（1）').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  await page.getByPlaceholder('搜索全部').fill('lighthouse');
  await page.keyboard.press('Enter');
  await page.locator('.lazy_person-search-list').getByText('Trip').first().click();
  await page.locator('.note-pop').getByText('lighthouse').waitFor();
  await button(page, '编辑').click();
  await page.getByText('全部笔记（2）').waitFor();
  // The edit button leads from the search result back to all notes, although a group was chosen
  // before. Trip now leads the list with its text still unchanged.
  await expectTitles(page, ['Trip', 'Bread']);

  await write(page, ' at noon');
  // Nothing has asked for a save since the last words were typed, so the deletion must take them
  // along: "noon" is looked for in the deleted note.
  await button(page, '删除').click();
  await button(page, '确定').click();
  await expectTitles(page, ['Bread']);
  await chooseGroup(page, '最近删除');
  await page.getByText('30天后自动删除').waitFor();
  await page.locator('.ql-editor').getByText('noon').waitFor();
  await button(page, '还原').click();
  await page.getByText('最近删除（0）').waitFor();
  await chooseGroup(page, '旅行');
  await expectTitles(page, ['Trip']);
  expect(storedTexts(drive)).toEqual(['Trip\nmeet at the lighthouse at noon', 'Bread']);

  await useGroupTool(page, '旅行', '编辑');
  // The tag must show as plain characters. Were it taken as markup, the wait for the literal name
  // below would never end well.
  await page.getByLabel('分组名').fill('<i>远足');
  await page.getByLabel('分组名').press('Enter');
  await page.getByText('<i>远足（1）').waitFor();
  // Deleting a group deletes the note in it too: Trip leaves the list and is then found among the
  // recently deleted.
  await useGroupTool(page, '<i>远足', '删除');
  await button(page, '确定').click();
  await expectTitles(page, ['Bread']);
  await chooseGroup(page, '最近删除');
  await button(page, '永久删除').click();
  await button(page, '确定').click();
  await page.getByText('最近删除（0）').waitFor();
  expect(storedTexts(drive)).toEqual(['Bread']);
});

it('saves before a reload and a quit, and asks as long as that fails', async () => {
  const faults = new Faults();
  const drive = await openDrive({ intercept: faults.intercept });
  const { page, client } = drive;
  await goToNotes(page);
  await writeNew(page, 'one');
  // The wait for the load event starts before the reload is asked for, so the event can't slip by.
  // No save key was pressed: the text has to survive on its own.
  await Promise.all([page.waitForEvent('load'), page.evaluate('location.reload()')]);
  await page.locator('.ql-editor').getByText('one').waitFor();

  faults.plan('NoteModify', refused, Infinity);
  await write(page, ' two');
  // No load event is awaited this time, because the refused save must keep the page where it is.
  await page.evaluate('location.reload()');
  await page.getByText('它已保存在本机').waitFor();
  await button(page, '取消').click();
  const { y } = (await button(page, '全屏模式').boundingBox())!;
  // Runs in the page, with the button's y written in as a number. A centred toast has left and
  // right adding up to the window's width: from 400 to 600 in a window of 1000. With no toast the
  // fields are undefined, both comparisons give false, and the poll goes on.
  const toastPlace = `(({ left, right, bottom }) => ({
    isAboveButtons: bottom < ${y}, isCentred: Math.abs(left + right - innerWidth) < 2,
  }))(document.querySelector('.zv-toast')?.getBoundingClientRect() ?? {})`;
  await expect
    .poll(() => page.evaluate(toastPlace), patiently)
    .toEqual({ isAboveButtons: true, isCentred: true });
  await page.evaluate('ZyvoJSBridge.quit()');
  const question = await client.window('.shell');
  await question.getByText('它已保存在本机').waitFor();
  // The click may close the very window it is sent to before Playwright has its answer, so that
  // one error is let pass.
  await button(question, '取消').dispatchEvent('click').catch(closedMeanwhile);

  await write(page, ' three');
  // Cancelling leaves the note open for writing, while the service still has just what was saved
  // before the refusals began.
  expect(storedTexts(drive)).toEqual(['one']);
  await page.evaluate('ZyvoJSBridge.quit()');
  await (await client.window('.shell')).getByText('它已保存在本机').waitFor();
  // The question is left unanswered. Once saving works again, the quit has to go through by
  // itself, with exit code 0 and the whole text stored.
  faults.clear();
  expect(await client.ended).toBe(0);
  expect(storedTexts(drive)).toEqual(['one two three']);
});

it('keeps what another machine has written in the open note, and shows a title as it was typed', async () => {
  const drive = await openDrive();
  const { page, user } = drive;
  await goToNotes(page);
  await writeNew(page, 'Bread');
  await page.keyboard.press('Control+s');
  await expect.poll(() => storedTexts(drive), patiently).toEqual(['Bread']);
  const { items } = await user.command('NotePageListGet', {});
  const { note_id } = items![0]!.note_basic_info!;
  const item_htmltext = { note_html_content: '<p>Milk</p>' };
  // Changes the stored note behind the page's back, while its editor still shows Bread.
  await user.command('NoteModify', { note_id, note_title: 'Milk', item_htmltext });
  // Only the caret matters here: Backspace then turns Bread into Brea, and the next keys make it
  // Breakfast.
  await write(page, '');
  await page.keyboard.press('Backspace');
  await page.keyboard.type('kfast');
  await page.keyboard.press('Control+s');
  await page.getByText('“Breakfast”在别处也有修改，此处的内容已另存为新笔记').waitFor();
  await expectTitles(page, ['（副本）Breakfast', 'Milk']);
  // The copy's prefix belongs to its title alone; the stored text is what was typed.
  expect(storedTexts(drive)).toEqual(['Breakfast', 'Milk']);

  await notes(page).filter({ hasText: 'Milk' }).click();
  await page.locator('.ql-editor').getByText('Milk').waitFor();
  await write(page, '');
  const later = { note_html_content: '<p>Milk</p><p>and honey</p>' };
  await user.command('NoteModify', { note_id, item_htmltext: later });
  // The computer sleeps for an hour.
  await page.evaluate('{ const now = Date.now; Date.now = () => now() + 3_600_000; }');
  await page.locator('.ql-editor').getByText('and honey').waitFor();
  // The caret stood behind Milk when the longer text arrived, and must still be there: the mark
  // has to give "Milk!", not follow "honey".
  await page.keyboard.type('!');
  await page.locator('.ql-editor').getByText('Milk!').waitFor();
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Control+s');
  await button(page, '已保存').waitFor();

  // The user works on the other machine for a minute; this window keeps the focus.
  const latest = { note_html_content: '<p>Milk</p><p>and rice</p>' };
  await user.command('NoteModify', { note_id, item_htmltext: latest });
  // Adds a minute to the hour already gained, since it wraps the Date.now replaced before. The
  // braces keep each script's now to itself.
  await page.evaluate('{ const now = Date.now; Date.now = () => now() + 60_000; }');
  // The window never lost the focus, so no return to it can prompt a refresh. This movement is the
  // only input before the new text must appear.
  await page.mouse.move(300, 300);
  await page.locator('.ql-editor').getByText('and rice').waitFor();

  // Its editor is there before the first such note, and misses no key.
  const scripts = "performance.getEntriesByType('resource').map(({ name }) => name)";
  // An expression for the page: the address of the editor's script among the resources loaded so
  // far, or undefined until it has come.
  const editor = `${scripts}.find((name) => /ZvMarkdown-.*js$/.test(name))`;
  await expect.poll(() => page.evaluate(editor), patiently).toBeTruthy();
  // Importing the same address again gives the same module, and resolves once it has run. After
  // that the keys may follow the menu click without a wait.
  await page.evaluate(`import(${editor})`);
  await button(page, '笔记类型').click();
  await page.getByRole('menuitem', { name: 'Markdown' }).click();
  await page.keyboard.type(`# Tom's "<list>"`);
  await page.keyboard.press('Control+s');
  // The heading mark is dropped from the title, but quotes and angle brackets stay as typed. Milk
  // stands before the copy because it was changed later.
  await expectTitles(page, [`Tom's "<list>"`, 'Milk', '（副本）Breakfast']);
  // insertText sends all 70,000 characters as a single input, where type would press key after
  // key.
  await page.keyboard.insertText('长'.repeat(70_000));
  await page.keyboard.press('Control+s');
  await button(page, '已保存').waitFor();
  await page.keyboard.press('Control+z');
  await page.locator('nav').getByText('最近', { exact: true }).click();
  await notes(page).first().waitFor({ state: 'hidden' });
  await page.getByText(`Tom's "<list>"`).last().waitFor();
});

it('leaves the keyboard in the text behind its buttons, and when a new group comes late', async () => {
  const faults = new Faults();
  const drive = await openDrive({ intercept: faults.intercept });
  const { page } = drive;
  await goToNotes(page);
  await writeNew(page, 'a');
  await button(page, '保存').click();
  await page.keyboard.type('b');
  await button(page, '全屏模式').click();
  await page.keyboard.type('c');
  await button(page, '全屏模式').click();

  // The group's creation stays pending until letGo is called, so "d" is typed before it succeeds
  // and "e" after. If the late success took the focus, "e" would be missing from the stored text.
  const letGo = faults.hold('NoteGroupAdd');
  await page.locator('.note-groups-head').click();
  await button(page, '新建笔记分组').click();
  await page.getByLabel('分组名').fill('旅行');
  await page.getByLabel('分组名').press('Enter');
  await write(page, 'd');
  letGo();
  await page.getByText('新建分组成功').waitFor();
  await page.keyboard.type('e');
  await page.keyboard.press('Control+s');
  await expect.poll(() => storedTexts(drive), patiently).toEqual(['abcde']);
  await expectTitles(page, ['abcde']);

  const isInText = () => page.evaluate("!!document.activeElement.closest('.ql-editor')");
  // Inside the text Shift+Tab doesn't move the focus. Escape frees the next one to leave, and
  // after coming back by Tab, a further Tab leaves without Escape.
  await page.keyboard.press('Shift+Tab');
  expect(await isInText()).toBe(true);
  await page.keyboard.press('Escape');
  await page.keyboard.press('Shift+Tab');
  expect(await isInText()).toBe(false);
  await page.keyboard.press('Tab');
  expect(await isInText()).toBe(true);
  await page.keyboard.press('Tab');
  expect(await isInText()).toBe(false);
  expect(storedTexts(drive)).toEqual(['abcde']);
});

it.each(['richText', 'markdown'] as const)(
  'leaves who writes elsewhere by then alone with an empty note: %s',
  async (type) => {
    const faults = new Faults();
    const { page } = await openDrive({
      intercept: faults.intercept,
      async fill({ user }) {
        await addNote(user, 'empty', '', NoteType[type]);
        await addNote(user, 'first', '<p>first</p>');
      },
    });
    await goToNotes(page);
    await page.locator('.ql-editor', { hasText: 'first' }).waitFor();
    // Keeps the empty note loading while the user moves on to the search field. An editor that
    // took the focus on arrival would get the "b", leaving "a" in the search.
    const letGo = faults.hold('NoteDetail');
    await notes(page).filter({ hasText: 'empty' }).click();
    const search = page.getByPlaceholder(/搜索/);
    await search.click();
    await page.keyboard.type('a');
    letGo();
    // Either editor will do, but it must be the visible one, as the other kind may be in the
    // document too.
    await page.locator('.ql-blank, .markdown-editor').filter({ visible: true }).waitFor();
    await page.keyboard.type('b');
    await expect.poll(() => search.inputValue()).toBe('ab');
  },
);

it('goes by keyboard from the navigation to a note and its text, through a deletion and a new group', async () => {
  const drive = await openDrive();
  const { page } = drive;
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  await goToNotes(page);
  for (const title of ['a', 'b', 'c']) await writeNew(page, title);
  await expectTitles(page, ['c', 'b', 'a']);

  await page.locator('nav').getByRole('button', { name: '笔记' }).focus();
  await press('ArrowDown');
  await page.locator('.note-item:focus', { hasText: 'c' }).waitFor();
  await press('ArrowDown');
  await page.locator('.note-item:focus', { hasText: 'b' }).waitFor();
  // Delete asks and Enter confirms. The focus then has to go on to "a", the note after the deleted
  // one, so that the keyboard keeps its place.
  await press('Delete', 'Enter');
  await expectTitles(page, ['c', 'a']);
  await page.locator('.note-item:focus', { hasText: 'a' }).waitFor();
  await press('Enter');
  await page.locator('.ql-editor:focus').waitFor();
  // Enter puts the caret before the existing text, hence "xa". Escape lets Shift+Tab out of the
  // editor, and the fourth one reaches the note in the list.
  await press('x', 'Escape', 'Shift+Tab', 'Shift+Tab', 'Shift+Tab', 'Shift+Tab');
  await page.locator('.note-item:focus', { hasText: 'xa' }).waitFor();

  await press('Shift+Tab', 'Enter', 'Shift+Tab', 'Enter');
  await page.getByLabel('分组名').fill('旅行');
  await press('Enter');
  await page.getByText('旅行（0）').waitFor();
  await page.locator('.note-groups-head:focus').waitFor();
  // Sorted, because the order of the two notes isn't what is tested here.
  expect(storedTexts(drive).sort()).toEqual(['c', 'xa']);
});

it('opens what is pressed though a save moves it meanwhile, and keeps the open note in sight', async () => {
  const faults = new Faults();
  // Gives Note 10 to Note 29. With two digits throughout, no name is part of another, which the
  // hasText filters rely on.
  const names = Array.from({ length: 20 }, (_, place) => `Note ${place + 10}`);
  const fill = async ({ user }: TestDesktop) => {
    for (const name of names) await addNote(user, name, `<p>${name}</p>`);
  };
  const { page } = await openDrive({ fill, intercept: faults.intercept });
  await goToNotes(page);
  const note = (name: string) => notes(page).filter({ hasText: name });
  const writeIn = async (name: string) => {
    await note(name).click();
    await page.locator('.ql-editor').getByText(name).waitFor();
    await write(page, '!');
  };
  await writeIn('Note 10');
  await page.keyboard.press('Control+s');
  await expect.poll(() => notes(page).first().textContent(), patiently).toContain('Note 10!');
  // Saving takes Note 10 from the bottom to the top of the list, and the list must scroll along
  // with it.
  await expect.poll(() => isInSight(note('Note 10')), patiently).toBe(true);

  await writeIn('Note 25');
  await note('Note 27').hover();
  // Press and release are split so that a save falls between them. The list begins 10, 29, 28, 27;
  // when Note 25 moves to the top, Note 27 slips from fourth to fifth place. The release must
  // still open the note that was pressed.
  await page.mouse.down();
  await expect.poll(() => notes(page).first().textContent(), patiently).toContain('Note 25!');
  await page.mouse.up();
  await page.getByRole('option', { name: 'Note 27', selected: true }).waitFor();

  await writeIn('Note 26');
  // Scrolls away from the open note first. Its move to the top must then leave the list where the
  // user put it, unlike with Note 10 above.
  await note('Note 11').evaluate((item) => item.scrollIntoView());
  await page.keyboard.press('Control+s');
  await expect.poll(() => notes(page).first().textContent(), patiently).toContain('Note 26!');
  expect(await isInSight(note('Note 11'))).toBe(true);

  const answer = faults.hold('NoteDetail');
  await note('Note 11').click();
  await page.locator('.note-editors').getByRole('status').waitFor();
  // Forced, since Playwright would otherwise wait until the editor itself can take the click, and
  // the note is still loading.
  await page.locator('.ql-editor').click({ force: true });
  await page.keyboard.type('?');
  answer();
  await page.getByRole('option', { name: 'Note 11', selected: true }).waitFor();
  // Note 26 is still first in the list and was open until now; the early key must not have gone
  // into it.
  expect(await notes(page).first().textContent()).not.toContain('?');
  await page.locator('.ql-editor:focus').waitFor();
  await page.keyboard.type('!');
  expect(await page.locator('.ql-editor').textContent()).toBe('Note 11?!');
});

it('writes what is typed for a note that is still loading where it was clicked, or at its end, and in no other', async () => {
  const faults = new Faults();
  const { page, user } = await openDrive({ intercept: faults.intercept });
  // addNote returns a function that reads the note's stored content, which the polls below call
  // again and again.
  const rich = await addNote(
    user,
    'rich',
    '<p>rich</p><table><tr><td>middle</td></tr></table><p>end</p>',
  );
  const markdown = await addNote(user, 'markdown', 'markdown\nmiddle\nend', NoteType.markdown);
  // The latest opens by itself.
  const other = await addNote(user, 'other', '<p>other</p>');
  await goToNotes(page);
  const open = async (name: string) => {
    await notes(page).filter({ hasText: name }).click();
    await page.getByRole('option', { name, selected: true }).waitFor();
  };
  // Call it while NoteDetail is held: it waits for the loading status, which might otherwise be
  // gone before it is seen. It returns with the note still loading.
  const clickAhead = async (name: string, x: number, y: number) => {
    await notes(page).filter({ hasText: name }).click();
    await page.locator('.note-editors').getByRole('status').waitFor();
    await page.mouse.click(x, y);
  };
  // Its editor has yet to be made.
  const letCome = faults.hold('NoteDetail');
  // The corner of a button, so a spot outside the text. What is typed after a click there belongs
  // at the note's end.
  const { x: right, y: head } = (await button(page, '已保存').boundingBox())!;
  await clickAhead('markdown', right, head);
  await page.keyboard.type('0');
  letCome();
  await expect.poll(markdown, patiently).toBe('markdown\nmiddle\nend0');

  // The expected texts add up both passes: "1", a line break and "2" are typed ahead behind
  // "middle", "3" follows once the note is there, and "4" goes to the end. The markdown note ends
  // in "04" because of the "0" typed above.
  const texts = [
    {
      name: 'rich',
      line: '.ql-editor td',
      stored: rich,
      text: '<p>rich</p><table><tbody><tr><td>middle1<br>23</td></tr></tbody></table><p>end4</p>',
    },
    {
      name: 'markdown',
      line: '.CodeMirror-line',
      stored: markdown,
      text: 'markdown\nmiddle1\n23\nend04',
    },
  ];
  for (const { name, line, stored, text } of texts) {
    await open(name);
    // Measured while the note is open, since its lines have no place on screen during loading.
    // Then the other note is opened, so that this one must load again.
    const { x, y, width, height } = (await page
      .locator(line, { hasText: 'middle' })
      .boundingBox())!;
    await open('other');
    for (const [left, top, ahead, behind] of [
      [x + width - 20, y + height / 2, '1\n2', '3'],
      [right, head, '4', ''],
    ] as const) {
      let answer = faults.hold('NoteDetail');
      await clickAhead(name, left, top);
      await page.keyboard.type(ahead);
      answer();
      await page.getByRole('option', { name, selected: true }).waitFor();
      await page.locator('.note-editors :is(.ql-editor, .CodeMirror textarea):focus').waitFor();
      await page.keyboard.type(behind);
      await page.keyboard.press('Control+s');
      await button(page, '已保存').waitFor();
      // Now the note is left again before it has loaded. "late" must reach the note it was typed
      // for, not the one clicked afterwards.
      answer = faults.hold('NoteDetail');
      await clickAhead('other', left, top);
      await page.keyboard.type('late');
      await notes(page).filter({ hasText: name }).click();
      answer();
      await open('other');
    }
    await expect.poll(stored).toBe(text);
  }
  // Two notes with two places each make four abandoned loads, and each has added a paragraph of
  // its own.
  expect(await other()).toBe(`<p>other</p>${'<p>late</p>'.repeat(4)}`);

  const answer = faults.hold('NoteDetail');
  await clickAhead('rich', right, head);
  await page.keyboard.type('before a reload');
  await page.evaluate('location.reload()');
  answer();
  // The text was typed for a note not yet loaded when the page reloaded, and must still arrive.
  // Its spaces are stored as non-breaking ones.
  await expect.poll(rich).toContain('before&nbsp;a&nbsp;reload');
});

it('goes on in a new note with what is typed for one that fails to load', async () => {
  const faults = new Faults();
  const drive = await openDrive({ intercept: faults.intercept });
  const { page, user } = drive;
  await addNote(user, 'gone', '<p>gone</p>');
  await addNote(user, 'open', '<p>open</p>');
  await goToNotes(page);
  await page.locator('.ql-editor').getByText('open').waitFor();
  const letFail = faults.hold('NoteDetail');
  await notes(page).filter({ hasText: 'gone' }).click();
  await page.locator('.note-editors').getByRole('status').waitFor();
  await page.locator('.ql-editor').click({ force: true });
  await page.keyboard.type('typed');
  const { items } = await user.command('NotePageListGet', {});
  // The newest note is listed first, so index 1 is "gone". It is deleted while its load is held,
  // and so the load fails once let go.
  await user.command('NoteDelete', { note_ids: [items![1]!.note_basic_info!.note_id!] });
  letFail();
  // These keys fall into the moment of failure. All three pieces must end up in one new note, in
  // order, with "open" untouched.
  await page.keyboard.type(' without a pause');
  await page.getByText('输入的内容已另存为新笔记').waitFor();
  await page.keyboard.type(', and on');
  await page.keyboard.press('Control+s');
  await expect
    .poll(() => storedTexts(drive), patiently)
    .toEqual(['typed without a pause, and on', 'open']);
});

/**
 * Asks what lies on top at a point 20 pixels in from the item's corner. An item scrolled away or
 * covered doesn't contain it. With its top at -30 the point is at -10, outside the window, where
 * elementFromPoint gives null and contains answers false.
 */
function isInSight(element: Locator): Promise<boolean> {
  return element.evaluate((item) => {
    const { left, top } = item.getBoundingClientRect();
    return item.contains(document.elementFromPoint(left + 20, top + 20));
  });
}

it('goes on after a crash with unsaved text, also when another view opens the note first', async () => {
  const faults = new Faults();
  const drive = await openDrive({ intercept: faults.intercept });
  const { page } = drive;
  await goToNotes(page);
  await writeNew(page, 'Trip');
  await writeNew(page, 'Bread');
  await page.keyboard.press('Control+s');
  await expect.poll(() => storedTexts(drive), patiently).toEqual(['Bread', 'Trip']);
  // With saves refused, the new words exist only in the page and its local draft, which is what
  // the crash has to leave behind.
  faults.plan('NoteModify', refused, Infinity);
  await notes(page).filter({ hasText: 'Trip' }).click();
  await page.locator('.ql-editor').getByText('Trip').waitFor();
  await write(page, ' to the sea');
  // The draft must be written before the crash, or there would be nothing to recover. The pattern
  // allows for whatever stands for a space between the words.
  await expect.poll(() => draftsIn(page), patiently).toMatch(/to.+the.+sea/);

  const { page: later } = await crash(drive);
  await later.getByPlaceholder('搜索全部').fill('Trip');
  await later.keyboard.press('Enter');
  // The search result shows the note before the editor does; the draft must survive that and turn
  // up after the edit button.
  await later.locator('.lazy_person-search-list').getByText('Trip').first().click();
  await button(later, '编辑').click();
  await later.locator('.ql-editor').getByText('Trip to the sea').waitFor();
  faults.clear();
  await write(later, ' at noon');
  await later.keyboard.press('Control+s');
  await expect
    .poll(() => storedTexts(drive), patiently)
    .toEqual(['Trip to the sea at noon', 'Bread']);
});

/**
 * Reads the contents of all drafts from the page's IndexedDB, joined by commas. The database is
 * found by a part of its name and opened without a version, which takes the existing one. It is
 * closed again because an open connection can block a later upgrade or deletion.
 */
function draftsIn(page: Page): Promise<string> {
  return page.evaluate(`(async () => {
    const answer = (request) => new Promise((resolve) => (request.onsuccess = () => resolve(request.result)));
    const found = (await indexedDB.databases()).find(({ name }) => name.includes('notedrafts'));
    const database = await answer(indexedDB.open(found.name));
    const rows = await answer(database.transaction('drafts').objectStore('drafts').getAll());
    database.close();
    return rows.map((row) => row.content).join();
  })()`);
}

/**
 * Lets an error pass only if its message speaks of something closed; others are thrown on and fail
 * the test.
 */
function closedMeanwhile(error: Error): void {
  if (!error.message.includes('closed')) throw error;
}
