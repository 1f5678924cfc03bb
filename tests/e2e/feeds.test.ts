/*
 * Follows files through the lists that the client builds from them: recent activity, libraries,
 * search and recycle bin. The first test takes one upload through deletion, restoring and final
 * deletion, and checks the cloud along with the screen. The second fills the drive with a large
 * batch and some single files and works through long lists mainly by keyboard. Each step relies on
 * the selection and the view that the step before it left.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { ActivityAction } from '@service/store/activity';
import {
  accessibilityFaults,
  button,
  cloudTree,
  dropPaths,
  goTo,
  itemNamed,
  namesOnScreen,
  openDrive,
  writeTree,
} from './harness';

/**
 * A point in the row to the right of the name. A click there selects the item so that the buttons
 * apply to it, whereas a click on the name itself tries to open it.
 */
const besideName = { position: { x: 500, y: 26 } };

/**
 * The names on screen are sorted before they are compared, so the expected ones have to be given
 * in sorted order.
 */
const expectNames = (page: Page, names: string[]) =>
  expect.poll(async () => (await namesOnScreen(page)).sort()).toEqual(names);

async function searchFor(page: Page, keyword: string): Promise<void> {
  await page.getByPlaceholder('搜索全部').fill(keyword);
  await page.keyboard.press('Enter');
}

async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

/** Opens the menu of the item that has the keyboard, and walks to the entry. */
async function chooseByKeys(page: Page, entry: string): Promise<void> {
  await press(page, 'Shift+F10');
  // Pressing a key on the entry first moves the focus to it, so no arrow keys need to be counted.
  await page.getByRole('menuitem', { name: entry, exact: true }).press('Enter');
}

it('finds an upload in the activity, its library and the search; deletes it, restores it, and deletes it for ever', async () => {
  const home = mkdtempSync(join(tmpdir(), 'feeds-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  writeTree(home, { 'camp & co.txt': 'We meet at the <b>lighthouse</b> at noon.' });
  const name = 'camp & co.txt';
  const { page, service, user } = await openDrive();
  const inCloud = () => Object.keys(cloudTree(service, user.mainFolder));

  await goTo(page, '最近');
  await page.getByText('最近为空').waitFor();
  await goTo(page, '全部');
  await page.getByText('暂无文件').waitFor();
  await dropPaths(page, [join(home, name)]);
  await expectNames(page, [name]);

  await goTo(page, '最近');
  await page.getByRole('group', { name: '今天' }).getByText('上传').waitFor();
  await expectNames(page, [name]);
  expect(await accessibilityFaults(page)).toEqual([]);
  await goTo(page, '文档');
  await page.getByText('共1项').waitFor();
  await expectNames(page, [name]);

  await searchFor(page, 'AMP');
  // AMP has to match inside camp whatever the case, and exactly once. If the name were escaped
  // before the search, its & sign would turn into &amp; and give a second match.
  await expect.poll(() => page.locator('em.txt-key').allTextContents()).toEqual(['amp']);
  await expectNames(page, [name]);
  // This keyword occurs in the text of the file and not in its name. The tags must be found and
  // shown as plain characters.
  await searchFor(page, '<b>light');
  await page.getByText('We meet at the <b>lighthouse</b> at noon.').waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  await press(page, 'ArrowDown', 'ArrowDown');
  await chooseByKeys(page, '删除');
  await button(page, '确定').press('Enter');
  await page.getByText('抱歉，未找到匹配文件').waitFor();
  expect(inCloud()).toEqual([]);

  await goTo(page, '回收站');
  // A deleted file does not open; a click on its name brings a notice that has to be dismissed.
  await itemNamed(page, name).getByText(name).click();
  await button(page, '知道了').click();
  expect(await accessibilityFaults(page)).toEqual([]);
  // Puts the keyboard back on the first item of the list, where the menu is opened next.
  await page.getByRole('listbox').press('Home');
  await chooseByKeys(page, '还原');
  await page.getByText('回收站为空').waitFor();
  expect(inCloud()).toEqual([name]);
  await goTo(page, '文档');
  await page.getByText('共1项').waitFor();

  await goTo(page, '最近');
  await page.getByRole('group', { name: '今天' }).getByRole('option').click(besideName);
  await button(page, '删除').click();
  await button(page, '确定').click();
  await page.getByText('最近为空').waitFor();
  await goTo(page, '回收站');
  await itemNamed(page, name).click(besideName);
  await button(page, '永久删除').click();
  await button(page, '确定').click();
  await page.getByText('已永久删除1个文件').waitFor();
  await page.getByText('回收站为空').waitFor();
  // Asks the service as well, since an empty screen alone would not prove that the file is gone
  // for good.
  expect(await user.command('DiskRecycleList', {})).toMatchObject({ file_list: [] });
  expect(inCloud()).toEqual([]);
});

it('is used by keyboard: more of a day, a new name, a whole group, and further hits', async () => {
  const { page, service, user } = await openDrive({
    fill({ service, user }) {
      const add = (name: string, batch?: string) => {
        const { id } = service.addFile(user.mainFolder, name);
        service.store.activity.add(
          Number(user.tickets.uin),
          ActivityAction.uploaded,
          { file: id },
          batch,
        );
      };
      service.store.transaction(() => {
        // These 120 share a batch, so they show up as one group in the activity; the 21 single
        // files added after them get an entry each.
        for (let number = 1; number <= 120; number += 1) add(`part ${number}.bin`, 'parts');
        for (let number = 1; number <= 21; number += 1) add(`single ${number}.bin`);
      });
    },
  });
  const inCloud = () => Object.keys(cloudTree(service, user.mainFolder));

  await searchFor(page, 'part');
  const hits = page.getByRole('listbox', { name: '搜索结果' });
  await hits.getByRole('option').first().waitFor();
  await press(page, 'ArrowDown');
  // End makes the list load further hits, and Control+a selects those that are listed by then.
  // Polling repeats both until all 120 are in the selection.
  const selectAllListed = async () => {
    await press(page, 'End', 'Control+a');
    return page.getByText('已选择 120 项').count();
  };
  await expect.poll(selectAllListed).toBe(1);
  // All 120 are selected, yet fewer than 100 are in the page at once, so rows out of view are not
  // kept there.
  await expect.poll(() => hits.getByRole('option').count()).toBeLessThan(100);
  // Finds the current row through the list's aria-activedescendant. A row that is not drawn has no
  // box and counts as out of view, so the check is repeated until the list has scrolled.
  const isInViewAfter = async (key: string) => {
    await press(page, key);
    const current = page.locator(`[id="${await hits.getAttribute('aria-activedescendant')}"]`);
    const box = await current.boundingBox();
    return box !== null && box.y > 0 && box.y < (await page.evaluate(() => innerHeight));
  };
  for (const key of ['Home', 'End']) await expect.poll(() => isInViewAfter(key)).toBe(true);

  await goTo(page, '最近');
  await page.getByText('查看更多').waitFor();
  // The activity runs from new to old, so the batch that was added first comes at the far end, and
  // the rest of the day has to be loaded to reach it.
  await page.getByRole('listbox').press('End');
  await press(page, 'Enter');
  await itemNamed(page, '120个文件').waitFor();
  // The next row is single 1.bin, the oldest of the single files, as the missing old name confirms
  // afterwards.
  await press(page, 'ArrowDown', 'F2');
  await page.getByLabel('重命名').fill('renamed.bin');
  await press(page, 'Enter');
  await expect.poll(inCloud).toContain('renamed.bin');
  expect(inCloud()).not.toContain('single 1.bin');

  await press(page, 'ArrowDown', 'Enter');
  await page
    .getByRole('dialog', { name: '120个文件' })
    .getByTitle('part 100.bin')
    .first()
    .waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);
  await press(page, 'Escape');
  await chooseByKeys(page, '删除');
  await button(page, '确定').press('Enter');
  // Deleting the group takes its 120 files at once and leaves 21 of 141.
  await expect.poll(() => inCloud().length).toBe(21);
  await itemNamed(page, '120个文件').waitFor({ state: 'detached' });
});
