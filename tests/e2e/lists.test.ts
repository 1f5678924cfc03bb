/*
 * Drives the file list of a running client by real mouse and keyboard input and checks what the
 * user then has on screen: order, scroll position, selection, focus and the drawing of names. Each
 * test opens a drive of its own through `driveWith`, so nothing carries over between them. Much of
 * the client's work follows an action with a delay, so expectations are mostly polled or preceded
 * by a wait. Where presence in the page is not enough, the tests ask `elementFromPoint` what
 * really lies at a spot.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import {
  accessibilityFaults,
  button,
  dropPaths,
  itemNamed,
  namesOnScreen,
  openDrive,
  writeTree,
} from './harness';

/**
 * An offset from an item's own corner, far enough right to miss its name. A press on the name
 * opens the item, while one beside it selects.
 */
const beside = { position: { x: 500, y: 10 } };

/** A drive with the folder "Work" and these files. */
async function driveWith(...names: string[]) {
  const drive = await openDrive({
    async fill({ user, service }) {
      await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name: 'Work' });
      for (const name of names) service.addFile(user.mainFolder, name);
    },
  });
  // "Work" stands ahead of the files, so it is among the first rows however many names were given,
  // and its arrival shows that the list has been drawn.
  await itemNamed(drive.page, 'Work').waitFor();
  return drive;
}

it('lists every file of a long folder after a rename has moved one to its end', async () => {
  // Padding to three digits makes the order of the text that of the numbers, f001 to f250, and
  // 'zzz' sorts behind them all.
  const names = Array.from({ length: 250 }, (_, index) => `f${`${index + 1}`.padStart(3, '0')}`);
  const { page } = await driveWith(...names);
  await itemNamed(page, 'f001').click(beside);
  await page.keyboard.press('F2');
  await page.getByRole('textbox', { name: '重命名' }).fill('zzz');
  await page.keyboard.press('Enter');
  await page.getByText('重命名成功').waitFor();

  const footer = page.locator('.zv-list-footer');
  // Presses End anew at each poll, so that the poll also gets to the end of a list that grows
  // after an earlier press.
  const scrollOn = async () => {
    await page.keyboard.press('End');
    return footer.allInnerTexts();
  };
  // 250 files and the folder "Work" make 251; the renamed file must be neither lost nor counted
  // twice. The array also demands exactly one footer.
  await expect.poll(scrollOn).toEqual(['共251项']);
});

/**
 * Runs from f100 to f399. A name's number less 100 is its index here, and three digits throughout
 * keep text order equal to number order.
 */
const manyNames = Array.from({ length: 300 }, (_, index) => `f${index + 100}`);

/** Of the item in the upper left corner of the list. */
const firstInView = (page: Page) =>
  page.getByRole('listbox').evaluate((list) => {
    // Probes a point 60 pixels right of and 20 below the list's corner. With no item there, as
    // between two drawings, the result is undefined and a poll simply tries again.
    const { left, top } = list.getBoundingClientRect();
    const item = document.elementFromPoint(left + 60, top + 20)?.closest('[role=option]');
    return item?.querySelector('.zv-name')?.textContent;
  });

/**
 * The browser limits the value to what the list can scroll, and the client draws the rows for the
 * new position later, so callers must poll or wait afterwards.
 */
const scrollTo = (page: Page, top: number) =>
  page.getByRole('listbox').evaluate((list, place) => (list.scrollTop = place), top);

it('stays with an item that its new name leads far down, past all that is listed', async () => {
  const { page } = await driveWith(...manyNames);
  await itemNamed(page, 'f102').click(beside);
  await page.keyboard.press('F2');
  await page.getByRole('textbox', { name: '重命名' }).fill('f350b');
  await page.keyboard.press('Enter');
  await page.getByText('重命名成功').waitFor();
  // Joined by blanks, the names must hold the new one directly between its neighbours, which also
  // shows that the rows around its new place have been loaded.
  await expect
    .poll(async () => (await namesOnScreen(page)).join(' '))
    .toMatch(/f349 f350 f350b f351/);
  // An option can be in the page and yet be scrolled away or covered. Asking what lies at half its
  // height proves that it is seen, and `selected` that the selection went along with the new name.
  const isInSight = await page
    .getByRole('option', { name: 'f350b', selected: true })
    .evaluate((item) => {
      const { left, top, height } = item.getBoundingClientRect();
      return item.contains(document.elementFromPoint(left + 60, top + height / 2));
    });
  expect(isInSight).toBe(true);
});

it('shows what came behind many deleted items where these stood, whoever has deleted them', async () => {
  const { page, service, user } = await driveWith(...manyNames);
  await itemNamed(page, 'f110').click(beside);
  // Row 0 is "Work" and row 1 is f100, so row 79 is f178. At 53 pixels a row, this offset brings
  // it to the upper edge.
  await scrollTo(page, 53 * 79);
  await expect.poll(() => firstInView(page)).toBe('f178');
  // Extends the selection from f110, now far above the view, to f185: 76 files, of which just the
  // last few are on screen.
  await itemNamed(page, 'f185').click({ ...beside, modifiers: ['Shift'] });
  await page.keyboard.press('Delete');
  await button(page, '确定').click();
  await itemNamed(page, 'f185').waitFor({ state: 'detached' });
  // f186 was row 87 and is row 11 once 76 rows above it are gone. The list has to scroll back with
  // it; at the old offset, much later files would be in view.
  await expect.poll(() => firstInView(page)).toBe('f186');

  await page.getByRole('button', { name: '缩略图' }).click();
  await expect
    .poll(async () => {
      // Set again at each poll, since the first attempt may come before the tiles are laid out.
      await scrollTo(page, 2000);
      return firstInView(page);
    })
    .toMatch(/^f2/);
  // The poll has made sure of a name from f200 on, so the five names ahead of it, f195 at the
  // earliest, lie behind the deleted f110 to f185 and still exist.
  const first = manyNames.indexOf((await firstInView(page))!);
  const { folders, files } = service.store;
  const top = folders.byKey(user.mainFolder)!.id;
  // Takes 35 names: five ahead of the first in view, that one itself as `gone[5]`, and the 29
  // behind it. With `first` at 110 these are f205 to f239, and f240 is the next that stays.
  const gone = manyNames.slice(first - 5, first + 30);
  const file_list = gone.map((name) => ({ file_id: files.inFolder(top, name)!.key }));
  // Sent straight to the service and not through the page, so the list still shows these files
  // until it learns of their end.
  await user.command('DiskDirFileBatchDelete', { file_list });
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await itemNamed(page, gone[5]!).waitFor({ state: 'detached' });
  // Turns the name back into an index, so f240 gives 140. Had the list kept its mere offset, this
  // would come out beyond `first + 30`.
  const next = Number((await firstInView(page))!.slice(1)) - 100;
  // Its row may begin with some that stood ahead of it.
  expect(next).toBeLessThanOrEqual(first + 30);
  await itemNamed(page, manyNames[first + 30]!).waitFor();
});

it('has at once in their order what is renamed, made and uploaded, before the eyes that look for it', async () => {
  const home = mkdtempSync(join(tmpdir(), 'order-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  writeTree(home, { 'f301b.txt': 'new' });
  const { page } = await driveWith(...manyNames);
  const footer = page.locator('.zv-list-footer');
  await expect
    .poll(async () => {
      // Goes to the end first so that all 300 files and "Work" are listed. The new name then falls
      // among items already loaded, unlike in the test of f350b.
      await page.keyboard.press('End');
      return footer.allInnerTexts();
    })
    .toEqual(['共301项']);
  // Puts row 50, f149, at the upper edge and f155 six rows below it, well inside the view.
  await scrollTo(page, 53 * 50);
  await itemNamed(page, 'f155').click(beside);
  const place = await itemNamed(page, 'f155').boundingBox();
  await page.keyboard.press('F2');
  await page.getByRole('textbox', { name: '重命名' }).fill('f300b');
  await page.keyboard.press('Enter');
  await page.getByText('重命名成功').waitFor();
  // The item moves from behind f154 to behind f300, yet must be at the very same spot on screen:
  // the list has to scroll beneath it by as much as it moved.
  expect(await itemNamed(page, 'f300b').boundingBox()).toEqual(place);

  await dropPaths(page, [join(home, 'f301b.txt')]);
  await itemNamed(page, 'f301b.txt').waitFor();
  const names = await namesOnScreen(page);
  // Were 'f300' missing, `indexOf` would give -1 and the slice would hold just the last name, so
  // the expectation would fail all the same.
  expect(names.slice(names.indexOf('f300'))).toEqual(
    expect.arrayContaining(['f300', 'f300b', 'f301', 'f301b.txt', 'f302']),
  );
  // `toSorted` compares by character code and leaves `names` itself as it was, so this compares
  // the order on screen with a sorted copy.
  expect(names).toEqual(names.toSorted());

  await page.keyboard.press('Escape');
  await button(page, '新建').click();
  await page.getByRole('menuitem', { name: '新建文件夹' }).click();
  await page.getByRole('textbox', { name: '新名称' }).fill('Zoo');
  await page.keyboard.press('Enter');
  await page.getByText('新建文件夹成功').waitFor();
  // The new folder belongs behind "Work" and ahead of every file, which is at the top of the list,
  // far from where the view was.
  await expect
    .poll(async () => (await namesOnScreen(page)).slice(0, 3))
    .toEqual(['Work', 'Zoo', 'f100']);
});

it('brings an item into view whose name is to be typed', async () => {
  const { page } = await driveWith(...Array.from({ length: 60 }, (_, index) => `f${index + 100}`));
  const isInSight = (name: string) =>
    page.getByRole('textbox', { name }).evaluate((field) => {
      // Compares the element at a point just inside the field with the field itself, so one that
      // is scrolled away or covered does not count.
      const { x, y } = field.getBoundingClientRect();
      return document.elementFromPoint(x + 20, y + 15) === field;
    });
  async function scrollToEnd(): Promise<void> {
    // Waiting for f159, the last of the 60 files, makes sure that the first rows have left the
    // view before a command is given.
    await page.getByRole('listbox').evaluate((list) => list.scrollTo(0, list.scrollHeight));
    await itemNamed(page, 'f159').waitFor();
  }
  await itemNamed(page, 'f100').click(beside);
  await scrollToEnd();
  await button(page, '更多').click();
  await page.getByRole('menuitem', { name: '重命名' }).click();
  await expect.poll(() => isInSight('重命名')).toBe(true);
  await page.getByRole('textbox', { name: '重命名' }).hover();
  // With the pointer over the field, the wheel must be able to scroll it away: the field is
  // brought into view once and not held there against the user.
  await page.mouse.wheel(0, 400);
  await expect.poll(() => isInSight('重命名')).toBe(false);
  await page.keyboard.press('Escape');

  await scrollToEnd();
  await button(page, '新建').click();
  await page.getByRole('menuitem', { name: '新建文件夹' }).click();
  await expect.poll(() => isInSight('新名称')).toBe(true);
});

it('gives a refused name back to be mended, by keyboard and by mouse', async () => {
  const { page } = await driveWith('a.txt', 'b.txt');
  const field = page.getByRole('textbox', { name: '重命名' });
  // Finds a field only while it has the focus, so reading the text also proves that the keyboard
  // is back in it after the refusal.
  const typed = () => page.locator('input:focus').inputValue();
  await itemNamed(page, 'a.txt').click(beside);
  await page.keyboard.press('F2');
  await field.fill('b.txt');
  await page.keyboard.press('Enter');
  await page.getByRole('alert').waitFor();
  expect(await typed()).toBe('b.txt');

  // Here the name is handed in by a click elsewhere instead of Enter, and that click must not cost
  // the user what was typed.
  await field.fill('c?.txt');
  await itemNamed(page, 'Work').click(beside);
  await page.getByText('文件名不能包含').waitFor();
  expect(await typed()).toBe('c?.txt');

  await field.fill('c.txt');
  await page.keyboard.press('Enter');
  await page.getByText('重命名成功').waitFor();
  await expect.poll(() => namesOnScreen(page)).toEqual(['Work', 'b.txt', 'c.txt']);
});

it("opens an item's menu by Shift+F10 and by the menu key as by the mouse, and gives the keyboard back", async () => {
  const { page } = await driveWith('a.txt');
  const entries = async () => {
    await page.getByRole('menuitem', { name: '重命名' }).waitFor();
    return page.getByRole('menuitem').allTextContents();
  };
  await itemNamed(page, 'a.txt').click({ button: 'right' });
  const byMouse = await entries();
  await page.keyboard.press('Escape');
  // Without this wait, the next reading could find the entries of the menu that is just closing.
  await page.getByRole('menu').waitFor({ state: 'detached' });
  for (const key of ['Shift+F10', 'ContextMenu']) {
    // Works only if closing the menu has given the focus back to the list. "a.txt" is the last
    // row, so Down ends there.
    await page.keyboard.press('ArrowDown');
    await page.keyboard.press(key);
    expect(await entries()).toEqual(byMouse);
    await page.keyboard.press('Escape');
    await page.getByRole('menu').waitFor({ state: 'detached' });
  }
  expect(await itemNamed(page, 'a.txt').getAttribute('aria-selected')).toBe('true');
});

it('means by every key the folder that was left', async () => {
  const { page } = await driveWith('a.txt');
  const work = itemNamed(page, 'Work');
  const selected = () => work.getAttribute('aria-selected');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await page.getByText('暂无文件').waitFor();
  await page.keyboard.press('Backspace');
  await work.waitFor();
  expect(await selected()).toBe('false');
  // Nothing is selected after the return, so the key must find its item by itself: the folder just
  // left, which becomes selected by it.
  await page.keyboard.press('Control+c');
  await expect.poll(selected).toBe('true');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Delete');
  await page.getByRole('dialog').getByTitle('Work').waitFor();
});

it('leads from the navigation and the buttons above the items to them by Down', async () => {
  const { page } = await driveWith();
  const entry = page
    .getByRole('navigation', { name: '导航' })
    .getByRole('button', { name: '全部' });
  for (const start of [entry, button(page, '刷新')]) {
    await start.press('ArrowDown');
    await expect.poll(() => itemNamed(page, 'Work').getAttribute('aria-selected')).toBe('true');
    // Drops the selection, so that the second round has to earn it anew from the other button.
    await page.keyboard.press('Escape');
  }
});

it('keeps the keyboard with the items when the toolbar that had it goes away', async () => {
  const { page } = await driveWith('a.txt', 'b.txt');
  const list = page.getByRole('listbox');
  const hasKeyboard = () => list.evaluate((element) => element === document.activeElement);
  await itemNamed(page, 'a.txt').click(beside);
  // Focus sits on a button that exists just as long as something is selected. When Escape removes
  // it, the browser alone would leave the focus with no element of use.
  await button(page, '删除').focus();
  await page.keyboard.press('Escape');
  await button(page, '上传').waitFor();
  expect(await hasKeyboard()).toBe(true);

  // Selects an item again by the keyboard alone. This time the button, the dialog and the row all
  // go away, and the focus must still end in the list.
  await page.keyboard.press('Space');
  await button(page, '删除').press('Enter');
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).press('Enter');
  await itemNamed(page, 'a.txt').waitFor({ state: 'detached' });
  await expect.poll(hasKeyboard).toBe(true);
});

it('shows the true ending of a name that is turned round, very long or very short', async () => {
  const long = `invoice.pdf${'_'.repeat(200)}.exe`;
  // U+202E turns the text after it round, so this program would be drawn as "invoiceexe.pdf". A
  // visible sign must stand in its place.
  const { page } = await driveWith('invoice\u202efdp.exe', long, '1.docx');
  await expect.poll(() => namesOnScreen(page)).toContain('invoice�fdp.exe');
  const ending = await page.getByTitle(long).evaluate((name) => {
    const { content, width } = getComputedStyle(name, '::after');
    // The ending sits in a pseudo-element. It counts as drawn if it has some width and the name
    // does not overflow its box, which would cut it off.
    return { content, isDrawn: parseFloat(width) > 10 && name.scrollWidth <= name.clientWidth };
  });
  expect(ending).toEqual({ content: expect.stringContaining('.exe') as string, isDrawn: true });

  const [drawn, whole] = await page.getByTitle('1.docx').evaluate((name) => {
    const measure = () => getComputedStyle(name, '::after').width;
    const drawn = measure();
    // Gives the short name more room than it needs. If its ending had been squeezed before, the
    // second width would be larger than the first.
    name.style.minWidth = '300px';
    return [drawn, measure()];
  });
  expect(drawn).toBe(whole);

  await itemNamed(page, 'invoice�fdp.exe').click(beside);
  await page.keyboard.press('F2');
  expect(await page.getByRole('textbox', { name: '重命名' }).inputValue()).toBe('invoicefdp.exe');
  await page.keyboard.press('Enter');
  await expect.poll(() => namesOnScreen(page)).toContain('invoice�fdp.exe');
});

it('has no fault of contrast or naming: rows, selection, menu, tiles, an empty folder', async () => {
  const { page } = await driveWith('letter.docx', 'a song.mp3');
  // The steps build on one another and run in the order written: the menu needs the selection, and
  // the tiles first close the menu.
  const steps = {
    rows: () => Promise.resolve(),
    selection: () => itemNamed(page, 'letter.docx').click(beside),
    menu: () => page.keyboard.press('Shift+F10'),
    async tiles() {
      await page.keyboard.press('Escape');
      await page.getByRole('button', { name: '缩略图' }).click();
    },
    async empty() {
      await itemNamed(page, 'Work').dblclick();
      await page.getByText('暂无文件').waitFor();
    },
  };
  for (const [state, reach] of Object.entries(steps)) {
    await reach();
    // A soft expectation lets the later states be examined too, and the state's name tells which
    // of them failed.
    expect.soft(await accessibilityFaults(page), state).toEqual([]);
  }
});

it('opens the folder whose name was pressed, though a notice pushes the list down meanwhile', async () => {
  const { page } = await driveWith();
  const name = itemNamed(page, 'Work').getByTitle('Work');
  const { x, y } = (await name.boundingBox())!;
  await page.mouse.move(x + 5, y + 5);
  await page.mouse.down();
  await page.locator('.zv-list').evaluate((list) => {
    const notice = document.createElement('div');
    notice.style.height = '100px';
    list.before(notice);
  });
  // Waits until the name has really moved while the button is down. The release then happens at
  // the old spot, where the name no longer is, so the browser's own click would not reach it.
  await expect.poll(async () => (await name.boundingBox())!.y).toBeGreaterThan(y + 50);
  await page.mouse.up();
  await expect.poll(() => namesOnScreen(page)).toEqual([]);
});
