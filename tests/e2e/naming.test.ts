/*
 * Checks that typing a name survives changes that end in the meantime, and that keys go to the
 * right place before, during and after it. The first two tests hold a move or a delete, carry on
 * in the page and release the command at a chosen point. All tests share one `Faults` object, so a
 * hold must be released within the test that sets it. The last test uses the field's context menu
 * and then the shortcuts for items.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { addTeam } from '@service/teams/testing';
import { button, cloudTree, fillDrive, itemNamed, openDrive, switchTo } from './harness';

const faults = new Faults();
const openSmallDrive = () =>
  openDrive({
    intercept: faults.intercept,
    fill: (desktop) => fillDrive(desktop, { 'Work/plan.txt': 'x', 'a.txt': 'a', 'b.txt': 'b' }),
  });
const open = (page: Page, name: string) => itemNamed(page, name).getByTitle(name).click();
/**
 * Clicks the row beside the name, 400 pixels in, because a click on the name itself opens the
 * item, as `open` does.
 */
const select = (page: Page, name: string) =>
  itemNamed(page, name).click({ position: { x: 400, y: 26 } });

it('lets a name be typed to its end, though the item or its folder has gone meanwhile', async () => {
  const { page, service, user } = await openSmallDrive();
  const { keyboard } = page;
  const names = () => Object.keys(cloudTree(service, user.mainFolder)).sort();

  /** The change ends after the first keys. */
  async function rename(item: string, name: string, letChange: () => void, said: string) {
    await select(page, item);
    await keyboard.press('F2');
    // The first keys replace the name before its extension: `new` is typed as `ne`, then the
    // change ends, then `w` follows.
    await keyboard.type(name.slice(0, 2));
    letChange();
    await page.getByText(said).waitFor();
    await keyboard.type(name.slice(2));
    // A list redrawn by the change could drop the field, its text or its cursor; the full
    // `new.txt` shows that none was lost.
    expect(await page.getByLabel('重命名').inputValue()).toBe(`${name}.txt`);
    await keyboard.press('Enter');
  }

  const letMove = faults.hold('DiskDirFileBatchMove');
  await select(page, 'a.txt');
  await keyboard.press('Control+X');
  await open(page, 'Work');
  await itemNamed(page, 'plan.txt').waitFor();
  await keyboard.press('Control+V');
  // Backspace goes back up while the move is still held, so `a.txt` can be renamed in the folder
  // it is about to leave.
  await keyboard.press('Backspace');
  await rename('a.txt', 'new', letMove, '移动成功');
  // The renamed file leaves this list, since by now it lies in `Work`.
  await itemNamed(page, 'new.txt').waitFor({ state: 'detached' });
  await expect.poll(names).toEqual(['Work', 'Work/new.txt', 'Work/plan.txt', 'b.txt']);

  const letDelete = faults.hold('DiskDirFileBatchDelete');
  await select(page, 'Work');
  await keyboard.press('Delete');
  await button(page.getByRole('dialog'), '确定').click();
  // The folder is entered while its deletion is held, so the rename takes place in a folder that
  // is going away.
  await open(page, 'Work');
  await rename('plan.txt', 'next', letDelete, '删除成功');
  await itemNamed(page, 'b.txt').waitFor();
  expect(names()).toEqual(['b.txt']);
});

it('leaves a team’s open folder that is deleted', async () => {
  const { page } = await openDrive({
    intercept: faults.intercept,
    fill({ service, user }) {
      const team = addTeam(service, 'design', user);
      team.addFolder('plans');
      team.addFolder('archive');
    },
  });
  await switchTo(page, 'design');
  const letDelete = faults.hold('DiskDirFileBatchDelete');
  await select(page, 'plans');
  await page.keyboard.press('Delete');
  await button(page.getByRole('dialog'), '确定').click();
  await open(page, 'plans');
  // Waits until the empty folder is really open; released earlier, the deletion would not hit an
  // open folder.
  await page.getByText('暂无文件').waitFor();
  letDelete();
  await itemNamed(page, 'archive').waitFor();
});

it('goes on with a name after the menu of its field, and hears the keys for items afterwards', async () => {
  const { page } = await openSmallDrive();
  const field = page.getByLabel('重命名');
  const choose = async (entry: string) => {
    await field.click({ button: 'right' });
    await page.getByRole('menuitem', { name: entry }).click();
  };
  await select(page, 'a.txt');
  await page.keyboard.press('F2');
  await page.keyboard.press('Control+A');
  await choose('剪切');
  await expect.poll(() => field.inputValue()).toBe('');
  // The cut took the whole of `a.txt`, so `not ` followed by the paste gives `not a.txt`.
  await page.keyboard.type('not ');
  await choose('粘贴');
  await expect.poll(() => field.inputValue()).toBe('not a.txt');
  await field.click({ button: 'right' });
  const { x, y } = (await field.boundingBox())!;
  // A click by raw coordinates lands on whatever is there while the menu is open, whereas a click
  // through the locator would first insist on reaching the field.
  await page.mouse.click(x + 20, y + 16);
  await page.keyboard.press('End');
  await page.keyboard.type('s');
  await page.keyboard.press('Enter');
  await itemNamed(page, 'not a.txts').waitFor();

  // Nothing is selected anew: the renamed item has to be selected still, and the shortcut has to
  // reach the list and no longer the field.
  await page.keyboard.press('Control+X');
  await open(page, 'Work');
  await itemNamed(page, 'plan.txt').waitFor();
  await page.keyboard.press('Control+V');
  await itemNamed(page, 'not a.txts').waitFor();
});
