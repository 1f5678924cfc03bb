/*
 * Walks through the views that gather files by kind rather than by folder: documents, videos,
 * pictures, photos by day, and groups of pictures. Each test puts its files into a new drive and
 * assigns the shared `page`, which the helpers read when called. Most steps go through the
 * keyboard, so they build on the focus and selection that the step before left behind, and cannot
 * be reordered freely. Changes made in one view are then looked for in the others.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { picture } from '@service/seed/contents';
import {
  accessibilityFaults,
  itemNamed,
  namesOnScreen,
  openDrive,
  writeTree,
  type TestDesktop,
} from './harness';

let page: Page;

/**
 * Limited to the side bar, since the same words also occur as headings and tabs.
 */
const open = (name: string) =>
  page.locator('.layout-aside').getByText(name, { exact: true }).click();
/**
 * Polls because lists change some time after the action that causes it; the order of the names
 * counts too.
 */
const expectNames = (...names: string[]) => expect.poll(() => namesOnScreen(page)).toEqual(names);
const choose = (name: string) => page.getByRole('menuitem', { name, exact: true }).click();
const told = (text: string) => page.getByText(text, { exact: true }).waitFor();

/**
 * Keys go one by one to whatever has the focus, so the caller must know where that is.
 */
async function press(...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

async function addPicture(
  { service, user }: TestDesktop,
  name: string,
  taken: Date,
  order: number,
) {
  // The width depends on `order`, 41 pixels for 1 and 42 for 2, so the pictures of one test differ
  // in content. The time goes into both the details and `modified`, so that the two agree.
  const content = await picture('png', 40 + order, 30, ['#93c5fd', '#d8b4fe']);
  const file = service.addFile(user.mainFolder, name, content);
  service.store.database
    .prepare('UPDATE files SET details = ?, modified = ? WHERE id = ?')
    .run(JSON.stringify({ take_time: taken.getTime() }), taken.getTime(), file.id);
}

it('lists documents by kind, videos, and pictures by day, all by keyboard', async () => {
  ({ page } = await openDrive({
    async fill(desktop) {
      const { service, user } = desktop;
      const work = await user.command('DiskDirCreate', {
        pdir_key: user.mainFolder,
        dir_name: 'W',
      });
      service.addFile(work.dir_key!, 'b.docx', 30);
      service.addFile(work.dir_key!, 'film.mp4', 30);
      service.addFile(user.mainFolder, 'a.docx', 20);
      service.addFile(user.mainFolder, 'c.pdf', 10);
      // Months count from 0, so 4 is May. The first two pictures are one minute apart but on
      // different days, while late.png and early.png lie at the two ends of the same day.
      await addPicture(desktop, 'dawn.png', new Date(2024, 4, 2, 0, 0), 1);
      await addPicture(desktop, 'late.png', new Date(2024, 4, 1, 23, 59), 2);
      await addPicture(desktop, 'early.png', new Date(2024, 4, 1, 0, 0), 3);
      await addPicture(desktop, 'old.png', new Date(2023, 0, 9, 12, 0), 4);
    },
  }));

  await open('文档');
  await expectNames('b.docx', 'a.docx', 'c.pdf');
  // The list was not in order of names before, so the effect of this press can be seen.
  await page.getByRole('button', { name: '名称' }).press('Enter');
  await expectNames('a.docx', 'b.docx', 'c.pdf');
  await page.getByRole('tab', { name: '全部文档' }).press('ArrowRight');
  await expectNames('a.docx', 'b.docx');
  expect(await accessibilityFaults(page)).toEqual([]);
  await press('ArrowRight');
  await told('暂无文档');
  await press('ArrowRight', 'ArrowRight');
  await expectNames('c.pdf');

  // What is renamed among one kind is so among all.
  await page.getByRole('listbox').press('Home');
  await press('F2');
  await page.getByRole('textbox', { name: '重命名' }).fill('d.pdf');
  await press('Enter');
  await told('重命名成功');
  await page.getByRole('tab', { name: '全部文档' }).click();
  await expectNames('a.docx', 'b.docx', 'd.pdf');

  // With another ending it is no document any more.
  await page.getByRole('listbox').press('End');
  await press('F2');
  await page.getByRole('textbox', { name: '重命名' }).fill('d.mp4');
  await press('Enter');
  await expectNames('a.docx', 'b.docx');

  await open('视频');
  // The kind follows the ending of the name: what began as c.pdf now counts as a video.
  await expect.poll(async () => (await namesOnScreen(page)).sort()).toEqual(['d.mp4', 'film.mp4']);

  await open('图片');
  await expectNames('dawn.png', 'late.png', 'early.png', 'old.png');

  await open('照片');
  const days = () => page.locator('.timeline time').allInnerTexts();
  const selected = () =>
    page
      .getByRole('option', { selected: true })
      .evaluateAll((all) => all.map((tile) => tile.ariaLabel));
  await expect.poll(days).toEqual(['02\n2024-05', '01\n2024-05', '09\n2023-01']);
  expect(await page.getByRole('option').first().getAttribute('aria-description')).toBe(
    '2024-05-02',
  );
  // From dawn.png, alone on its day, down leads to late.png and right to early.png. Up then
  // returns to dawn.png, and two steps down with Shift reach old.png, so the range takes in all
  // four.
  await page.getByRole('listbox').press('Home');
  await press('ArrowDown', 'ArrowRight');
  await expect.poll(selected).toEqual(['early.png']);
  await press('ArrowUp', 'Shift+ArrowDown', 'Shift+ArrowDown');
  await expect.poll(selected).toEqual(['dawn.png', 'late.png', 'early.png', 'old.png']);
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.getByRole('heading', { name: '照片' }).click();
  await expect.poll(selected).toEqual([]);

  // The last picture of a day takes the day along, and leaves the other views too.
  await page.getByRole('listbox').press('Home');
  await press('Shift+F10');
  await choose('删除');
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).press('Enter');
  await expect.poll(days).toEqual(['01\n2024-05', '09\n2023-01']);
  await open('图片');
  await expectNames('late.png', 'early.png', 'old.png');
});

it('leads to the oldest of many pictures in one go, and shows new ones without moving the view', async () => {
  // More than the 100 that the list holds at first, so that the drag below has something left to
  // load.
  const count = 420;
  const drive = await openDrive({
    async fill(desktop) {
      const { service, user } = desktop;
      const content = await picture('png', 40, 30, ['#93c5fd', '#d8b4fe']);
      for (let day = 0; day < count; day++) {
        const { id } = service.addFile(user.mainFolder, `${day}.png`, content);
        // Each picture is one day older than the one before: 0.png is of 1 January 2020, 419.png
        // of 8 November 2018.
        const time = Date.UTC(2020, 0, 1) - day * 24 * 3_600_000;
        const change = 'UPDATE files SET details = ?, taken = ?, modified = ? WHERE id = ?';
        const details = JSON.stringify({ take_time: time });
        service.store.database.prepare(change).run(details, time, time, id);
      }
    },
  });
  ({ page } = drive);
  const list = page.getByRole('listbox');
  // `aria-setsize` gives the size of the whole list, including items that are not in the page at
  // the moment.
  const listed = () => page.getByRole('option').first().getAttribute('aria-setsize');
  await open('图片');
  await itemNamed(page, '0.png').waitFor();
  expect(await listed()).toBe('100');
  const { x, y, width, height } = (await list.boundingBox())!;
  // Four pixels from the right edge lies the scroll bar, gripped near its top. The drag ends 50
  // pixels below the list, which takes the view to the very end, and the button stays down until
  // all 420 are listed.
  await page.mouse.move(x + width - 4, y + 8);
  await page.mouse.down();
  await page.mouse.move(x + width - 4, y + height + 50, { steps: 5 });
  await expect.poll(listed).toBe(String(count));
  await page.mouse.up();

  await open('照片');
  await page.getByRole('option', { name: '0.png' }).first().waitFor();
  await list.press('End');
  const oldest = page.getByRole('option', { name: `${count - 1}.png` });
  await expect.poll(() => oldest.getAttribute('aria-selected')).toBe('true');
  // Kept for comparison: the new picture is inserted far above, and the oldest must still stand at
  // exactly this place.
  const place = await oldest.boundingBox();
  const folder = join(drive.dataFolder, 'camera');
  writeTree(folder, { 'new.png': await picture('png', 50, 30, ['#93c5fd', '#d8b4fe']) });
  // This start passes the file to the running client and ends; the upload is then confirmed in the
  // window already open.
  await (
    await drive.start({ args: ['menushell', join(folder, 'new.png')] })
  ).ended;
  await page.getByRole('button', { name: '开始上传' }).click();
  await expect.poll(listed).toBe(String(count + 1));
  await expect.poll(() => oldest.boundingBox()).toEqual(place);
  await list.press('Home');
  await page.getByRole('option', { name: 'new.png', selected: true }).waitFor();
});

it('sorts pictures into a group: create, rename, move into, cover, delete', async () => {
  const drive = await openDrive({
    async fill(desktop) {
      for (const day of [1, 2, 3])
        await addPicture(desktop, `${day}.png`, new Date(2024, 4, day), day);
    },
  });
  ({ page } = drive);
  const tiles = () => page.locator('[data-group]').allTextContents();
  const expectTiles = (...texts: string[]) => expect.poll(tiles).toEqual(texts);
  const tile = (name: string) => page.getByRole('button', { name });
  // Asks the service rather than the screen. Index 1 is the group made here, as the service lists
  // 未分组 first.
  const cover = async () => (await drive.user.command('LibGetPicGroup', {})).groups![1]!.file_item;

  await open('图片');
  await expectNames('3.png', '2.png', '1.png');
  await page.getByRole('tab', { name: '全部图片' }).press('ArrowRight');
  await expectTiles('未分组（3）');

  // A refused name stays in its field.
  await press('Tab', 'Enter');
  const name = page.getByRole('textbox', { name: '新分组的名称' });
  await name.fill('未分组');
  await press('Enter');
  await told('已存在同名分组');
  await name.fill('Trip');
  await press('Enter');
  await expectTiles('Trip（0）', '未分组（3）');

  // Escape discards the "x". At the second F2 the typed letters replace the whole former name, so
  // the result is "Sea" and not "TripSea".
  await press('F2', 'x', 'Escape', 'F2', 'S', 'e', 'a', 'Enter');
  await expectTiles('Sea（0）', '未分组（3）');
  expect(await accessibilityFaults(page)).toEqual([]);
  await press('Enter');
  await told('暂无图片');
  await press('Backspace');
  // The new group stood first when it was made; once the list is shown again, it comes after 未分组.
  await expectTiles('未分组（3）', 'Sea（0）');

  await press('ArrowLeft', 'Enter');
  await expectNames('3.png', '2.png', '1.png');
  await press('Home', 'Shift+ArrowDown', 'Shift+F10');
  await choose('更改分组');
  await page.getByRole('radio', { name: '未分组', checked: true }).waitFor();
  // The group that already holds the pictures is refused and the dialog stays open, so the next
  // keys can pick another.
  await press('Enter');
  await told('选择了相同的分组');
  expect(await accessibilityFaults(page)).toEqual([]);
  await press('ArrowDown', 'Enter');
  await told('更改分组成功');
  await expectNames('1.png');
  await press('Backspace');
  await expectTiles('未分组（1）', 'Sea（2）');
  // Nobody has chosen a cover yet. That it is 2.png makes the later choice of 3.png a real change.
  expect((await cover())?.filename).toBe('2.png');

  await press('ArrowRight', 'Shift+F10');
  await choose('更改封面');
  await page.getByRole('radio', { name: '2.png', checked: true }).press('ArrowLeft');
  expect(await accessibilityFaults(page)).toEqual([]);
  await press('Enter');
  await told('设置封面成功');
  const chosen = await cover();
  expect(chosen?.filename).toBe('3.png');
  await expect
    .poll(() => tile('Sea').locator('img').getAttribute('src'))
    .toContain(chosen!.ext_info!.thumb_url);

  await tile('Sea').click();
  await expectNames('3.png', '2.png');
  await itemNamed(page, '2.png').click({ button: 'right' });
  await choose('设置为封面');
  await expect.poll(async () => (await cover())?.filename).toBe('2.png');

  // Two ways lead back from inside a group: its tab, although that is already selected, and the
  // back button.
  await page.getByRole('tab', { name: '图片分组', selected: true }).click();
  await tile('Sea').click();
  await page.getByRole('button', { name: '返回' }).click();
  await tile('Sea').click({ button: 'right' });
  await choose('删除');
  await told('确定要删除这个分组吗？');
  await press('Enter');
  // Deleting the group keeps its pictures: the two from Sea join 1.png again, which makes three.
  await expectTiles('未分组（3）');
  await tile('未分组').click();
  await expectNames('3.png', '2.png', '1.png');
});
