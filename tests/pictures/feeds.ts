/*
 * Shows the recent activity, the search and the recycle bin of a seeded account, each as failed,
 * as loading and as filled. `comeSlowly` produces these three states for all of them by way of the
 * module's `Faults`, which is the service's interceptor too. The order matters: `search` deletes
 * files that then lie in the bin for `recycle`, and the activity is wiped only after everything
 * else.
 */
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { Faults } from '@service/faults';
import { button, goTo, itemNamed, type TestDesktop } from '../e2e/harness';
import type { Camera } from './areas';
import { startSeededDesktop } from './sampleDesktops';

const faults = new Faults();
/**
 * `as const` keeps `kind` a literal type, which an ordinary object would widen to `string`.
 */
const refused = { kind: 'refuse', code: 400004 } as const;
const blank = { position: { x: 500, y: 26 } };

/** The recent activity, the search and the recycle bin of a seeded account. */
export async function takeFeeds(take: Camera): Promise<void> {
  const desktop = await startSeededDesktop({ intercept: faults.intercept });
  try {
    await addSigns(desktop);
    const page = await (await desktop.start({ account: 'lin' })).window('app');
    await page.getByRole('option').first().waitFor();
    await recent(page, take);
    await search(page, take);
    await recycle(page, take);

    // Emptied directly in the database, behind the client's back, so the view has to be refreshed
    // to notice.
    desktop.service.store.database.exec('DELETE FROM activity');
    await goTo(page, '最近');
    await button(page, '刷新').click();
    await page.getByText('最近为空').waitFor();
    await take(page, 'recent-empty');
  } finally {
    await desktop.remove();
  }
}

/** Pictures that show the word "会议" and carry it as a tag, uploaded together. */
async function addSigns({ service }: TestDesktop): Promise<void> {
  const user = await service.signInUser('lin');
  const { activity, pictureWords } = service.store;
  service.addFile(
    user.mainFolder,
    '周报.txt',
    Buffer.from('本周的会议改到周四下午三点，请带上预算表。'),
  );
  for (let number = 1; number <= 12; number += 1) {
    // The hue runs from 202 for the first picture to 334 for the twelfth. Different colours give
    // different contents, and the words below are saved by `sha`, so each picture can have its
    // own.
    const background = `hsl(${190 + number * 12}, 70%, 78%)`;
    const content = await sharp({ create: { width: 300, height: 200, channels: 3, background } })
      .png()
      .toBuffer();
    const { id, sha } = service.addFile(user.mainFolder, `白板 ${number}.png`, content);
    // All twelve carry the same last argument, `signs`; `recent` later looks for them as the
    // single entry `12个文件`.
    activity.add(Number(user.tickets.uin), 1, { file: id }, 'signs');
    // The word is saved as text for pictures 1 to 3 only and left empty from 4 on, while the tags
    // go to all twelve.
    pictureWords.save('text', sha, number <= 3 ? '会议' : '');
    pictureWords.save('tags', sha, '会议\n白板');
  }
  service.store.database.exec('UPDATE files SET modified = created WHERE modified = size');
}

/** A view while its first page is on the way, when that is refused, and then as it is. */
async function comeSlowly(
  page: Page,
  take: Camera,
  name: string,
  command: Parameters<Faults['plan']>[0],
  open: () => Promise<void>,
  requests = 1,
): Promise<void> {
  // `requests` has to cover all that the view sends when it opens. With too few, some answers
  // would get through; any left over would also refuse the reload below.
  faults.plan(command, refused, requests);
  await open();
  await page.getByRole('heading', { name: '加载失败' }).waitFor();
  await take(page, `${name}-failed`);
  // The refusals are used up by now. The next answer is held before the reload is clicked and let
  // go after the picture.
  const letList = faults.hold(command);
  await button(page, '重新加载').click();
  await take(page, `${name}-loading`);
  letList();
  await page.getByRole('option').first().waitFor();
  // The first row is not yet the whole view, so the rest gets another second and a half.
  await page.waitForTimeout(1500);
  await take(page, name);
}

async function recent(page: Page, take: Camera): Promise<void> {
  await comeSlowly(page, take, 'recent', 'GetRecentFeedDayList', () => goTo(page, '最近'));
  await itemNamed(page, '产品设计').click(blank);
  await take(page, 'recent-selection');
  await page.getByText('+4').first().click();
  await take(page, 'recent-pop');
  await page.keyboard.press('Escape');
  await itemNamed(page, '12个文件').scrollIntoViewIfNeeded();
  await take(page, 'recent-files');
}

async function search(page: Page, take: Camera): Promise<void> {
  const field = page.getByPlaceholder('搜索全部');
  const searchFor = async (keyword: string) => {
    await field.fill(keyword);
    await field.press('Enter');
  };
  // Opening the search takes four refusals, where the other two views take one.
  await comeSlowly(page, take, 'search', 'FileSearchbyKeyWord', () => searchFor('会议'), 4);
  await searchFor('周');
  await itemNamed(page, '周报.txt').waitFor();
  // The name `周报.txt` doesn't contain this word; the file is found by the text that `addSigns`
  // wrote into it.
  await searchFor('预算');
  await itemNamed(page, '周报.txt').click(blank);
  await take(page, 'search-selection');
  await searchFor('没有这个');
  await page.getByText('抱歉，未找到匹配文件').waitFor();
  await field.click();
  await take(page, 'search-empty-panel');

  await searchFor('会议纪要 1');
  await itemNamed(page, '会议纪要 12.docx').click(blank);
  // Selects and deletes all the results. The same search then finds nothing, which shows that the
  // deletion is done.
  await page.keyboard.press('Control+a');
  await button(page, '删除').click();
  await button(page, '确定').click();
  await page.getByText('抱歉，未找到匹配文件').waitFor();
}

async function recycle(page: Page, take: Camera): Promise<void> {
  await comeSlowly(page, take, 'recycle', 'DiskRecycleList', () => goTo(page, '回收站'));
  await itemNamed(page, '旧草稿.docx').click(blank);
  await take(page, 'recycle-selection');
  // Deletes only the selected file; clearing the whole bin is a separate command with a question
  // of its own, so `确定` is clicked twice.
  await button(page, '永久删除').click();
  await take(page, 'recycle-question');
  await button(page, '确定').click();
  await button(page, '清空全部').click();
  await button(page, '确定').click();
  await page.getByText('回收站为空').waitFor();
  await take(page, 'recycle-empty');
}
