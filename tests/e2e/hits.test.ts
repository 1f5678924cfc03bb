/*
 * Drives the search over the whole drive with repeated names and long lists, and checks that hits
 * behave as separate items. Each test fills its own drive through `openDrive`, searches by the
 * field at the top and then acts on the rows with mouse and keyboard. The first test ends with the
 * service's own listing, so a move counts only if it arrived there. The second follows the count
 * of selected items, which also covers rows far from the pointer.
 */
import { expect, it } from 'vitest';
import { button, chooseFromMenu, goTo, itemNamed, namesOnScreen, openDrive } from './harness';

/**
 * Playwright clicks the centre of an element unless told otherwise; this offset is measured from
 * the row's top left corner.
 */
const beside = { position: { x: 500, y: 10 } };

it('tells items of one name apart, moves hits of two folders together, and finds one in a long folder', async () => {
  const { page, user } = await openDrive({
    async fill({ service, user }) {
      const folder = { pdir_key: user.mainFolder, dir_name: 'Work' };
      const work = (await user.command('DiskDirCreate', folder)).dir_key!;
      service.store.transaction(() => {
        for (let number = 1001; number <= 4000; number += 1) {
          service.addFile(work, `f${number}.txt`);
        }
        service.addFile(work, 'plan.txt');
        service.addFile(user.mainFolder, 'plan.txt');
        service.addFile(user.mainFolder, 'letter.txt');
        // Files added within the same millisecond would tie; adding the id gives them different
        // times of change, rising with the id.
        service.store.database.prepare('UPDATE files SET modified = created + id').run();
      });
    },
  });
  await goTo(page, '文档');
  const paths = async () => (await page.getByTitle(/^全部/).allTextContents()).sort();
  await expect.poll(paths).toEqual(['全部', '全部/Work']);

  const search = page.getByPlaceholder('搜索全部');
  await search.fill('f3777');
  await search.press('Enter');
  await chooseFromMenu(page, 'f3777.txt', '跳转到目录');
  await page.getByRole('navigation').getByText('Work').waitFor();
  const found = itemNamed(page, 'f3777.txt');
  await expect.poll(() => found.getAttribute('aria-selected')).toBe('true');
  // Being selected is not enough: the row must also have been scrolled into the window, though
  // 2776 names of the folder sort before it.
  expect(await found.evaluate((row) => row.getBoundingClientRect().bottom < innerHeight)).toBe(
    true,
  );

  await search.fill('plan');
  await search.press('Enter');
  await expect.poll(() => namesOnScreen(page)).toEqual(['plan.txt', 'plan.txt']);
  await page.getByRole('option').first().click(beside);
  await page
    .getByRole('option')
    .last()
    .click({ ...beside, modifiers: ['Control'] });
  await page
    .getByRole('option')
    .first()
    .click({ ...beside, button: 'right' });
  await page.getByRole('menuitem', { name: '移动到', exact: true }).click();
  await page.getByRole('dialog').waitFor();
  await button(page, '确定').click();
  await page.getByText('移动成功').waitFor();
  // They match where they are now, too.
  const hits = async () => (await namesOnScreen(page)).sort();
  await expect.poll(hits).toEqual(['plan(1).txt', 'plan.txt']);
  // Both files were called plan.txt, so one of them had to take another name in the shared folder.
  // letter.txt was no hit and stays as it was.
  const listing = { dir_list: [{ dir_key: user.mainFolder }] };
  const { file_list } = (await user.command('DiskDirBatchList', listing)).dir_list![0]!;
  expect(file_list!.map(({ filename }) => filename).sort()).toEqual([
    'letter.txt',
    'plan(1).txt',
    'plan.txt',
  ]);
});

it('selects by a rectangle only what that covers, whatever was selected far away', async () => {
  const { page } = await openDrive({
    fill({ service, user }) {
      for (let number = 0; number < 200; number += 1) {
        service.addFile(user.mainFolder, `letter ${number}.txt`);
      }
    },
  });
  const search = page.getByPlaceholder('搜索全部');
  await search.fill('letter');
  await search.press('Enter');
  await page.getByRole('option').first().click(beside);
  await page.keyboard.press('Control+a');
  const count = page.getByText(/^已选择 \d+ 项$/);
  await expect.poll(() => count.textContent()).toBe('已选择 200 项');
  const { x, y, height } = (await page.getByRole('option').nth(2).boundingBox())!;
  // The drag begins in the third row and ends halfway down the fourth, so it covers two. The other
  // 198 that Control+a selected must drop out.
  await page.mouse.move(x + 600, y + 5);
  await page.mouse.down();
  await page.mouse.move(x + 630, y + height, { steps: 3 });
  await page.mouse.move(x + 660, y + 1.5 * height);
  await page.mouse.up();
  await expect.poll(() => count.textContent()).toBe('已选择 2 项');
});
