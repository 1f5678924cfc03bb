/*
 * Checks that presses and keystrokes act once and on the thing they were aimed at, while answers
 * are slow or parts of the page are still moving in. The tests open a drive of their own and share
 * nothing but the dialog counter. Where timing matters, an answer of the service is held back by
 * name or path, the user acts meanwhile, and the function that the hold returned lets it go. Where
 * movement matters, the page's animations are set to chosen times and the spot is probed, so no
 * real waiting decides the result.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { TEST_PASSWORD } from '@service/testing';
import { packed } from '../samples/archives';
import { photo } from '../samples/photos';
import {
  button,
  chooseFromMenu,
  goTo,
  itemNamed,
  namedService,
  openDrive,
  webBrowserForTest,
} from './harness';
import { commitInPage } from './harness/storeInPage';

/**
 * Counts at once without waiting, so a zero means something only after another line has waited for
 * the page to settle.
 */
const dialogs = (page: Page) => page.getByRole('dialog').count();

it('takes no key from a note, and asks once what was pressed twice', async () => {
  const faults = new Faults();
  const { page } = await openDrive({
    intercept: faults.intercept,
    fill({ service, user }) {
      service.addFile(user.mainFolder, 'a.zip', packed('zip', { 'a.txt': 'a' }));
    },
  });
  // Both holds stand before the menu choice that starts the unpacking, so neither answer can slip
  // through early. The second stays on after the first is released, which keeps the task
  // unfinished until its dialog has been seen.
  const letUnpack = faults.hold('FilePreviewCompressedFileDecompress');
  const letFinish = faults.hold('FilePreviewCompressedFileProgressQuery');
  await chooseFromMenu(page, 'a.zip', '解压到所在目录');
  await goTo(page, '笔记');
  await button(page, '新建笔记').click();
  // Typing goes to whatever has the focus, so the empty editor must have it first.
  await page.locator('.ql-blank:focus').waitFor();
  await page.keyboard.type('before ');
  letUnpack();
  const words = 'what is written while the service answers';
  // 41 characters at 50 ms take about two seconds, so the released answer comes in the middle of
  // the typing. A dialog that took the focus would swallow letters, and the comparison of the text
  // would show it.
  await page.keyboard.type(words, { delay: 50 });
  expect(await page.locator('.ql-editor').innerText()).toBe(`before ${words}`);
  expect(await dialogs(page)).toBe(0);
  await goTo(page, '最近');
  await page.getByRole('dialog', { name: '解压' }).waitFor();
  letFinish();
  await page.getByText('解压完成').waitFor();

  const activity = page.getByRole('group', { name: '今天' }).getByRole('option');
  await activity.filter({ hasText: 'a.txt' }).click({ position: { x: 400, y: 20 } });
  // The second press of the pair must neither open another question nor answer the first: a single
  // cancel has to leave no dialog and a.txt still in the list.
  await button(page, '删除').dblclick();
  await button(page, '取消').click();
  await goTo(page, '全部');
  await itemNamed(page, 'a.txt').waitFor();
  expect(await dialogs(page)).toBe(0);
});

it('takes no press that was meant for what lay there before', async () => {
  const picture = await photo(1, 60, 40);
  const { page } = await openDrive({
    fill({ service, user }) {
      service.addFile(user.mainFolder, 'a.pdf');
      service.addFile(user.mainFolder, 'b.jpg', picture);
    },
  });
  /** What a press meets in the middle of that part at some times after it has come. */
  const pressed = (part: string) =>
    page.evaluate(
      (selector) =>
        new Promise((resolve) =>
          new MutationObserver((_, observer) => {
            const wanted = document.querySelector(`[role=dialog] ${selector}`);
            if (!wanted) return;
            // The measuring changes nothing that should be measured again, so the observer ends
            // with the first sight of the part.
            observer.disconnect();
            const animations = document.getAnimations();
            const pressAfter = (time: number) => {
              // Setting the time moves every animation found at that moment, and reading the box
              // right after forces the layout. The four samples are therefore taken in one go,
              // without real time passing.
              for (const animation of animations) animation.currentTime = time;
              const { x, y, width, height } = wanted.getBoundingClientRect();
              const met = document.elementFromPoint(x + width / 2, y + height / 2)!;
              const parts =
                'button, iframe, .zv-dialog, .zv-dialog-layer, .previewer, .previewer-layer';
              // The innermost element may be an icon or a text, so the nearest listed ancestor
              // stands for it. The tag name comes in capitals.
              return met.closest(parts)!.tagName;
            };
            resolve([0, 250, 450, 600].map(pressAfter));
          }).observe(document.body, { childList: true, subtree: true }),
        ),
      part,
    );
  // Not awaited yet: the observer has to be in place before the click, since it reacts only to
  // later changes.
  const inPreviewer = pressed('iframe');
  await itemNamed(page, 'a.pdf').getByTitle('a.pdf').click();
  // The frame shows once its page has told that it is there.
  expect(await inPreviewer).toEqual(['SECTION', 'SECTION', 'DIV', 'DIV']);
  await page.keyboard.press('Escape');
  const overPicture = pressed('.tools button');
  await itemNamed(page, 'b.jpg').getByTitle('b.jpg').click();
  // The entries belong to 0, 250, 450 and 600 ms: up to 250 the press still meets a section, and
  // from 450 on the button.
  expect(await overPicture).toEqual(['SECTION', 'SECTION', 'BUTTON', 'BUTTON']);
  await page.keyboard.press('Escape');
  await goTo(page, '回收站');
  const inDialog = pressed('iframe');
  await button(page, '更多帮助').click();
  expect(await inDialog).toEqual(['DIV', 'DIV', 'SECTION', 'IFRAME']);
});

it('takes a press at once after a change of the tab at the sign-in', async () => {
  const { page } = await openDrive();
  await page.getByText('暂无文件').waitFor();
  await commitInPage(page, 'userInfo/showLogin');
  const tab = page.getByRole('tab', { name: 'Tolli账号登录' });
  const met = await tab.evaluate(async (it: HTMLElement) => {
    // Puts the opening movement of the sign-in behind it, so what is probed depends on the tab
    // change alone.
    for (const animation of document.getAnimations()) animation.currentTime = 600;
    it.click();
    // One frame lets the page draw the new tab. Click and probe share one call into the page, so
    // no round trip gives it extra time.
    await new Promise(requestAnimationFrame);
    const { x, y, width, height } = document
      .querySelector('[role=tabpanel]')!
      .getBoundingClientRect();
    return document.elementFromPoint(x + width / 2, y + height / 2)!.id;
  });
  expect(met).toBe('_tl_login_frame');
});

it('sends a form of its pages once, though it is pressed twice on a slow line', async () => {
  const faults = new Faults();
  let arrived = 0;
  const drive = await openDrive({
    ...(await namedService()),
    intercept(request, response) {
      // Counted before the hold gets the request, so a held form counts on arrival. Loading the
      // page uses the same path but another method.
      if (request.method === 'POST' && request.url === '/team/new') arrived += 1;
      return faults.intercept(request, response);
    },
  });
  const browser = await webBrowserForTest(drive);
  const web = await browser.open(`${drive.serviceAddress}/team/new`);
  await web.getByLabel('Kesh账号').fill('mira');
  await web.getByLabel('密码').fill(TEST_PASSWORD);
  await button(web, '登录').click();
  await web.getByLabel('团队名称').fill('design');
  await web.getByLabel('创建人手机').fill('13800000000');
  const letGo = faults.hold('/team/new');
  // The place is taken once and pressed with the bare mouse, because a locator's click would wait
  // for a disabled button to be enabled again.
  const { x, y } = (await button(web, '创建').boundingBox())!;
  await web.mouse.click(x + 5, y + 5);
  // The second press must fall while the first form is known to be waiting for its answer.
  await expect.poll(() => arrived).toBe(1);
  await web.mouse.click(x + 5, y + 5);
  letGo();
  await web.getByText('团队已创建').waitFor();
  expect(arrived).toBe(1);
});
