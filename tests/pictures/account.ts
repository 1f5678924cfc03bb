/*
 * Leads one signed-in client through the account's screens and shows each of them to the camera
 * under its own picture name. `takeAccount` fills the service first, then runs `menus` and
 * `states` one after the other on the same page, so each step starts from whatever the step before
 * left open. Between pictures the state of the account is changed by orders to the service,
 * followed by a reload. `webPages` needs the account at one moment in the middle of `states` and
 * is therefore handed over as a callback.
 */
import type { Page } from 'playwright-core';
import { manage } from '@service/manage';
import { picture } from '@service/seed/contents';
import { addTeam } from '@service/teams/testing';
import { TEST_PASSWORD } from '@service/testing';
import {
  button,
  namedService,
  startWebBrowser,
  switchTo,
  webWindow,
  type TestDesktop,
} from '../e2e/harness';
import { commitInPage, dispatchInPage, endTeamPlans } from '../e2e/harness/storeInPage';
import type { Camera } from './areas';
import { longNames, startSeededDesktop } from './sampleDesktops';

const entry = (page: Page, name: string) => page.getByRole('menuitem', { name });

/** The account's menus, dialogs and notices, and the service's pages that they lead to. */
export async function takeAccount(take: Camera): Promise<void> {
  const desktop = await startSeededDesktop(await namedService());
  // Splits at every space, so no single argument can contain one: `promotion box off` reaches
  // `manage` as three words. The longer Chinese texts below are written without spaces for that
  // reason.
  const order = (words: string) => manage(desktop.service.store, words.split(' '));
  try {
    addTeam(desktop.service, longNames.team, await desktop.service.signInUser('lin'));
    const { promotions } = desktop.service.store;
    promotions.put(
      'box',
      'https://news.test',
      'box.jpg',
      await picture('jpeg', 800, 880, ['#4d8dff', '#8a5cf6']),
    );
    await order('promotion link https://news.test 新版本上线，快来看看');
    promotions.put(
      'card',
      'https://news.test',
      'card.jpg',
      await picture('jpeg', 658, 800, ['#ffb02e', '#e5484d']),
    );
    const client = await desktop.start({ account: 'lin' });
    const page = await client.window('app');
    await button(page, '查看详情').waitFor();
    await take(page, 'account-promotions');
    await page.getByRole('dialog').getByLabel('关闭').click();
    // Both promotions are turned off before `menus` starts, which reloads the page and then looks
    // for its own dialogs.
    await order('promotion box off');
    const card = await client.window('promly');
    await take(card, 'account-promotion-card', { width: 329, height: 400 });
    await order('promotion card off');
    await menus(page, take);
    await states(page, order, take, () => webPages(desktop, take));
  } finally {
    await desktop.remove();
  }
}

async function menus(page: Page, take: Camera): Promise<void> {
  // Only focuses the entry after opening the person's menu. The focus leaves the entries below it
  // open, so callers can take the picture or click one of them straight away.
  const openSecurity = async () => {
    await button(page, longNames.person).click();
    await entry(page, '安全与隐私').focus();
  };
  await openSecurity();
  await take(page, 'account-menu');
  await entry(page, '开启独立密码').click();
  await button(page, '确定').click();
  await take(page, 'account-password-create');
  await page.getByLabel('输入独立密码').fill('opensesame');
  await page.getByLabel('确认密码').fill('opensesame');
  await page.keyboard.press('Enter');
  await page.getByText('独立密码设置成功').waitFor();
  // The reload makes the page ask for the password that was just set. A wrong one goes in first,
  // so that the picture shows the refusal, and then the right one opens the drive.
  await page.reload();
  const entered = page.getByPlaceholder('请输入独立密码');
  await entered.fill('not the one');
  await entered.press('Enter');
  await page.getByText('密码错误').waitFor();
  await take(page, 'account-password-enter');
  await entered.fill('opensesame');
  await entered.press('Enter');
  await openSecurity();
  await entry(page, '修改独立密码').click();
  await button(page, '确定').click();
  await take(page, 'account-password-modify');
  // Deleting is a tab of the dialog that was opened for modifying, so one opening gives both
  // pictures.
  await page.getByRole('tab', { name: '删除密码' }).click();
  await page.getByLabel('输入当前密码').fill('opensesame');
  await take(page, 'account-password-delete');
  // Confirming removes the password again. `states` reloads the page many times and never enters
  // one, so it relies on this step.
  await button(page, '确定').click();

  await button(page, longNames.person).click();
  await entry(page, '帮助与反馈').click();
  const feedback = page.frameLocator('iframe');
  await feedback.getByLabel('问题或建议').fill('希望可以按标签整理文件。');
  await take(page, 'account-feedback');
  await feedback.getByRole('button', { name: '提交' }).click();
  // `waitFor` fails when a locator matches several elements; `last` keeps it to one, even if the
  // text occurs more than once in the frame.
  await feedback.getByText('感谢你的反馈').last().waitFor();
  await take(page, 'account-feedback-sent');
  await feedback.getByRole('button', { name: '完成' }).click();

  await switchTo(page, longNames.team);
  await button(page, longNames.person).click();
  await take(page, 'account-team');
  await page.keyboard.press('Escape');
  await endTeamPlans(page, 3);
  await take(page, 'account-team-expired');
  await button(page, '返回个人云盘').click();

  // The recovery prompt and the login below are called up through the page's store, not by clicks
  // on the way to them.
  await dispatchInPage(page, 'userInfo/renderModalVerifyStrategy', { isSafeboxOpen: false });
  await page.getByRole('dialog', { name: '请设置密码找回方式' }).waitFor();
  await take(page, 'account-recovery-prompt');
  await button(page, '下次再说').click();

  // The login stays open after its picture. That does no harm, as `states` begins with a reload.
  await commitInPage(page, 'userInfo/showLogin');
  await page.frameLocator('#_kesh_login_frame').getByLabel('密码').waitFor();
  await take(page, 'account-login');
}

async function states(
  page: Page,
  order: (words: string) => Promise<string>,
  take: Camera,
  whileOverSpace: () => Promise<void>,
): Promise<void> {
  // Gives the order before it reloads, so that the page comes up with the new state. The other way
  // round, the page could load with the old one.
  const startAfter = async (words: string) => {
    await order(words);
    await page.reload();
  };
  // Five words after the split: two for the command, then the title, the text and the link.
  await startAfter(
    'notice popup 服务升级通知 本周六凌晨2:00至4:00服务升级，期间上传和下载会自动暂停，恢复后继续。 https://news.test',
  );
  await page.locator('.zv-modal-mask').waitFor();
  // The mask belongs to the main page, but the notice itself is a window of its own, found by a
  // part of its address and taken in one fixed size.
  const notice = await webWindow(page, '/notice/');
  await take(notice, 'account-notice', { width: 402, height: 350 });
  await page.evaluate(() => window.ZyvoJSBridge.app.closeModal());

  // The smaller space is set without a reload; the one reload in the next step brings up both
  // changes together.
  await order('space lin 1MB');
  await startAfter('state lin cleanup 30');
  const closeReminder = async () => {
    await button(page, '清理云盘').waitFor();
    await page.getByRole('dialog').getByLabel('关闭').click();
  };
  // Each of the two comes once the other is settled, and either may be the first.
  await page.getByRole('dialog').waitFor();
  // `isVisible` answers at once without waiting, which is why some dialog has to be there already.
  // If the reminder came first, it is closed here and the announcement follows. If not, the
  // announcement is gone through first and the reminder closed after it. Either way
  // `closeReminder` runs once.
  const isRemindedFirst = await button(page, '清理云盘').isVisible();
  if (isRemindedFirst) await closeReminder();
  await button(page, '查看详情').waitFor();
  await take(page, 'account-announcement');
  await button(page, '查看详情').click();
  await page.frameLocator('iframe').getByText('空间的计算').waitFor();
  await take(page, 'account-announcement-detail');
  await page.getByLabel('我已同意并阅读').check();
  await button(page, '进入Zyvo').click();
  if (!isRemindedFirst) await closeReminder();
  // The reminder was closed without a picture, so it is brought back here for `account-clean-up`.
  await button(page, '了解详情').click();
  await button(page, '清理云盘').waitFor();
  await take(page, 'account-clean-up');
  // Must run before the next order, which sets the account's state back to normal.
  await whileOverSpace();

  await startAfter('state lin normal');
  await page.getByRole('dialog', { name: '空间不足' }).waitFor();
  await take(page, 'account-space-used-up');

  await startAfter('state lin frozen');
  const frozen = await webWindow(page, '/vip_frozen');
  await button(frozen, '我已清理').waitFor();
  await take(frozen, 'account-frozen', { width: 402, height: 440 });
  await take(page, 'account-frozen-behind');
  await page.evaluate(() => window.ZyvoJSBridge.app.closeModal());

  await startAfter('state lin reset delete-all-files');
  await button(page, '了解详情').click();
  await page.getByRole('dialog').waitFor();
  await take(page, 'account-reset');
}

/**
 * Signs in to the service's website in a separate browser with the same account. The clean-up
 * picture is taken after a deletion, so this walk changes the files of the account.
 */
async function webPages({ serviceAddress }: TestDesktop, take: Camera): Promise<void> {
  const browser = await startWebBrowser(process.env, serviceAddress);
  try {
    const page = await browser.open(`${serviceAddress}/disk`);
    await page.getByLabel('Kesh账号').fill('lin');
    await page.getByLabel('密码').fill(TEST_PASSWORD);
    await take(page, 'web-login');
    await button(page, '登录').click();
    await page.getByRole('link', { name: '工作', exact: true }).click();
    await take(page, 'web-drive');
    await page.getByRole('link', { name: '清理云盘' }).click();
    await page.getByRole('checkbox').first().check();
    await button(page, '删除所选').click();
    await page.getByText('清空回收站').waitFor();
    await take(page, 'web-clean-up');
    const texts = {
      rules: '/product/zyvo.html',
      agreement: '/xy.html',
      privacy: '/privacy.html',
      browser: '/browser',
    };
    // The key names the picture and the value is the path: `rules` opens `/product/zyvo.html` and
    // gives `web-rules`.
    for (const [name, path] of Object.entries(texts)) {
      await page.goto(serviceAddress + path);
      await take(page, `web-${name}`);
    }
  } finally {
    await browser.close();
  }
}
