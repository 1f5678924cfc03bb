/*
 * Checks that an answer which comes late neither moves the user, opens a dialog nor takes the
 * keyboard once the user has gone elsewhere. The tests share one pattern: `faults.hold` stops a
 * command, the page asks for it, the user moves on, and the function that `hold` returned lets the
 * answer through. The hold has to come before the request, and the release after the new view has
 * settled, or the two would not overlap. `renameTo` and `createFolder` press Enter and return
 * without waiting for a result, which leaves room for this.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Faults, type FaultTarget } from '@service/faults';
import { addTeam } from '@service/teams/testing';
import {
  button,
  chooseFromMenu,
  cloudTree,
  fillDrive,
  goTo,
  itemNamed,
  namesOnScreen,
  openDrive,
  switchTo,
} from './harness';

const open = (page: Page, name: string) => itemNamed(page, name).getByTitle(name).click();
const says = (page: Page, text: string) => page.getByText(text).first().waitFor();
/**
 * Only the names on screen are sorted, so callers must pass theirs in sort order, capitals first:
 * `New`, `Work`, `a.pdf`.
 */
const shows = (page: Page, ...names: string[]) =>
  expect.poll(async () => (await namesOnScreen(page)).sort()).toEqual(names);

it('does what was asked for where it was asked for, and leaves a user who has moved on alone', async () => {
  const faults = new Faults();
  const drive = await openDrive({
    intercept: faults.intercept,
    fill: (desktop) =>
      fillDrive(desktop, { 'Work/plan.txt': 'x', 'a.pdf': 'a', 'b.pdf': 'b', 'b.txt': 'b' }),
  });
  const { page, service, user } = drive;
  // Reads the service's own state, which tells whether the work was really done and not just
  // reported.
  const top = () => Object.keys(cloudTree(service, user.mainFolder)).sort();
  /** The service takes its time over what `ask` asks for; the user opens the folder meanwhile. */
  async function whileMoving(command: FaultTarget, ask: () => Promise<unknown>, told: string) {
    const letGo = faults.hold(command);
    await ask();
    await open(page, 'Work');
    await shows(page, 'plan.txt');
    letGo();
    await says(page, told);
    // Checked again after the message, since a late answer could have led the view back to where
    // the request was made.
    await shows(page, 'plan.txt');
    expect(await page.getByRole('dialog').count()).toBe(0);
    // Returns to the top folder, where the next call expects to find its item.
    await page.getByRole('navigation', { name: '路径' }).getByText('全部').click();
  }

  await whileMoving('DiskFileRename', () => renameTo(page, 'b.txt', 'c.txt'), '重命名成功');
  await shows(page, 'Work', 'a.pdf', 'b.pdf', 'c.txt');
  await whileMoving('DiskDirCreate', () => createFolder(page, 'New'), '新建文件夹成功');
  await shows(page, 'New', 'Work', 'a.pdf', 'b.pdf', 'c.txt');
  // The new folder stands at the top and not in `Work`, although `Work` was open when the command
  // was answered.
  expect(top()).toEqual(['New', 'Work', 'Work/plan.txt', 'a.pdf', 'b.pdf', 'c.txt']);
  await whileMoving('ZyvoShareAddV2', () => chooseFromMenu(page, 'c.txt', '分享'), '链接已创建');
  await whileMoving('DiskFileDocDownloadAbs', () => open(page, 'a.pdf'), '“a.pdf”未打开');

  // Here the user waits for the answer, then cancels with Escape. Opening a document has to stop
  // waiting while the command is still held; sharing goes on until its answer has come, so its
  // hold is released early.
  async function giveUp(command: FaultTarget, ask: () => Promise<unknown>) {
    const letGo = faults.hold(command);
    await ask();
    await says(page, '正在处理');
    await page.keyboard.press('Escape');
    // A link is made nevertheless.
    if (command === 'ZyvoShareAddV2') letGo();
    await page.getByText('正在处理').waitFor({ state: 'detached' });
    // For sharing this is a second call to the same function; for opening, the answer comes only
    // now and must not bring up a dialog.
    letGo();
    expect(await page.getByRole('dialog').count()).toBe(0);
  }
  await giveUp('DiskFileDocDownloadAbs', () => open(page, 'a.pdf'));
  await giveUp('ZyvoShareAddV2', () => chooseFromMenu(page, 'a.pdf', '分享'));

  // Both requests are held together, so that on release two answers compete and only the file
  // clicked last may open.
  const letOpen = faults.hold('DiskFileDocDownloadAbs');
  await open(page, 'a.pdf');
  await open(page, 'b.pdf');
  letOpen();
  await page.getByRole('dialog', { name: 'b.pdf' }).waitFor();
  expect(await page.getByRole('dialog').count()).toBe(1);
});

it('leaves the keyboard where the user has put it since, when a name is refused late', async () => {
  const faults = new Faults();
  const { page, service, user } = await openDrive({
    intercept: faults.intercept,
    fill: (desktop) => fillDrive(desktop, { 'Work/plan.txt': 'x', 'a.pdf': 'a' }),
  });
  const { folders } = service.store;
  await itemNamed(page, 'Work').waitFor();
  // Can start from `Work` in each round, because the service refuses the new name and the folder
  // keeps its old one.
  const rename = (name: string) => renameTo(page, 'Work', name);
  const create = (name: string) => createFolder(page, name);
  const search = page.getByPlaceholder(/搜索/);
  const note = page.locator('.ql-editor');
  async function writeNote(): Promise<void> {
    await goTo(page, '笔记');
    await button(page, '新建笔记').click();
    await note.click();
  }
  async function protectLink(): Promise<void> {
    await button(page, '分享').click();
    await button(page.getByRole('dialog'), '添加访问密码').click();
  }
  // Each row holds the command to delay, the way to give the name, where the user goes meanwhile,
  // and the field that must still have the keyboard after the refusal.
  const cases = [
    ['DiskDirCreate', create, () => search.click(), search],
    ['DiskDirAttrModify', rename, protectLink, page.getByRole('dialog').getByLabel('访问密码')],
    ['DiskDirAttrModify', rename, writeNote, note],
    ['DiskDirCreate', create, writeNote, note],
  ] as const;
  for (const [index, [command, give, goOn, field]] of cases.entries()) {
    // The index keeps the names apart, as the folder added in one round is still there in the
    // next.
    const name = `from another machine ${index}`;
    const letGo = faults.hold(command);
    await give(name);
    // Only now: a window that has listed it refuses the name at once.
    folders.add(folders.byKey(user.mainFolder)!, name);
    const refusal = page.getByText('已存在同名文件夹').first();
    // The wait starts before the user moves on and is awaited after the release, so a message that
    // shows only briefly is not missed.
    const isTold = refusal.waitFor();
    await goOn();
    letGo();
    await isTold;
    const hasKeyboard = await field.evaluate((element) => element === document.activeElement);
    expect(hasKeyboard).toBe(true);
    // Waits the message out; otherwise the next round could take it for its own.
    await refusal.waitFor({ state: 'detached' });
    await page.keyboard.press('Escape');
    await goTo(page, '全部');
  }
});

it('neither opens a team’s folder in another team, nor invites people into that one', async () => {
  const faults = new Faults();
  const { page } = await openDrive({
    intercept: faults.intercept,
    fill({ service, user }) {
      for (const name of ['design', 'club']) {
        // Both teams are built alike, so a folder or dialog that turned up in the wrong team would
        // look plausible there; the names tell them apart.
        const team = addTeam(service, name, user);
        service.addFile(team.addFolder(`${name} files`), `${name}.txt`);
      }
    },
  });
  await switchTo(page, 'design');
  await goTo(page, '成员和群组');
  const letInvite = faults.hold('ZyvoTeamUserInvite');
  await button(page, '邀请成员').click();
  // The team changes between the request for an invitation and its answer, so the dialog would now
  // invite into `club`.
  await switchTo(page, 'club');
  letInvite();
  await says(page, '“邀请成员”未打开');
  expect(await page.getByRole('dialog').count()).toBe(0);

  await switchTo(page, 'design');
  await page.getByPlaceholder(/搜索/).fill('design');
  await page.keyboard.press('Enter');
  await itemNamed(page, 'design.txt').waitFor();
  // The same race for finding a file's folder: the path that arrives belongs to `design`, while
  // `club` is on screen.
  const letLocate = faults.hold('LibDirPathGet');
  await chooseFromMenu(page, 'design.txt', '跳转到目录');
  await switchTo(page, 'club');
  await goTo(page, '文件');
  letLocate();
  await says(page, '“design.txt”未打开');
  // The list must match exactly, so `club` still shows its own top folder and nothing of `design`.
  await shows(page, 'club files');
});

async function renameTo(page: Page, name: string, wanted: string): Promise<void> {
  await chooseFromMenu(page, name, '重命名');
  await page.getByLabel('重命名').fill(wanted);
  await page.keyboard.press('Enter');
}

async function createFolder(page: Page, name: string): Promise<void> {
  await button(page, '新建').click();
  await page.getByRole('menuitem', { name: '新建文件夹' }).click();
  await page.getByLabel('新名称').fill(name);
  await page.keyboard.press('Enter');
}
