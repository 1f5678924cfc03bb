/*
 * Runs the note view as an old browser gets it: first the notice, then the older editor in a frame
 * that the test puts in itself. What is typed or pasted there is compared with the notes that the
 * service holds, across a plain save, a save overtaken by more typing and a save on leaving the
 * view.
 */
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { addNote } from '../samples/notes';
import { namedService, openDrive } from './harness';

/**
 * The no-break space and the checked box must come back from the editor as they were; only the
 * typed text may differ.
 */
const STORED = '<p>采购&nbsp;清单</p><p><input type="checkbox" checked="true">面包</p>';

/** The view of old browsers places no editor by itself. */
async function placeEditor(page: Page) {
  await page.evaluate(() => {
    const frame = document.createElement('iframe');
    Object.assign(frame, { id: '_zyvo_note_editor', src: '/noteview/index.html' });
    frame.style.height = '60%';
    document.querySelector('.old-browser')!.before(frame);
  });
  const editor = page.frameLocator('#_zyvo_note_editor');
  const save = editor.locator('.editor-ico-save');
  await save.waitFor({ state: 'attached' });
  // The text lies in a frame within the editor's frame, hence the two steps.
  return { save, text: editor.frameLocator('.editor-area').locator('body') };
}

it('shows old browsers a notice, and saves what is written in the older editor', async () => {
  const faults = new Faults();
  const { page, user } = await openDrive({
    ...(await namedService()),
    intercept: faults.intercept,
  });
  const stored = await addNote(user, '采购清单', STORED);
  const noteList = async () => (await user.command('NotePageListGet', {})).items!;
  // With this global the page takes the browser for an old one, so it has to be there before the
  // notes are opened.
  await page.evaluate('window.ActiveXObject = Object');
  // The view's saves from time to time could come in between.
  await page.evaluate('window.setInterval = () => 0');
  await page.getByText('笔记', { exact: true }).click();
  await page.getByText('您的浏览器版本比较低，笔记无法正常显示').waitFor();

  const { save, text } = await placeEditor(page);
  await page.locator('.old-browser').click({ button: 'right' });
  await page.getByText('刷新', { exact: true }).click();
  await text.getByText('面包').click();
  await page.keyboard.press('End');
  await page.keyboard.type(' <b>');
  await save.click();
  await expect.poll(() => save.textContent()).toBe('已保存');
  expect(await stored()).toBe(STORED.replace('面包', '面包 &lt;b&gt;'));

  // The first save is still on its way when the user writes on.
  await page.getByRole('button', { name: '新建笔记' }).click();
  await text.click();
  await page.keyboard.type('one');
  // The request that adds the note is held, so ' two' is typed while the service has not yet
  // answered for the note.
  const letAdd = faults.hold('NoteAdd');
  await page.keyboard.press('Control+s');
  await page.keyboard.type(' two');
  letAdd();
  await expect.poll(noteList).toHaveLength(2);
  // The finished save covers 'one' only, so the button must offer saving again instead of
  // reporting all as saved.
  await expect.poll(() => save.textContent()).toBe('保存');
  await page.keyboard.type(' three');
  const picture = await sharp({ create: { width: 8, height: 6, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  await text.evaluate((body, content) => {
    const bytes = Uint8Array.from(atob(content), (sign) => sign.charCodeAt(0));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([bytes], 'x.png', { type: 'image/png' }));
    const init = { clipboardData, bubbles: true, cancelable: true };
    body.dispatchEvent(new ClipboardEvent('paste', init));
  }, picture.toString('base64'));
  await text.locator('img').waitFor();

  // Leaving the view saves the rest.
  await page.getByText('最近', { exact: true }).click();
  const [added] = await noteList();
  const { note_id } = added!.note_basic_info!;
  const content = async () =>
    (await user.command('NoteDetail', { note_id })).item!.item_htmltext!.note_html_content!;
  await expect.poll(content).toMatch(/^(<p>)?one.two.three<img src="[^"]*\/notepic\/\w+"/);
  // Still two notes: the later saves must change the added note and not add another.
  expect(await noteList()).toHaveLength(2);
  const address = /src="([^"]+)"/.exec(await content())![1]!;
  const kept = await page.request.get(address.replace('zyvo.localhost', '127.0.0.1'));
  expect(await kept.body()).toEqual(picture);
});
