/*
 * Takes scenes of the component gallery, whose data is made up, for states that are hard to reach
 * or to repeat in the real drive. `takeComponents` goes through the table `pictures`: it loads a
 * scene in a new page, lets the entry's `act` bring about the state and then calls the camera.
 */
import type { Page } from 'playwright-core';
import type { Camera } from './areas';
import { longNames } from './sampleDesktops';
import { openGallery } from './openGallery';

interface Picture {
  name: string;
  /**
   * Goes to the gallery's `addressOf`; options follow the scene's name, as in
   * `Frame&mode=thumb&pictures`.
   */
  scene: string;
  /**
   * Runs once the scene has loaded and before the picture. Without it the scene is taken as it
   * comes up.
   */
  act?: (page: Page) => Promise<unknown>;
}

/**
 * A point in a row away from the name, where a click selects the row.
 */
const blank = { position: { x: 500, y: 26 } };

/** What the drive alone doesn't bring up, and the drive with always the same made-up files. */
const pictures: Picture[] = [
  {
    name: 'sample-list',
    scene: 'Frame',
    act: (page) => page.getByRole('option').nth(5).hover(blank),
  },
  {
    name: 'sample-selection',
    scene: 'Frame',
    async act(page) {
      const rows = page.getByRole('option');
      await rows.nth(3).click(blank);
      // With Control held, a row joins the selection: rows 3, 4 and 6, counted from 0, end up
      // selected and row 5 between them does not.
      await rows.nth(4).click({ ...blank, modifiers: ['Control'] });
      await rows.nth(6).click({ ...blank, modifiers: ['Control'] });
      // Takes the pointer off the rows, so that none is drawn as hovered.
      await page.mouse.move(0, 0);
    },
  },
  { name: 'sample-thumbnails', scene: 'Frame&mode=thumb&pictures' },
  {
    name: 'dialog-question',
    scene: 'Frame',
    act: (page) =>
      page.evaluate(`zvConfirm.alert({
        title: '删除文件', msg: '确定要删除这个文件吗？', desc: '已删除的文件可以在回收站找回' })`),
  },
  {
    name: 'dialog-input',
    scene: 'Frame',
    act: (page) => page.evaluate(`zvInputBox.show({ title: '解压密码', placeholder: '输入密码' })`),
  },
  {
    name: 'dialog-notice',
    scene: 'Frame',
    // `evaluate` waits for a promise that its expression returns. `void` drops it, so the picture
    // doesn't have to wait for an answer to the notice.
    act: (page) =>
      page.evaluate(
        `void showNativeNotice('下载重复文件', '“${longNames.document}”已在下载列表中', '要重新下载吗？')`,
      ),
  },
  {
    name: 'dialog-progress',
    scene: 'Frame',
    act: (page) =>
      page.evaluate(`{
        zvProgressBox.show({ title: '解压', msg: '正在解压', desc: '${longNames.archive}', total: '%' });
        zvProgressBox.update(45);
      }`),
  },
  {
    name: 'toast-progress',
    scene: 'Frame',
    act: (page) => page.evaluate(`zvProgress.show('正在删除', 10), zvProgress.update(3)`),
  },
  {
    name: 'toast-long',
    scene: 'Frame',
    async act(page) {
      await page.getByRole('option').nth(3).click(blank);
      // A minute is long enough for the toast to outlast a camera that looks at the page in
      // several sizes.
      await page.evaluate(`zvToast.warn({ duration: 60000, actionText: '查看',
        message: '部分文件删除失败:文件“2026年第一季度产品设计总结与下一阶段计划...”正在被其他成员编辑' })`);
    },
  },
  { name: 'pieces', scene: 'Pieces' },
  { name: 'group-pictures', scene: 'Pop' },
  { name: 'group-note', scene: 'Pop&kind=note' },
  { name: 'group-markdown', scene: 'Pop&kind=markdown' },
];

export async function takeComponents(take: Camera): Promise<void> {
  const gallery = await openGallery();
  try {
    for (const { name, scene, act } of pictures) {
      // A new page for each picture, so that no dialog, toast or selection carries over to the
      // next.
      const page = await gallery.browser.newPage({ viewport: { width: 1200, height: 798 } });
      page.setDefaultTimeout(120_000);
      page.on('pageerror', (error) => console.error(`${name}: ${error.stack}`));
      page.on('console', (message) => {
        if (['warning', 'error'].includes(message.type()))
          console.error(`${name}: ${message.text()}`);
      });
      await page.goto(gallery.addressOf(scene));
      // `attached` only asks that the scene has been put into the page, since its first element
      // need not be visible.
      await page.locator('#app > *').first().waitFor({ state: 'attached' });
      await page.waitForLoadState('networkidle');
      await act?.(page);
      await take(page, name);
      await page.close();
    }
  } finally {
    await gallery.close();
  }
}
