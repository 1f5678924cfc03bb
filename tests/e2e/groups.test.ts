/*
 * Plays through shared groups and the collecting of files in real windows of the client, with a
 * web browser where someone comes in by a link. Each test opens a drive of its own, acts mostly
 * through the interface, and compares the names on screen or the stored tree with what was put
 * there. The steps within a test build on one another: what is renamed, imported or deleted early
 * on decides the lists expected later. Other people are added through the service, and in the
 * first test Tom also gets a client of his own.
 */
import { hash, randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { addGroup } from '@service/groups/testing';
import { archive, video } from '@service/seed/contents';
import { TEST_PASSWORD, type TestUser } from '@service/testing';
import { printedPdf } from '../samples/pdfs';
import { photo } from '../samples/photos';
import {
  accessibilityFaults,
  button,
  chooseFromMenu,
  cloudTree,
  downloadItem,
  dropPaths,
  fillDrive,
  goTo,
  itemNamed,
  localTree,
  namedService,
  namesOnScreen,
  openDrive,
  openTransferList,
  taskRow,
  webBrowserForTest,
  writeTree,
} from './harness';

/**
 * Several dialogs, or several buttons of one name, may be in the page at once; the last in
 * document order is taken.
 */
const press = (page: Page, name: string) => button(page.getByRole('dialog'), name).last().click();
const open = (page: Page, name: string) => itemNamed(page, name).getByTitle(name).click();
/**
 * Both sides are sorted, so callers may list names in any order, but the set has to match exactly.
 * It polls because changes by others arrive a little later.
 */
const shows = (page: Page, names: string[]) =>
  expect.poll(async () => (await namesOnScreen(page)).sort()).toEqual(names.toSorted());

it('two people work in a group, until one leaves and the other disbands it', async () => {
  const drive = await openDrive({
    ...(await namedService()),
    fill: (desktop) => fillDrive(desktop, { 'docs/packing.txt': 'socks', 'budget.txt': '100' }),
  });
  const { page: mira, service, home, dataFolder } = drive;
  const tomsDrive = (await service.addUser('tom')).mainFolder;
  // Both clients talk to the same service, but Tom's keeps its data in a folder of its own, so the
  // two sign-ins stay apart.
  const [client, browser] = await Promise.all([
    drive.start({ account: 'tom', dataFolder: join(dataFolder, 'tom') }),
    webBrowserForTest(drive),
  ]);
  const tom = await client.window('app');
  const local = join(home, 'local');
  writeTree(local, {
    'days/first/route.bin': randomBytes(3_000_000),
    'days/notes.txt': 'north',
    'days/empty/': '',
    'days/maps.zip': await archive({ 'coast.txt': Buffer.from('west') }),
    'beach.jpg': await photo(1, 1800, 1200),
    'ticket.pdf': await printedPdf('<h1>Ticket to the north</h1>'),
  });

  await goTo(mira, '共享组');
  await mira.getByText('没有共享组').waitFor();
  await button(mira, '新建共享组').click();
  await mira.getByRole('textbox', { name: '共享组名称' }).fill('trip');
  await mira.keyboard.press('Enter');
  await mira.getByText('创建共享组成功').waitFor();
  expect(await accessibilityFaults(mira)).toEqual([]);
  // The window doesn't tell the key of the new group, which `cloudTree` needs below, so the
  // service is asked for it. The single entry also shows that pressing Enter created the group
  // just once.
  const groups = (await drive.user.command('ShareDirDirList', {})).dir_list!;
  expect(groups).toHaveLength(1);
  const groupKey = groups[0]!.dir_item!.dir_key!;
  await mira.getByTitle('邀请好友').click();
  const invitation = await mira.getByRole('dialog').getByRole('link').innerText();
  await press(mira, '关闭弹窗');

  const web = await browser.open(invitation);
  await web.getByRole('link', { name: '登录后加入' }).click();
  await web.getByLabel('Kesh账号').fill('tom');
  await web.getByLabel('密码').fill(TEST_PASSWORD);
  await button(web, '登录').click();
  await button(web, '加入').click();
  await web.getByText('你已加入共享组').waitFor();

  await button(mira, 'trip').click();
  await mira.getByText('没有共享文件').waitFor();
  await dropPaths(mira, [join(local, 'days'), join(local, 'ticket.pdf')]);
  await shows(mira, ['days', 'ticket.pdf']);
  await goTo(tom, '共享组');
  await tom.getByRole('img', { name: '有新动态' }).waitFor();
  await button(tom, 'trip').click();
  await shows(tom, ['days', 'ticket.pdf']);
  await dropPaths(tom, [join(local, 'beach.jpg')]);
  await itemNamed(tom, 'beach.jpg').getByText('tom').waitFor();
  // Mira dropped two of the three items in `local` and Tom the third, so the group has to hold the
  // whole tree and nothing else.
  await expect.poll(() => cloudTree(service, groupKey)).toEqual(localTree(local));
  expect(await accessibilityFaults(tom)).toEqual([]);

  // The selection covers what Mira uploaded as well as Tom's own picture, and as a plain member he
  // gets no button to delete it.
  await tom.getByRole('checkbox', { name: '全选' }).click();
  expect(await button(tom, '删除').count()).toBe(0);
  // Everything is still selected, so the menu of `days` acts on the whole selection. That is why
  // the Downloads folder is expected to equal all of `local`, not just `days`.
  await downloadItem(tom, 'days');
  await expect.poll(() => localTree(join(home, 'Downloads'))).toEqual(localTree(local));

  await open(tom, 'ticket.pdf');
  await tom.frameLocator('iframe').getByText('Ticket to the north').waitFor();
  await press(tom, '关闭');
  await open(tom, 'beach.jpg');
  await button(tom, '查看原图').click();
  const picture = tom.getByRole('img', { name: 'beach.jpg' });
  // The picture was made 1800 pixels wide, so this width shows that the original was loaded and
  // not a smaller preview.
  await expect.poll(() => picture.evaluate((it: HTMLImageElement) => it.naturalWidth)).toBe(1800);
  await press(tom, '关闭');

  await chooseFromMenu(tom, 'beach.jpg', '重命名');
  await tom.getByRole('textbox', { name: '重命名' }).fill('shore.jpg');
  await tom.keyboard.press('Enter');
  await shows(tom, ['days', 'shore.jpg', 'ticket.pdf']);
  await open(tom, 'days');
  // The archive is opened once for each way to close it, and the second opening works only if the
  // first preview has really gone.
  for (const close of [() => press(tom, '关闭弹窗'), () => tom.keyboard.press('Escape')]) {
    await open(tom, 'maps.zip');
    await tom.frameLocator('iframe').getByText('coast.txt').waitFor();
    await close();
  }
  await chooseFromMenu(tom, 'first', '保存到Zyvo');
  // Begins a new folder and cancels, so that the tree checked after the second attempt shows
  // whether anything was left behind.
  await press(tom, '新建文件夹');
  await tom.getByRole('textbox', { name: '新建文件夹' }).waitFor();
  await press(tom, '取消');
  await chooseFromMenu(tom, 'first', '保存到Zyvo');
  await press(tom, '确定');
  await tom.getByText('保存成功').waitFor();
  // Exactly these two keys: the saved folder and its file, without a trace of the folder that was
  // cancelled.
  expect(Object.keys(cloudTree(service, tomsDrive))).toEqual(['first', 'first/route.bin']);

  writeTree(local, { 'late.txt': 'see you' });
  await dropPaths(tom, [join(local, 'late.txt')]);
  await itemNamed(tom, 'late.txt').waitFor();
  // Leaves the group first, so that the jump from the transfer list has to find the way back into
  // `days` by itself.
  await tom.getByRole('navigation', { name: '路径' }).getByText('共享组').click();
  await openTransferList(tom);
  await taskRow(tom, 'late.txt').click({ button: 'right' });
  await tom.getByRole('menuitem', { name: '跳转到目录' }).click();
  await shows(tom, ['empty', 'first', 'late.txt', 'maps.zip', 'notes.txt']);

  await button(mira, '导入Zyvo文件').click();
  await open(mira, 'docs');
  await open(mira, 'packing.txt');
  await mira.getByText('已选择文件(1)').waitFor();
  expect(await accessibilityFaults(mira)).toEqual([]);
  await press(mira, '添加到共享组');
  await shows(mira, ['days', 'packing.txt', 'shore.jpg', 'ticket.pdf']);
  // The picture is Tom's, but Mira made the group and may delete what others put there.
  await chooseFromMenu(mira, 'shore.jpg', '删除');
  await press(mira, '确定');
  await shows(mira, ['days', 'packing.txt', 'ticket.pdf']);

  await goTo(mira, '全部');
  await chooseFromMenu(mira, 'budget.txt', '添加到共享组');
  // A double click must not open two name boxes: Playwright refuses to click a locator that
  // matches more than one element, so the next line would fail.
  await button(mira, '创建共享组').dblclick();
  await mira.getByRole('textbox', { name: '共享组名称' }).click();
  await press(mira, '取消');
  await chooseFromMenu(mira, 'budget.txt', '添加到共享组');
  await mira.getByRole('radio', { name: 'trip' }).waitFor({ state: 'attached' });
  // Only `trip` can be chosen, so the cancelled dialog created no group.
  expect(await mira.getByRole('radio').count()).toBe(1);
  expect(await accessibilityFaults(mira)).toEqual([]);
  await press(mira, '创建共享组');
  await mira.getByRole('textbox', { name: '共享组名称' }).fill('money');
  await press(mira, '确定');

  await button(tom, '2 位成员').click();
  await tom.getByRole('menuitem', { name: '退出' }).click();
  await press(tom, '确定');
  await tom.getByText('没有共享组').waitFor();

  await goTo(mira, '共享组');
  // The button bears this name only once Mira's window has noticed that Tom left.
  await button(mira, '1 位成员').click();
  await mira.getByRole('menuitem', { name: '解散' }).click();
  await press(mira, '确定');
  await mira.getByText('mira添加了“budget.txt”').waitFor();
  const groupNames = mira.getByRole('listitem').locator('.zv-name');
  await expect.poll(() => groupNames.allTextContents()).toEqual(['money']);
  // The link died with the group: `ok` is false for any status outside 200 to 299.
  expect((await web.goto(invitation))!.ok()).toBe(false);
});

it("a member plays a video, sees thumbnails and replaces nothing of another's", async () => {
  const drive = await openDrive();
  const { page, service, user, home } = drive;
  // Here Tom owns the group and the drive's user is a plain member, the reverse of the test above.
  const group = await addGroup(service, 'trip', await service.addUser('tom'), [user]);
  service.addFile(group.key, 'film.mp4', await video());
  service.addFile(group.key, 'plan.txt', Buffer.from('by tom'));
  const local = join(home, 'local');
  writeTree(local, { 'plan.txt': 'by mira', 'beach.jpg': await photo(1, 600, 400) });

  await goTo(page, '共享组');
  await button(page, 'trip').click();
  await shows(page, ['film.mp4', 'plan.txt']);
  await dropPaths(page, [join(local, 'plan.txt'), join(local, 'beach.jpg')]);
  await page.getByText('，由 tom 上传于 ').waitFor();
  // `count` answers at once, so the line above first waits for the question, which names Tom as
  // the uploader.
  expect(await button(page, '替换').count()).toBe(0);
  await press(page, '保留两者');
  await shows(page, ['beach.jpg', 'film.mp4', 'plan(1).txt', 'plan.txt']);

  await button(page, '缩略图').click();
  const thumbnail = itemNamed(page, 'beach.jpg').locator('img[src*="/thumb/"]');
  // `naturalWidth` stays 0 until an image has loaded, and also when it is broken.
  await expect
    .poll(() => thumbnail.evaluate((it: HTMLImageElement) => it.naturalWidth))
    .toBeGreaterThan(0);

  await open(page, 'film.mp4');
  const player = await drive.client.player();
  // The duration is NaN until the video's metadata has been read, and NaN counts as false, so this
  // waits until the film can really be played.
  await player.waitForFunction(() => document.querySelector('video')?.duration);
});

it("a member goes on with their document after the group's owner, and replaces it only when asked", async () => {
  const drive = await openDrive();
  const { page, service, user, home } = drive;
  const tom = await service.addUser('tom');
  const group = await addGroup(service, 'trip', tom, [user]);
  // Uploads as the given person, who then counts as the uploader. The texts have to be plain
  // ASCII, since `text.length` counts characters: "by mira" is 7 of them and 7 bytes.
  const save = (by: TestUser, filename: string, text: string) =>
    by.command('DiskFileUpload', {
      pdir_key: group.key,
      filename,
      file_exist_option: 3,
      file_size: text.length,
      file_sha: hash('sha1', text),
      file_data: Buffer.from(text).toString('base64'),
    });
  for (const name of ['costs.txt', 'draft.txt']) await save(user, name, 'by mira');
  // Tom saves over Mira's draft, so she began the document but the latest content is his, while
  // costs.txt stays hers.
  await save(tom, 'draft.txt', 'by tom');
  const local = join(home, 'local');
  writeTree(local, { 'costs.txt': 'new costs', 'plan.txt': 'new plan' });

  await goTo(page, '共享组');
  await button(page, 'trip').click();
  await itemNamed(page, 'draft.txt').getByText('tom').waitFor();
  // After the new name, the local plan.txt meets a document that Tom wrote last.
  await chooseFromMenu(page, 'draft.txt', '重命名');
  await page.getByRole('textbox', { name: '重命名' }).fill('plan.txt');
  await page.keyboard.press('Enter');
  await shows(page, ['costs.txt', 'plan.txt']);

  await dropPaths(page, [join(local, 'costs.txt'), join(local, 'plan.txt')]);
  // The answer for all covers costs.txt, which was Mira's own. For plan.txt a second question
  // still has to come, and until it is answered Tom's text must stay as it is.
  await page.getByLabel('应用到全部').check();
  await press(page, '替换');
  await page.getByText('，由 tom 上传于 ').waitFor();
  expect(cloudTree(service, group.key)).toMatchObject({ 'plan.txt': hash('sha1', 'by tom') });
  await press(page, '替换');
  await expect.poll(() => cloudTree(service, group.key)).toEqual(localTree(local));
});

it("a folder takes a visitor's files, shows none of its own, and closes at its deadline", async () => {
  let ahead = 0;
  const drive = await openDrive({
    ...(await namedService()),
    // The test moves this clock forward through `ahead` instead of waiting for the deadline.
    now: () => Date.now() + ahead,
    fill: (desktop) => fillDrive(desktop, { 'homework/solutions.txt': '42' }),
  });
  const { page, service, user, home } = drive;
  const browser = await webBrowserForTest(drive);
  const local = join(home, 'local');
  writeTree(local, { 'film.bin': randomBytes(9_000_000), 'essay.txt': 'once upon a time' });

  await chooseFromMenu(page, 'homework', '收集文件');
  await button(page, '开始收集').waitFor();
  // Looking at the dialog alone must store nothing; the collection begins with the button.
  expect(service.store.database.prepare('SELECT * FROM inboxes').all()).toEqual([]);
  await press(page, '开始收集');
  const link = await page.getByRole('dialog').getByRole('link').innerText();
  // The Swedish locale writes year-month-day and 24-hour time, and 16 characters cut off the
  // seconds. At 10:00:45 this gives 10:30.
  const inHalfAnHour = new Date(Date.now() + 30 * 60_000).toLocaleString('sv').slice(0, 16);
  await page.getByRole('checkbox', { name: '设置截止时间' }).click();
  expect(await accessibilityFaults(page)).toEqual([]);
  await page.getByPlaceholder('选择日期时间').click();
  // Confirming without a date has to be refused before a real one is entered.
  await press(page, '确定');
  await page.getByText('请选择日期').waitFor();
  await page.getByPlaceholder('选择日期时间').fill(inHalfAnHour);
  await page.keyboard.press('Enter');
  await page.getByText('设置成功').waitFor();
  await press(page, '关闭弹窗');

  const web = await browser.open(link);
  await web.setViewportSize({ width: 360, height: 720 });
  // Breaks the piece that starts 4,194,304 bytes into film.bin, once. The essay has only 16 bytes
  // and is not touched. Both uploads can succeed only if the page sends the lost piece again.
  await web.route('**/piece/*?offset=4194304', (route) => route.abort(), { times: 1 });
  const chooser = web.getByLabel('选择文件');
  await chooser.setInputFiles([join(local, 'film.bin'), join(local, 'essay.txt')]);
  await button(web, '开始上传').waitFor();
  await web.getByLabel('你的姓名').fill('Tom');
  await web.keyboard.press('Enter');
  await expect.poll(() => web.getByText('上传成功').count()).toBe(2);
  // `toMatchObject` leaves room for solutions.txt, which was in the folder before.
  expect(cloudTree(service, user.mainFolder)).toMatchObject(localTree(local, 'homework/'));
  expect(await web.content()).not.toContain('solutions');
  // As wide as the window, so a narrow screen needs no scrolling sideways.
  expect(await web.evaluate(() => document.documentElement.scrollWidth)).toBe(360);

  await open(page, 'homework');
  await itemNamed(page, 'film.bin').getByText('Tom').waitFor();
  // The deadline was cut to the full minute, at most 30 minutes after it was set, so 31 minutes
  // ahead is past it in any case.
  ahead = 31 * 60_000;
  // The page was loaded before the deadline, so it has to learn of the end when a file is chosen,
  // not just after a reload.
  await chooser.setInputFiles(join(local, 'essay.txt'));
  await web.getByText('文件收集已截止').waitFor();
  await web.reload();
  await web.getByRole('heading', { name: '文件收集已截止' }).waitFor();
  // The folder itself, solutions.txt, film.bin and essay.txt; the late attempt added nothing.
  expect(Object.keys(cloudTree(service, user.mainFolder))).toHaveLength(4);

  await goTo(page, '全部');
  await chooseFromMenu(page, 'homework', '收集文件');
  // A look at the link doesn't open it again.
  await press(page, '关闭弹窗');
  await web.reload();
  await web.getByRole('heading', { name: '文件收集已截止' }).waitFor();
  await chooseFromMenu(page, 'homework', '关闭收集');
  await press(page, '确定');
  await page.getByText('已停止收集文件').waitFor();
  await web.reload();
  // Closing by hand shows another heading than a deadline that has passed.
  await web.getByRole('heading', { name: '文件收集已停止' }).waitFor();
});
