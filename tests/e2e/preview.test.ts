/*
 * Opens files of the drive in the preview and checks what is shown, paged to, deleted or refused.
 * Most tests fill a drive with made-up photos, PDFs or texts, open one by its name and follow the
 * dialog, which carries the name of the file shown. Photos are judged by their natural size and by
 * the colours of their quarters on screen, documents by the contents of the iframe. Where the
 * order of events matters, an interceptor or a route holds requests until the test lets them go.
 * The last test uses the separate preview window.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { ActivityAction } from '@service/store/activity';
import { pdfWithEndlessPage, pdfWithSlowPages, printedPdf } from '../samples/pdfs';
import { ORIENTATIONS, photo, quartersOnScreen, UPRIGHT } from '../samples/photos';
import {
  accessibilityFaults,
  button,
  desktopForTest,
  goTo,
  itemNamed,
  namedService,
  namesOnScreen,
  openDrive,
  recordingBrowser,
  type TestDesktop,
} from './harness';

/**
 * The exact match keeps 1.jpg from also finding a dialog named z1.jpg.
 */
const previewer = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true });
const open = (page: Page, name: string) => page.getByText(name, { exact: true }).click();

/**
 * Returns the files in the order of the given orientations, each named after its own: 6 becomes
 * 6.jpg.
 */
async function addPhotos({ service, user }: TestDesktop, orientations: number[]) {
  const files = [];
  for (const orientation of orientations) {
    const content = await photo(orientation, 1800, 1200);
    files.push(service.addFile(user.mainFolder, `${orientation}.jpg`, content));
  }
  return files;
}

/**
 * Takes the longer side, because a photo may come out as 1800 by 1200 or as 1200 by 1800 depending
 * on its orientation.
 */
async function expectUpright(page: Page, name: string, longSide: number): Promise<void> {
  const picture = page.getByRole('img', { name });
  const size = () =>
    picture.evaluate((it: HTMLImageElement) => Math.max(it.naturalWidth, it.naturalHeight));
  await expect.poll(size).toBe(longSide);
  await expect.poll(() => quartersOnScreen(page)).toBe(UPRIGHT);
}

it('pages through photos, each upright in both sizes, and deletes the one that was meant', async () => {
  // Settled at first, so requests pass. The interceptor reads the variable at each request, and a
  // new promise put here later holds those that follow.
  let deleting = Promise.resolve();
  const { page } = await openDrive({
    fill: (desktop) => addPhotos(desktop, ORIENTATIONS),
    intercept: () => deleting.then(() => false),
  });
  // The order of the names is read after all eight are listed, since the paging below relies on
  // it.
  await expect.poll(() => namesOnScreen(page)).toHaveLength(8);
  const names = await namesOnScreen(page);
  await open(page, names[0]!);
  for (const name of names) {
    await expectUpright(page, name, 750);
    await button(page, '查看原图').click();
    await expectUpright(page, name, 1800);
    await page.keyboard.press('ArrowRight');
  }
  await button(page, '旋转').click();
  await expect.poll(() => quartersOnScreen(page)).toBe('gyrb');
  await button(page, '显示缩略图').click();
  expect(await accessibilityFaults(page)).toEqual([]);

  await button(page, names[1]!).click();
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).click();
  await page.getByText('确定要删除这个文件？').waitFor();
  // The question is still open. Whatever this key does, the deletion must concern names[1] and
  // nothing else, as the list at the end shows.
  await page.keyboard.press('Backspace');
  let letDelete = () => {};
  // From here on requests wait, the deletion among them. The user pages from names[1] to names[3]
  // in the meantime, and the late answer must not move the preview away from there.
  deleting = new Promise((resolve) => (letDelete = resolve));
  await button(page, '确定').click();
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowRight');
  await previewer(page, names[3]!).waitFor();
  letDelete();
  await button(page, names[1]!).waitFor({ state: 'detached' });
  await previewer(page, names[3]!).waitFor();

  await button(page, '视图').click();
  await page.getByRole('menuitemradio', { name: '全屏模式' }).click();
  await button(page, '退出全屏模式').click();
  await button(page, '视图').click();
  // The first Escape closes the menu and leaves the preview open; the second closes the preview.
  await page.keyboard.press('Escape');
  await previewer(page, names[3]!).waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await namesOnScreen(page)).toEqual(names.filter((name) => name !== names[1]));

  // What was seen last is meant from now on.
  await page.keyboard.press('Delete');
  await page.getByRole('dialog').getByTitle(names[3]!).waitFor();
  await button(page, '确定').click();
  await itemNamed(page, names[3]!).waitFor({ state: 'detached' });
  // names[0] was the one clicked in the list, and it has to survive a deletion that follows the
  // preview.
  expect(await itemNamed(page, names[0]!).count()).toBe(1);
});

it('pages on through pictures that the view had not listed yet, also after a deletion', async () => {
  // Has to be more than the view lists at first, or the paging would not reach beyond it.
  const COUNT = 110;
  const content = await photo(1, 60, 40);
  const { page } = await openDrive({
    fill({ service, user }) {
      for (let number = 1; number <= COUNT; number++) {
        service.addFile(user.mainFolder, `${number}.jpg`, content);
      }
    },
  });
  const shownName = () => page.getByRole('dialog').getAttribute('aria-label');
  await page
    .getByText(/^\d+\.jpg$/)
    .first()
    .click();
  const deleted = await shownName();
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).click();
  await button(page, '确定').click();
  await previewer(page, deleted!).waitFor({ state: 'detached' });

  // Starts with the deleted picture and the one that took its place, so 108 steps remain. A name
  // that came twice would keep the poll below from passing.
  const seen = new Set([deleted, await shownName()]);
  while (seen.size < COUNT) {
    await page.keyboard.press('ArrowRight');
    await expect.poll(async () => seen.has(await shownName())).toBe(false);
    seen.add(await shownName());
  }
  // At the last picture there is nothing to go on to, so the button is gone.
  await button(page, '下一张').waitFor({ state: 'detached' });
});

it('pages on to pictures behind a long row of documents, and through all of a group', async () => {
  const GROUP = 25;
  const content = await photo(1, 60, 40);
  const { page } = await openDrive({
    fill({ service, user }) {
      const add = (name: string) => service.addFile(user.mainFolder, name, content).id;
      // One transaction for the 323 files, which saves a commit for each.
      service.store.transaction(() => {
        for (const name of ['a.jpg', 'y.jpg', 'z.jpg']) add(name);
        // By name these lie between a.jpg and y.jpg, so the next picture is 320 documents away.
        for (let number = 0; number < 320; number += 1) add(`b${number}.txt`);
      });
      for (let number = 1; number <= GROUP; number += 1) {
        const file = service.addFile(user.mainFolder, `z${number}.jpg`, content).id;
        // The pictures need entries in the activity to appear as a group of 25 under the recent
        // files.
        service.store.activity.add(Number(user.tickets.uin), ActivityAction.uploaded, { file });
      }
    },
  });
  await open(page, 'a.jpg');
  for (const name of ['y.jpg', 'z.jpg', 'z1.jpg']) {
    await button(page, '下一张').click();
    await previewer(page, name).waitFor();
  }
  await page.keyboard.press('Escape');

  await goTo(page, '最近');
  const group = itemNamed(page, `${GROUP}张图片`);
  await group
    .getByTitle(/\.jpg$/)
    .first()
    .click();
  const shownName = () => page.getByRole('dialog').getAttribute('aria-label');
  const seen = new Set([await shownName()]);
  while (seen.size < GROUP) {
    await page.keyboard.press('ArrowRight');
    // Waits for the step to arrive before the next key press; otherwise a name could be skipped
    // unseen.
    await expect.poll(async () => seen.has(await shownName())).toBe(false);
    seen.add(await shownName());
  }
  await button(page, '下一张').waitFor({ state: 'detached' });
});

it('says of which pictures it cannot show the original, whatever their names promise', async () => {
  const whole = await photo(1, 1800, 1200);
  const tiff = await sharp(whole).tiff().toBuffer();
  const { page } = await openDrive({
    fill({ service, user }) {
      // The first 2,000 bytes of a JPEG hold its beginning but not the whole picture, so a part
      // can still be shown.
      service.addFile(user.mainFolder, 'cut off.jpg', whole.subarray(0, 2000));
      service.addFile(user.mainFolder, 'tiff.jpg', tiff);
      service.addFile(user.mainFolder, 'words.jpg', Buffer.from('no picture'));
    },
  });
  // An outage keeps a picture away only until the user comes to it again.
  await page.route('**/thumb/**', (route) => route.abort());
  await open(page, 'tiff.jpg');
  await page.getByText('加载图片失败，请下载后查看').waitFor();
  await page.unroute('**/thumb/**');
  // Going away and coming back makes the preview ask for the picture again, now that the route is
  // gone.
  await page.keyboard.press('ArrowRight');
  await page.keyboard.press('ArrowLeft');
  await expectUpright(page, 'tiff.jpg', 750);
  await page.keyboard.press('Escape');

  // What is known at once doesn't wait until the whole picture has come a second time.
  let letCome = () => {};
  const slowness = new Promise<void>((resolve) => (letCome = resolve));
  await page.route('**/thumb/**', async (route) => {
    // Requests made by fetch wait, while those of img elements have the type 'image' and go on.
    // The messages below therefore have to appear before letCome() is called.
    if (route.request().resourceType() === 'fetch') await slowness;
    await route.continue();
  });
  await open(page, 'words.jpg');
  await page.getByText('加载图片失败，请下载后查看').waitFor();
  await page.keyboard.press('Escape');
  await open(page, 'tiff.jpg');
  await button(page, '查看原图').click();
  await page.getByText('加载原图失败').waitFor();
  await page.keyboard.press('Escape');
  letCome();

  await open(page, 'cut off.jpg');
  await page.getByText('图片不完整，只能显示一部分').waitFor();
  // count() does not wait, so it is read after the message has settled what the preview offers.
  expect(await button(page, '查看原图').count()).toBe(0);
  await button(page, '放大').waitFor();

  await button(page, '下一张').click();
  await button(page, '查看原图').click();
  await page.getByText('加载图片失败，请下载后查看').waitFor();
  expect(await button(page, '查看原图').count()).toBe(0);
  // After the original has failed, the smaller version is on screen again.
  await expectUpright(page, 'tiff.jpg', 750);
});

it('shows a PDF and a text, plays a film, and offers the download of the rest', async () => {
  const desktop = await desktopForTest(await namedService());
  const { service, user, home } = desktop;
  const add = (name: string, content: Buffer) => service.addFile(user.mainFolder, name, content);
  add(
    '手册.pdf',
    await printedPdf('<h1>用户手册</h1><a href="https://zyvo.example/help">帮助</a>'),
  );
  // These bytes are no valid UTF-8. As GBK they read 中文, which the frame has to show, so the
  // encoding must be recognised.
  add('旧.text', Buffer.from([0xd6, 0xd0, 0xce, 0xc4]));
  add('海边.webm', await readFile(new URL('fixtures/film.webm', import.meta.url)));
  add('歌.mp3', Buffer.from('song'));
  const browser = await recordingBrowser(desktop);
  const client = await desktop.start({ environment: browser.environment });
  const page = await client.window('app');
  const frame = page.frameLocator('iframe');

  await open(page, '手册.pdf');
  await frame.getByText('1 / 1').waitFor();
  // Text taken from a PDF can contain compatibility forms of characters; NFKC turns them into the
  // ordinary ones before the comparison.
  await expect
    .poll(async () => (await frame.locator('.textLayer').textContent())?.normalize('NFKC'))
    .toContain('手册');
  // A colour value under 99 in the top 400 rows counts as ink, for on white paper the values are
  // 255.
  const hasInk = (canvas: HTMLCanvasElement) =>
    canvas
      .getContext('2d')!
      .getImageData(0, 0, canvas.width, 400)
      .data.some((value) => value < 99);
  await expect.poll(() => frame.locator('canvas').first().evaluate(hasInk)).toBe(true);
  await frame.getByRole('link').click();
  expect(await browser.nextAddress()).toBe('https://zyvo.example/help');
  const press = () => frame.getByText('1 / 1').click();
  // Each listener runs once, so one press causes one attempt to leave the frame: first a new
  // window, then a navigation of the frame itself. Both must end up in the user's browser.
  await frame.locator('body').evaluate((body) => {
    const openPage = () => void window.open('https://zyvo.example/popup');
    body.addEventListener('click', openPage, { once: true });
  });
  await press();
  expect(await browser.nextAddress()).toBe('https://zyvo.example/popup');
  await frame.locator('body').evaluate((body) => {
    const download = () => void (location.search += '&content');
    body.addEventListener('click', download, { once: true });
  });
  await press();
  // The redirect is not followed, because its location header is what gets checked.
  const handedOver = await fetch(await browser.nextAddress(), { redirect: 'manual' });
  expect(handedOver.headers.get('location')).toContain('content');
  await button(page, '视图').click();
  // Clicks inside an iframe do not reach the surrounding page, yet the open menu has to close.
  await press();
  await page.getByRole('menu').waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  await open(page, '旧.text');
  await frame.getByText('中文').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: '删除' }).click();
  await button(page, '确定').click();
  await previewer(page, '旧.text').waitFor({ state: 'detached' });
  await itemNamed(page, '旧.text').waitFor({ state: 'detached' });

  await open(page, '歌.mp3');
  await page.getByText('此文件类型无法预览，推荐下载后打开').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: '下载' }).click();
  await page
    .getByRole('dialog', { name: /下载/ })
    .getByRole('button', { name: '下载', exact: true })
    .click();
  // The file may not exist yet, which reads as empty text until the download is done.
  await expect
    .poll(() => readFile(join(home, 'Downloads/歌.mp3'), 'utf8').catch(() => ''))
    .toBe('song');

  await open(page, '海边.webm');
  // A film opens in the player's own window and not in the dialog.
  const player = await client.player();
  await player.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 0);
});

it('shows a picture and a document where the client reaches the service by another name than its own', async () => {
  const desktop = await desktopForTest(await namedService());
  const { service, user } = desktop;
  service.addFile(user.mainFolder, 'near.jpg', await photo(1, 1800, 1200));
  service.addFile(user.mainFolder, 'near.text', Buffer.from('read here'));
  const client = await desktop.start({
    serviceAddress: service.address.replace('zyvo.localhost', '127.0.0.1'),
  });
  const page = await client.window('app');
  const thumbnail = page.locator('img[src*="/thumb/"]');
  // A natural width of 64 shows that the thumbnail has really loaded under the other host name.
  await expect.poll(() => thumbnail.evaluate((it: HTMLImageElement) => it.naturalWidth)).toBe(64);
  await open(page, 'near.text');
  await page.frameLocator('iframe').getByText('read here').waitFor();
});

it('says that a document has not come, and closes by its key all the same', async () => {
  const faults = new Faults();
  // The document's request is cut without end, so the preview must give up and say so, while a
  // second request stays open.
  faults.plan('/zyvo_previewer', { kind: 'cut' }, Infinity);
  faults.hold('/favicon');
  const { page } = await openDrive({
    ...(await namedService()),
    intercept: faults.intercept,
    fill: ({ service, user }) =>
      void service.addFile(user.mainFolder, 'lost.text', Buffer.from('text')),
  });
  await open(page, 'lost.text');
  await previewer(page, 'lost.text').click();
  await page.getByText('加载失败，请稍后重试').waitFor();
  // The key is pressed after the frame has disappeared, so it goes to the page around it.
  await page.locator('iframe').waitFor({ state: 'hidden' });
  await page.keyboard.press('Escape');
  await previewer(page, 'lost.text').waitFor({ state: 'detached' });
});

it('gives a document the keyboard though the service answers nothing more', async () => {
  const { page } = await openDrive({
    ...(await namedService()),
    // A promise that does not settle keeps this request open for the whole test; the others
    // resolve to false and are answered as usual.
    intercept: ({ url }) =>
      url === '/favicon.ico' ? new Promise<never>(() => {}) : Promise.resolve(false),
    fill: ({ service, user }) =>
      void service.addFile(user.mainFolder, 'read.text', Buffer.from('text')),
  });
  await open(page, 'read.text');
  const text = page.frameLocator('iframe').getByText('text', { exact: true });
  // Evaluated on an element of the frame, so document is the frame's own and must have the
  // keyboard.
  await expect.poll(() => text.evaluate(() => document.hasFocus())).toBe(true);
});

it('lets go of a faulty PDF at once, however much is wrong with it', async () => {
  const { page } = await openDrive({
    ...(await namedService()),
    fill: ({ service, user }) =>
      void service.addFile(user.mainFolder, 'faulty.pdf', pdfWithSlowPages(400)),
  });
  await open(page, 'faulty.pdf');
  // A canvas for page 2 means that drawing is under way, and closing has to work in the middle of
  // it.
  await page.frameLocator('iframe').locator('[data-page-number="2"] canvas').waitFor();
  await page.keyboard.press('Escape');
  await previewer(page, 'faulty.pdf').waitFor({ state: 'detached' });
});

it('leaves out the page of a PDF that takes for ever to draw, and goes on working meanwhile', async () => {
  const { page } = await openDrive({
    ...(await namedService()),
    fill: ({ service, user }) =>
      void service.addFile(user.mainFolder, 'endless.pdf', pdfWithEndlessPage()),
  });
  const frame = page.frameLocator('iframe');
  const pageOf = (number: number) => frame.locator(`[data-page-number="${number}"]`);
  await open(page, 'endless.pdf');
  await pageOf(2).getByText('该页无法预览，请下载后查看').waitFor();
  // Page 3 comes after the one that was given up, so its canvas shows that drawing went on.
  await pageOf(3).scrollIntoViewIfNeeded();
  await pageOf(3).locator('canvas').waitFor();
  await page.keyboard.press('Escape');
  await previewer(page, 'endless.pdf').waitFor({ state: 'detached' });
});

it('opens the preview window on the picture asked for, and on the next request in its place', async () => {
  const desktop = await desktopForTest({ ...(await namedService()), display: true });
  // The second file is 6.jpg, which lies between the other two whether the list runs up or down.
  const [, second] = await addPhotos(desktop, [3, 6, 8]);
  const { service, user } = desktop;
  const text = service.addFile(user.mainFolder, '说明.txt', Buffer.from('请先阅读'));
  const client = await desktop.start();
  const main = await client.window('app');
  // The void keeps evaluate from waiting for whatever preview() returns.
  const ask = (request: Parameters<Window['ZyvoJSBridge']['ui']['preview']>[0]) =>
    main.evaluate((asked) => void window.ZyvoJSBridge.ui.preview(asked), request);

  await itemNamed(main, text.name).waitFor();
  // The index says 0 while the id is that of 6.jpg, and 6.jpg has to appear, so the id decides.
  await ask({ fileItem: { dir_key: user.mainFolder }, currentIndex: 0, currentId: second!.key });
  const page = await client.window('preview');
  await expectUpright(page, '6.jpg', 750);
  await button(page, '查看原图').click();
  await expectUpright(page, '6.jpg', 1800);
  await button(page, '下一张').click();
  // The neighbour is 3.jpg or 8.jpg depending on the direction of the list, and either will do.
  await page.getByRole('heading', { name: /^[38]\.jpg/ }).waitFor();
  expect(await accessibilityFaults(page)).toEqual([]);

  // The text must appear in the same page object, which shows that the open window is used again.
  await ask({ fileItem: { file_id: text.key, filename: text.name }, currentIndex: 0 });
  await page.frameLocator('iframe').getByText('请先阅读').waitFor();
});
