/*
 * Lets the drive change while the client is looking at it, and checks what the user then sees and
 * what the next action hits. The changes go straight to the service, by commands or by adding
 * files in its store, so the page learns of them only through news from there. Some steps prompt
 * the look for news by a focus event or a dispatched action, others wait for it. Scroll position,
 * selection, drags and half-typed names have to survive the news, and a deletion may take only
 * what the user has been shown.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { ActivityAction } from '@service/store/activity';
import { addGroup } from '@service/groups/testing';
import { TeamLevel } from '@service/store/teams';
import { addTeam } from '@service/teams/testing';
import { button, cloudTree, goTo, itemNamed, namesOnScreen, openDrive, switchTo } from './harness';
import { dispatchInPage } from './harness/storeInPage';

/**
 * Right of the name, so that a single click selects the row and does not open it.
 */
const beside = { position: { x: 500, y: 10 } };

/**
 * The page takes the focus event for the user's return and asks the service for news.
 */
const comeBack = (page: Page) => page.evaluate(() => window.dispatchEvent(new Event('focus')));

it('shows in every view what another machine has changed, and keeps place and selection', async () => {
  const { page, service, user } = await openDrive({
    fill({ service, user }) {
      const names = Array.from({ length: 3000 }, (_, index) => `f${index + 1001}.txt`);
      service.store.transaction(() => {
        for (const name of names) service.addFile(user.mainFolder, name);
      });
    },
  });
  const footer = page.locator('.zv-list-footer:visible');
  // The views are opened while still empty, so that each has an outdated list to correct when the
  // test comes back to it.
  for (const [view, empty] of [
    ['图片', '暂无图片'],
    ['回收站', '回收站为空'],
    ['最近', '最近为空'],
  ] as const) {
    await goTo(page, view);
    await page.getByText(empty).waitFor();
  }
  await goTo(page, '全部');
  await itemNamed(page, 'f1001.txt').click(beside);
  const scrollOn = async () => {
    await page.keyboard.press('End');
    return namesOnScreen(page);
  };
  await expect.poll(scrollOn).toContain('f3998.txt');
  await itemNamed(page, 'f3998.txt').click(beside);

  // A row in the middle of the list.
  await page.getByRole('listbox').evaluate((list) => (list.scrollTop -= 4000));
  const isScrolled = async () => !(await namesOnScreen(page)).includes('f3998.txt');
  await expect.poll(isScrolled).toBe(true);
  // The eleventh name on the screen serves as a mark; its height in the window must not change,
  // although rows come and go above it.
  const middle = itemNamed(page, (await namesOnScreen(page))[10]!);
  const isAt = async () => Math.round((await middle.boundingBox())?.y ?? 0);
  const place = await isAt();

  // The same account on another machine.
  const { folders, files } = service.store;
  const top = folders.byKey(user.mainFolder)!.id;
  // Above the mark f1001.txt goes while a.txt and b.txt come, one row more in all. zoo.png sorts
  // to the end, so the count is 3000 - 1 + 3 = 3002.
  const file_list = [{ file_id: files.inFolder(top, 'f1001.txt')!.key }];
  await user.command('DiskDirFileBatchDelete', { file_list });
  const renamed = { file_id: files.inFolder(top, 'f3997.txt')!.key, filename: 'f3997 new.txt' };
  await user.command('DiskFileRename', renamed);
  for (const name of ['a.txt', 'b.txt', 'zoo.png']) service.addFile(user.mainFolder, name);
  await comeBack(page);
  await expect.poll(() => footer.allInnerTexts()).toEqual(['共3002项']);
  expect(await isAt()).toBe(place);
  await page.getByRole('listbox').evaluate((list) => (list.scrollTop += 4000));
  await itemNamed(page, 'f3997 new.txt').waitFor();
  // Selection belongs to the file, not to the row number, which has moved on by one.
  await expect.poll(() => page.locator('[role=option][aria-selected=true]').count()).toBe(1);
  expect(await itemNamed(page, 'f3998.txt').getAttribute('aria-selected')).toBe('true');

  // Its end stays in view when the list gets shorter.
  await page.getByRole('listbox').evaluate((list) => (list.scrollTop = list.scrollHeight));
  const last = itemNamed(page, 'zoo.png');
  const end = await last.boundingBox();
  const gone = Array.from({ length: 10 }, (_, index) => {
    return { file_id: files.inFolder(top, `f${index + 1002}.txt`)!.key };
  });
  await user.command('DiskDirFileBatchDelete', { file_list: gone });
  await comeBack(page);
  await expect.poll(() => footer.allInnerTexts()).toEqual(['共2992项']);
  expect(await last.boundingBox()).toEqual(end);

  for (const [view, name] of [
    ['图片', 'zoo.png'],
    ['回收站', 'f1001.txt'],
    ['最近', 'f3997 new.txt'],
  ] as const) {
    await goTo(page, view);
    await itemNamed(page, name).waitFor();
  }

  // So does the space that it uses.
  service.addFile(user.mainFolder, 'film.mp4', 3 * 2 ** 30);
  await goTo(page, '文档');
  await page.getByText(/^已用 3(\.\d+)? GB/).waitFor();

  // What it deletes goes from where it was seen, also from the view that is open.
  await goTo(page, '照片');
  await itemNamed(page, 'zoo.png').waitFor();
  const picture = { file_id: files.inFolder(top, 'zoo.png')!.key };
  await user.command('DiskDirFileBatchDelete', { file_list: [picture] });
  await comeBack(page);
  // The same notice may stand in a view that is open but hidden, so only the visible one counts.
  const nothing = page.getByText('暂无图片').filter({ visible: true });
  await nothing.waitFor();
  await goTo(page, '图片');
  await nothing.waitFor();
});

it('shows what another member does in the open folder and in its recent records, while the user looks on', async () => {
  // Does nothing until fill replaces it, since noah, the team and the folder exist only from then
  // on.
  let act = (_name: string): Promise<unknown> => Promise.resolve();
  const { page } = await openDrive({
    async fill({ service, user }) {
      const noah = await service.addUser('noah');
      const team = addTeam(service, 'design', user, [noah]);
      const plans = team.addFolder('plans', [[noah, TeamLevel.edit]]);
      service.store.transaction(() => {
        for (let number = 1; number <= 3000; number += 1) service.addFile(plans, `f${number}.txt`);
      });
      act = (dir_name) => noah.command('DiskDirCreate', { pdir_key: plans, dir_name }, team.head);
    },
  });
  await switchTo(page, 'design');
  await itemNamed(page, 'plans').getByTitle('plans').click();
  await itemNamed(page, 'f1.txt').waitFor();
  const records = page.getByRole('complementary', { name: '详细信息' });
  await records.getByText('最近动态').click();
  await records.getByText('暂无动态').waitFor();
  // No focus event here: the open folder and the records must follow by themselves.
  for (const name of ['drafts', 'sketches']) {
    await act(name);
    await itemNamed(page, name).waitFor();
    await records.getByText(name).waitFor();
  }
});

it('selects all of a shared folder, also what others add before and after that, and deletes as many as it says', async () => {
  let key = '';
  const { page, service } = await openDrive({
    async fill({ service, user }) {
      ({ key } = await addGroup(service, 'trip', user));
      service.store.transaction(() => {
        for (let number = 100; number < 400; number += 1) service.addFile(key, `f${number}.txt`);
      });
    },
  });
  await goTo(page, '共享组');
  await button(page, 'trip').click();
  await page.getByRole('option').first().click(beside);
  // The 300 files and these two make 302: one sorts before all the others, one after, and the test
  // does not prompt the page to look for them.
  for (const name of ['a.txt', 'z.txt']) service.addFile(key, name);
  await page.keyboard.press('Control+a');
  await page.getByText('已选择 302 项', { exact: true }).waitFor();

  for (let number = 0; number < 40; number += 1) service.addFile(key, `late ${number}.txt`);
  await page.keyboard.press('Control+a');
  // The look for news after the first "select all" may have brought them already.
  await page
    .getByText(/^已选择 342 项/)
    .first()
    .waitFor();
  await page.keyboard.press('Delete');
  await page.getByRole('dialog').getByText('共342项').waitFor();
  // This comes after the dialog has named its 342 items, so the deletion must spare it.
  service.addFile(key, 'last.txt');
  await button(page, '确定').click();
  await expect.poll(() => Object.keys(cloudTree(service, key))).toEqual(['last.txt']);
});

it('deletes of an upload that goes on elsewhere only what its row has counted', async () => {
  const faults = new Faults();
  const { page, service, user } = await openDrive({ intercept: faults.intercept });
  // Adds the file and the record of its upload together, as the view of recent items goes by the
  // records.
  const upload = (...names: string[]) => {
    for (const name of names) {
      const file = service.addFile(user.mainFolder, name).id;
      service.store.activity.add(Number(user.tickets.uin), ActivityAction.uploaded, { file });
    }
  };
  upload('plan.txt', 'a.jpg', 'b.jpg', 'c.jpg');
  await goTo(page, '最近');
  await itemNamed(page, '3张图片').click(beside);
  // The row was selected when it counted three pictures, so d.jpg and e.jpg must outlive the
  // deletion.
  upload('d.jpg', 'e.jpg');
  await button(page, '删除').click();
  await button(page, '确定').click();
  await itemNamed(page, '2张图片').waitFor();
  expect(Object.keys(cloudTree(service, user.mainFolder))).toEqual(['plan.txt', 'd.jpg', 'e.jpg']);

  // Who has seen one more in the pop means that one, too.
  upload('f.jpg');
  await itemNamed(page, '2张图片').dblclick(beside);
  await page.getByRole('dialog', { name: '3张图片' }).waitFor();
  await button(page, '收起').click();
  await itemNamed(page, '3张图片').waitFor();

  // All that is marked in the pop stays so, whatever joins it.
  upload(...Array.from({ length: 10 }, (_, number) => `f${number}.jpg`));
  await itemNamed(page, '3张图片').dblclick(beside);
  const pop = page.getByRole('dialog', { name: '13张图片' });
  await pop.waitFor();
  await page.keyboard.press('Control+a');
  // The film is there for its size: once the used space reads 3 GB, news has reached the page, and
  // g.jpg has had its chance to disturb the marks.
  service.addFile(user.mainFolder, 'film.mp4', 3 * 2 ** 30);
  upload('g.jpg');
  await comeBack(page);
  await page.getByText(/^已用 3(\.\d+)? GB/).waitFor();
  await button(pop, '删除').click();
  await button(page, '确定').click();
  await itemNamed(page, 'g.jpg').waitFor();
  expect(Object.keys(cloudTree(service, user.mainFolder))).toEqual([
    'plan.txt',
    'film.mp4',
    'g.jpg',
  ]);

  // A row that comes anew during a deletion counts in the end what is left.
  upload(...Array.from({ length: 12 }, (_, number) => `h${number}.jpg`));
  await comeBack(page);
  await itemNamed(page, '13张图片').dblclick(beside);
  await page.getByRole('checkbox', { name: '选择 h11.jpg' }).click();
  // Only h11.jpg is being deleted. While the request is held, i.jpg brings the row to 14; after
  // it, 13 are left.
  const letGo = faults.hold('DiskDirFileBatchDelete');
  await button(pop, '删除').click();
  await button(page, '确定').click();
  upload('i.jpg');
  // Sought on the page and not in pop, whose name of 13 pictures need no longer fit after the
  // upload.
  await button(page, '收起').click();
  await itemNamed(page, '14张图片').waitFor();
  letGo();
  await itemNamed(page, '13张图片').waitFor();
});

it('drags the file that was pressed into the folder under the pointer, whatever another machine adds above them', async () => {
  const { page, service, user } = await openDrive({
    async fill({ service, user }) {
      await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name: 'Target' });
      for (const name of ['a.txt', 'b.txt']) service.addFile(user.mainFolder, name);
    },
  });
  const addFolder = async (dir_name: string) => {
    await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name });
    // Makes the page take in the news at once, so that the new row appears in the middle of the
    // drag.
    await dispatchInPage(page, 'disk/catchUp', {});
  };
  await expect.poll(() => namesOnScreen(page)).toHaveLength(3);
  const [folder, first, last] = (await namesOnScreen(page)) as [string, string, string];
  const file = await itemNamed(page, last).getByTitle(last).boundingBox();
  await page.mouse.move(file!.x + 5, file!.y + 5);
  await page.mouse.down();
  // The button is down but the mouse has not moved since. The new folder pushes the rows down, so
  // another row now lies under the pointer, yet the drag must take the file that was pressed.
  await addFolder('New');
  await expect.poll(() => namesOnScreen(page)).toEqual(['New', folder, first, last]);
  const target = await itemNamed(page, folder).getByTitle(folder).boundingBox();
  await page.mouse.move(target!.x + 5, target!.y + 5, { steps: 5 });
  // Another row comes in above while the pointer rests on the target; the release without further
  // motion must still drop there.
  await addFolder('Newer');
  await page.mouse.up();
  await itemNamed(page, 'Newer').waitFor();
  await expect
    .poll(() => Object.keys(cloudTree(service, user.mainFolder)))
    .toContain(`${folder}/${last}`);
});

it('leaves a name that is being typed in its field, whatever another machine does with the item', async () => {
  const { page, service, user } = await openDrive({
    async fill({ user }) {
      for (const dir_name of ['gone', 'next', 'other']) {
        await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name });
      }
    },
  });
  const { folders } = service.store;
  const top = folders.byKey(user.mainFolder)!.id;
  const keyOf = (name: string) => folders.inFolder(top, name)!.key;
  const field = page.getByRole('textbox', { name: '重命名' });
  const beginNaming = async (name: string) => {
    await itemNamed(page, name).click(beside);
    await page.keyboard.press('F2');
    await field.waitFor();
  };

  await beginNaming('gone');
  await page.keyboard.type('fres');
  await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: keyOf('gone') }] });
  // Its appearance tells that the page has seen the deletion too, before the last letter is typed.
  await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name: 'news' });
  await comeBack(page);
  await itemNamed(page, 'news').waitFor();
  await page.keyboard.type('h');
  expect(await field.inputValue()).toBe('fresh');
  await page.keyboard.press('Enter');
  await page.getByText('文件夹不存在或已被删除').waitFor();
  await field.waitFor({ state: 'detached' });
  await expect.poll(() => namesOnScreen(page)).toEqual(['news', 'next', 'other']);

  // Neither a new place of the item nor what comes ahead of it takes the field out of view.
  await beginNaming('next');
  await page.keyboard.type('mi');
  // As zoo the folder sorts to the end, and a hundred others from a100 to a199 come in ahead of
  // it. With news and other that makes 103.
  const moved = { dir_key: keyOf('next'), dst_dir_name: 'zoo', pdir_key: user.mainFolder };
  await user.command('DiskDirAttrModify', moved);
  const names = Array.from({ length: 100 }, (_, index) => `a${index + 100}`);
  for (const dir_name of names)
    await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name });
  await comeBack(page);
  await page.getByText('共103项').filter({ visible: true }).waitFor();
  await page.keyboard.type('ne');
  expect(await field.inputValue()).toBe('mine');
  const list = (await page.getByRole('listbox').boundingBox())!;
  const { y } = (await field.boundingBox())!;
  // The top edge of the field has to lie within the list's box, so the list must have followed it
  // to its new place.
  expect(y).toBeGreaterThanOrEqual(list.y);
  expect(y).toBeLessThan(list.y + list.height);
  await page.keyboard.press('Escape');
  await field.waitFor({ state: 'detached' });
  await page.keyboard.press('End');
  // Escape drops 'mine', so the name given by the other machine stands.
  await itemNamed(page, 'zoo').waitFor();
});
