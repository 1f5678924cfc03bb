/*
 * Takes the notes page from a failed list through loading and empty to a filled one, then its
 * dialogs, groups and recycle bin. The account starts without notes, which the empty picture
 * depends on; the samples go into the store only afterwards. A note deleted on the way is what the
 * recycle bin shows at the end.
 */
import { Faults } from '@service/faults';
import { addSampleNotes } from '@service/seed/notes';
import { addNote } from '../samples/notes';
import type { Camera } from './areas';
import { longNames, startSampleDesktop } from './sampleDesktops';

/** The notes page with its groups, dialogs and recycle bin. */
export async function takeNotes(take: Camera): Promise<void> {
  const faults = new Faults();
  const desktop = await startSampleDesktop({ intercept: faults.intercept });
  try {
    const page = await (await desktop.start()).window('app');
    const button = (name: string) => page.getByRole('button', { name, exact: true });
    // Lasts until clear(), however often the page asks again by itself.
    faults.plan('NotePageListGet', { kind: 'refuse', code: 400004 }, Infinity);
    await page.locator('nav').getByText('笔记', { exact: true }).click();
    await page.getByRole('heading', { name: '加载失败' }).waitFor();
    await take(page, 'notes-failed');
    faults.clear();
    // Set before the reload button is pressed, so that the answer cannot overtake the picture.
    const letList = faults.hold('NotePageListGet');
    await button('重新加载').click();
    await take(page, 'notes-loading');
    letList();
    await page.getByRole('heading', { name: '暂无笔记' }).waitFor();
    await take(page, 'notes-empty');

    const { service, user } = desktop;
    // Written straight to the store, past the client, which is why the page is refreshed before
    // the notes are expected.
    addSampleNotes(service.store, user.tickets.uin);
    service.store.noteGroups.add(user.tickets.uin, longNames.group);
    await addNote(user, longNames.note, `<p>${longNames.note}</p><p>搜索的入口保持不变。</p>`);
    await button('刷新').click();
    await page.getByRole('option', { selected: true }).click({ button: 'right' });
    await take(page, 'notes');
    await page.keyboard.press('Escape');
    await page.getByRole('option', { selected: true }).click({ button: 'right' });
    await page.getByRole('menuitem', { name: '更改分组' }).click();
    await take(page, 'notes-move');
    // The note stays in its group and selected, so that the next click deletes it.
    await button('取消').click();
    await button('删除').click();
    await button('确定').click();
    await page.locator('.note-groups-head').click();
    await button('新建笔记分组').click();
    await take(page, 'notes-groups');
    await page.keyboard.press('Escape');
    await page.getByRole('group', { name: '笔记分组' }).getByText('最近删除').click();
    // The button to restore belongs to a deleted note, so its appearance tells that the bin has
    // been filled.
    await button('还原').waitFor();
    await take(page, 'notes-recycled');
  } finally {
    await desktop.remove();
  }
}
