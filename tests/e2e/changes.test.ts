/*
 * Checks that the lists on the screen follow changes made while the user is elsewhere, by others,
 * or in a second window. Each test fills the service's store directly and then acts through the
 * window. Where timing matters, a Faults object sits between client and service: it cuts requests,
 * or holds one back until the test lets it go. The names are mostly compared in sorted form, since
 * these tests are about what is listed and not in which order.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { TeamLevel } from '@service/store/teams';
import { NoticeType, sendNotice } from '@service/teams/notices';
import { addTeam } from '@service/teams/testing';
import {
  button,
  chooseFromMenu,
  goTo,
  itemNamed,
  namesOnScreen,
  openDrive,
  switchTo,
} from './harness';

/**
 * Measured from the item's upper left corner; without it, Playwright would click in the middle.
 */
const beside = { position: { x: 500, y: 10 } };
const namesIn = async (page: Page) => (await namesOnScreen(page)).sort();

async function remove(page: Page, name: string): Promise<void> {
  await askToRemove(page, name);
  await confirm(page);
}

/**
 * Kept apart from the confirmation so that two windows can both have the question open before
 * either answers it.
 */
async function askToRemove(page: Page, name: string): Promise<void> {
  await itemNamed(page, name).click(beside);
  await button(page, '删除').click();
}

const confirm = (page: Page) => button(page, '确定').click();

/** The selected item. */
async function rename(page: Page, name: string): Promise<void> {
  await page.keyboard.press('F2');
  // Filling replaces the whole name, extension included, so callers pass 'new.txt' and not just
  // 'new'.
  await page.getByRole('textbox', { name: '重命名' }).fill(name);
  await page.keyboard.press('Enter');
}

/** Answers the texts of all messages that have shown since. */
async function followMessages(page: Page): Promise<() => Promise<string[]>> {
  // The set holds elements and not texts: a message that stays for a while counts once, two
  // messages with the same words count twice, and one that has left the page can still be read.
  // The script hangs the set on the window, where the returned function finds it.
  await page.evaluate(`{
    const shown = (window.messages = new Set());
    const look = () => document.querySelectorAll('.zv-toast-message').forEach((each) => shown.add(each));
    new MutationObserver(look).observe(document.body, { subtree: true, childList: true });
  }`);
  return () => page.evaluate('[...messages].map((each) => each.textContent)');
}

it('leads through a switch of teams while the service is away, and leaves unseen notices unread', async () => {
  const faults = new Faults();
  const spaces: number[] = [];
  const { page, service, user } = await openDrive({
    intercept: faults.intercept,
    async fill({ service, user }) {
      const tom = await service.addUser('tom');
      for (const name of ['design', 'club', 'choir']) {
        const team = addTeam(service, name, user, [tom]);
        team.addFolder(`plans of the ${name}`);
        // Only the other two teams get a notice, so the spaces collected are 'club' and 'choir',
        // with one unread notice each.
        if (name === 'design') continue;
        const [by, to] = [tom.tickets.uin, [user.tickets.uin]];
        sendNotice(service.store, { space: team.uin, type: NoticeType.wish, text: '', by, to });
        spaces.push(team.uin);
      }
    },
  });
  // Asks the store and not the window, so it sees what the service itself counts as read.
  const unread = () =>
    spaces.map((space) => {
      const member = service.store.teams.member(space, user.tickets.uin)!;
      return service.store.teamNotices.counts(member.id).unread;
    });
  await switchTo(page, 'design');
  const pages = ['分享记录', '回收站', '成员和群组', '操作记录', '团队信息', '消息通知'];
  // Opens all these pages in 'design' first, so that the switch has to deal with pages already
  // visited. The last one shows notices, and the notices of the other teams must stay unread all
  // the same.
  for (const name of pages) {
    await goTo(page, name);
    await page.locator('.item-view:visible').waitFor();
  }
  await switchTo(page, 'club');
  await itemNamed(page, 'plans of the club').waitFor();

  // Has to start before the cut, or the message about it could be missed.
  const messages = await followMessages(page);
  faults.plan('/', { kind: 'cut' }, Infinity);
  await switchTo(page, 'choir');
  await page.getByText('加载失败').filter({ visible: true }).first().waitFor();
  faults.clear();
  // Nothing is clicked after the faults are cleared: the list has to come by itself.
  await itemNamed(page, 'plans of the choir').waitFor();
  // One message is expected in all, however many requests were cut.
  expect(await messages()).toEqual(['网络连接失败，请检查网络设置']);
  expect(unread()).toEqual([1, 1]);
  await goTo(page, '成员和群组');
  await page.getByText('tom').filter({ visible: true }).first().waitFor();
});

it('takes away what a member of a team has lost with a group, and leads out of an open folder of it', async () => {
  // Both are replaced while the drive is filled, where the store is at hand, so that the test can
  // change the team later with the window open.
  let addFolder = (_name: string) => {};
  let leave = () => {};
  const { page } = await openDrive({
    async fill({ service, user }) {
      const tom = await service.addUser('tom');
      const { teams, teamLevels, folders } = service.store;
      const team = addTeam(service, 'design', tom, [user]);
      const member = teams.member(team.uin, user.tickets.uin)!;
      const group = teams.addGroup(team.uin, 'readers');
      teams.putIntoGroup(group, member);
      // The user has 'open' in his own right but 'secret' only through the group. Leaving the
      // group therefore takes 'secret' away together with 'inner' and the file in it.
      team.addFolder('open', [[user, TeamLevel.read]]);
      const secret = folders.byKey(team.addFolder('secret'))!;
      service.addFile(team.addFolder('inner', [], secret.key), 'secret.txt');
      teamLevels.set(secret, { group: group.id }, TeamLevel.read);
      addFolder = (name) => void team.addFolder(name, [[user, TeamLevel.read]]);
      leave = () => teams.takeFromGroup(group, member);
    },
  });
  await switchTo(page, 'design');
  await expect.poll(() => namesIn(page)).toEqual(['open', 'secret']);
  addFolder('new');
  await expect.poll(() => namesIn(page)).toEqual(['new', 'open', 'secret']);
  await itemNamed(page, 'secret').dblclick(beside);
  await itemNamed(page, 'inner').dblclick(beside);
  await itemNamed(page, 'secret.txt').waitFor();
  // The window stands two folders below the top at this moment. With no further click it must be
  // back at the top, without 'secret'.
  leave();
  await expect.poll(() => namesIn(page)).toEqual(['new', 'open']);
});

it('takes the hits below a deleted folder out of a search', async () => {
  const { page } = await openDrive({
    fill({ service, user }) {
      const { folders } = service.store;
      const folder = folders.add(folders.byKey(user.mainFolder)!, 'plans', user.tickets.uin);
      service.addFile(folder.key, 'plans of May.txt');
      service.addFile(user.mainFolder, 'more plans.txt');
    },
  });
  const search = page.getByPlaceholder('搜索全部');
  await search.fill('plans');
  await search.press('Enter');
  await itemNamed(page, 'plans of May.txt').waitFor();
  await remove(page, 'plans');
  // The search had found the folder, the file in it and a file outside. Deleting the folder takes
  // the first two away, though only the folder itself was chosen.
  await expect.poll(() => namesIn(page)).toEqual(['more plans.txt']);
});

it('tells the view to which the user has gone on of what is done there meanwhile', async () => {
  const faults = new Faults();
  const { page } = await openDrive({
    intercept: faults.intercept,
    fill({ service, user }) {
      const { folders } = service.store;
      folders.add(folders.byKey(user.mainFolder)!, 'plans', user.tickets.uin);
      for (const name of ['moved.txt', 'old.txt']) service.addFile(user.mainFolder, name);
      const folder = addTeam(service, 'design', user).addFolder('work');
      service.addFile(folder, 'gone.txt');
    },
  });
  await itemNamed(page, 'old.txt').click(beside);
  // The rename is held until the returned function is called, so the user is already in another
  // view when it gets through.
  const letRename = faults.hold('DiskFileRename');
  await rename(page, 'new.txt');
  await goTo(page, '文档');
  // The old name must still be there, which shows that the view was loaded before the rename.
  await itemNamed(page, 'old.txt').waitFor();
  letRename();
  await itemNamed(page, 'new.txt').waitFor();

  // Wherever it lies, it is a document with that name.
  const search = page.getByPlaceholder('搜索全部');
  await search.fill('moved');
  await search.press('Enter');
  await expect.poll(() => namesIn(page)).toEqual(['moved.txt']);
  // Looks at every change of the page, since polling could miss a row that vanishes for a moment.
  // Once true, the flag stays true. It is undefined until the first change, which the menu and
  // dialog bring about.
  await page.evaluate(`{
    const look = () => (window.wasAway ||= !document.querySelector('[role=option] [title="moved.txt"]'));
    new MutationObserver(look).observe(document.body, { subtree: true, childList: true });
  }`);
  await chooseFromMenu(page, 'moved.txt', '移动到');
  await page.getByRole('dialog').getByText('plans').click();
  await button(page, '确定').click();
  await page.getByText('移动成功').waitFor();
  expect(await page.evaluate('window.wasAway')).toBe(false);

  await switchTo(page, 'design');
  // Visited while still empty, so that its list exists before the delete and has to take in the
  // file afterwards.
  await goTo(page, '回收站');
  await page.getByText('暂无文件').waitFor();
  await goTo(page, '文件');
  await itemNamed(page, 'work').dblclick(beside);
  const letDelete = faults.hold('DiskDirFileBatchDelete');
  await remove(page, 'gone.txt');
  await goTo(page, '回收站');
  await page.getByText('暂无文件').waitFor();
  letDelete();
  await itemNamed(page, 'gone.txt').waitFor();
});

it('ends with the same lists in two windows that have made the same changes', async () => {
  const drive = await openDrive({
    fill({ service, user }) {
      const { folders } = service.store;
      folders.add(folders.byKey(user.mainFolder)!, 'plans', user.tickets.uin);
      for (const name of ['gone.txt', 'old.txt', 'moved.txt', 'sea.png', 'hill.png']) {
        service.addFile(user.mainFolder, name);
      }
    },
  });
  // A data folder of its own keeps the second client apart from the first.
  const other = await drive.start({ dataFolder: `${drive.dataFolder}/other` });
  const windows = [drive.page, await other.window('app')];
  // Acts in both windows at once and goes on when both are done; the results come in the order of
  // the windows.
  const both = <Result>(act: (page: Page) => Promise<Result>) => Promise.all(windows.map(act));
  const views = ['全部', '文档', '图片', '最近', '回收站'];
  const visit = (page: Page, view: string) => goTo(page, view);
  // Each view is opened once beforehand, so that the changes meet lists that are already loaded.
  for (const view of views) await both((page) => visit(page, view));

  await both((page) => visit(page, '文档'));
  // What one has changed may be gone from the other's list before somebody has taken hold of it there.
  await both((page) => askToRemove(page, 'gone.txt'));
  await both(confirm);
  // The rows below it move up, and a click at that moment would take another one.
  await both((page) => itemNamed(page, 'gone.txt').waitFor({ state: 'detached' }));
  await both((page) => itemNamed(page, 'old.txt').click(beside));
  await both((page) => rename(page, 'new.txt'));
  await both((page) => visit(page, '图片'));
  await both((page) => askToRemove(page, 'sea.png'));
  await both(confirm);
  await both((page) => visit(page, '全部'));
  await both(async (page) => {
    await chooseFromMenu(page, 'moved.txt', '移动到');
    await page.getByRole('dialog').getByText('plans').click();
  });
  await both(confirm);
  // Of five files two are deleted, one is renamed and one is moved. 'moved.txt' now lies in
  // 'plans', so it is missing from the first list but still among the documents.
  const expected: Record<string, string[]> = {
    全部: ['hill.png', 'new.txt', 'plans'],
    文档: ['moved.txt', 'new.txt'],
    图片: ['hill.png'],
    回收站: ['gone.txt', 'sea.png'],
  };
  for (const [view, names] of Object.entries(expected)) {
    await both(async (page) => {
      await visit(page, view);
      await expect.poll(() => namesIn(page)).toEqual(names);
    });
  }
  await both((page) => visit(page, '最近'));
  // Compares the two windows with each other and not with fixed names. Each list becomes one
  // string, and the check for an empty one keeps two lists that have not loaded yet from passing
  // as equal.
  const showTheSame = async () => {
    const [first, second] = (await both(namesIn)).map(String);
    return first !== '' && first === second;
  };
  await expect.poll(showTheSame).toBe(true);
});
