/*
 * A script for the command line that saves one PNG for each entry of its table, without a camera
 * or a running client. It starts the gallery, opens each scene in a new page, lets `act` bring
 * about the state and writes the screenshot to the target folder. The second argument limits the
 * run to some of the pictures. Everything runs at the top level when the module is loaded, so
 * importing it would start a run.
 */
import { mkdirSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { openGallery } from './openGallery';

/**
 * Takes pictures of the main window's components with made-up data:
 * `npx tsx tests/pictures/gallery.ts <folder> [scene]`.
 */
const root = resolve(dirname(fileURLToPath(import.meta.url)), '../..');
/**
 * The first two entries of `argv` are Node and the script. `shots frame` gives the folder `shots`,
 * relative to the current directory, and the filter `frame`. Without arguments all pictures go to
 * `out/pictures` under the root; a filter can only follow a folder.
 */
const [target = join(root, 'out/pictures'), wanted] = process.argv.slice(2);

interface Picture {
  name: string;
  scene: string;
  /**
   * Size of the viewport, 1200 by 798 where it is left out.
   */
  size?: { width: number; height: number };
  act?: (page: Page) => Promise<void>;
}

const pictures: Picture[] = [
  { name: 'frame', scene: 'Frame' },
  {
    name: 'frame-selection',
    scene: 'Frame',
    act: async (page) => {
      const rows = page.getByRole('option');
      await rows.nth(3).click({ position: { x: 500, y: 26 } });
      await rows.nth(4).click({ position: { x: 500, y: 26 }, modifiers: ['Control'] });
      await rows.nth(6).click({ position: { x: 500, y: 26 }, modifiers: ['Control'] });
    },
  },
  {
    name: 'frame-keyboard',
    scene: 'Frame',
    act: async (page) => {
      await page.getByRole('listbox').focus();
      // Pressed one after the other, as each key acts on what the last one left: two steps down,
      // one more that extends the selection, then the menu for it.
      for (const key of ['ArrowDown', 'ArrowDown', 'Shift+ArrowDown', 'ContextMenu']) {
        await page.keyboard.press(key);
      }
    },
  },
  {
    name: 'frame-thumbs',
    scene: 'Frame&mode=thumb&pictures',
    act: async (page) => {
      await page
        .getByRole('option')
        .nth(11)
        .click({ position: { x: 4, y: 130 } });
      // Control adds this thumbnail to the one clicked before, so two that lie apart are selected.
      await page
        .getByRole('option')
        .nth(2)
        .click({ position: { x: 4, y: 130 }, modifiers: ['Control'] });
    },
  },
  { name: 'frame-pictures', scene: 'Frame&pictures', size: { width: 1200, height: 900 } },
  { name: 'frame-large', scene: 'Frame&mode=thumb', size: { width: 1920, height: 1080 } },
  {
    name: 'frame-menu',
    scene: 'Frame',
    act: (page) => page.getByRole('button', { name: '新建' }).click(),
  },
  { name: 'list', scene: 'List' },
  { name: 'pieces', scene: 'Pieces' },
  { name: 'pop-images', scene: 'Pop' },
  { name: 'pop-note', scene: 'Pop&kind=note' },
  { name: 'pop-markdown', scene: 'Pop&kind=markdown' },
  {
    name: 'list-selection',
    scene: 'List',
    act: async (page) => {
      const rows = page.getByRole('option');
      await rows.nth(3).click({ position: { x: 600, y: 26 } });
      await rows.nth(6).click({ position: { x: 600, y: 26 }, modifiers: ['Control'] });
    },
  },
  { name: 'thumbs', scene: 'Thumbs', act: (page) => page.getByRole('option').nth(6).hover() },
  {
    name: 'confirm',
    scene: 'Dialogs',
    act: (page) =>
      page.evaluate(`zvConfirm.alert({
        title: '删除文件', msg: '确定要删除这个文件吗？', desc: '已删除的文件可以在回收站找回' })`),
  },
  {
    name: 'input-box',
    scene: 'Dialogs',
    act: (page) =>
      page.evaluate(`zvInputBox.show({ title: '创建文件夹', placeholder: '输入名称' })`),
  },
  {
    name: 'notice',
    scene: 'Dialogs',
    act: async (page) => {
      // `void` hides the notice's promise from `evaluate`, which would otherwise wait for it
      // before the screenshot.
      await page.evaluate(
        `void showNativeNotice('下载重复文件', '“季度总结.docx”已在下载列表中', '要重新下载吗？')`,
      );
    },
  },
  {
    name: 'menu-and-toast',
    scene: 'Dialogs',
    // Both are raised in one block, so a single picture shows the toast and the menu. `secItems`
    // holds the entries of a submenu.
    act: (page) =>
      page.evaluate(`{
        zvToast.ok('新建文件夹成功');
        zvContextmenu.show({ position: { x: 640, y: 300 }, items: [
          { name: '下载', method: 'download', subIcon: 'turbo', subName: '极速' },
          { name: '分享', method: 'share', split: true },
          { name: '视图', secItems: [
            { name: '列表', icon: 'sel', selected: true, method: 'listShow' },
            { name: '缩略图', icon: 'sel', method: 'thumbShow' } ] },
          { name: '重命名', method: 'rename' } ] });
      }`),
  },
];

// With `recursive`, missing parents are made as well, and a folder that already exists is no
// error.
mkdirSync(target, { recursive: true });
const gallery = await openGallery();
try {
  for (const { name, scene, size, act } of pictures) {
    // Compares with the start of the picture's name, not with its scene: `frame` takes the seven
    // pictures from `frame` to `frame-menu`, and `list` also takes `list-selection`. A filter that
    // fits nothing saves nothing and raises no error.
    if (wanted && !name.startsWith(wanted)) continue;
    const page = await gallery.browser.newPage({ viewport: size ?? { width: 1200, height: 798 } });
    // Errors and warnings of the page are printed with the picture's name and don't stop the run.
    page.on('pageerror', (error) => console.error(`${name}: ${error.stack}`));
    page.on('console', (message) => {
      if (['warning', 'error'].includes(message.type()))
        console.error(`${name}: ${message.text()}`);
    });
    await page.goto(gallery.addressOf(scene));
    await page.waitForLoadState('networkidle');
    await act?.(page);
    // Leaves a moment for what `act` set in motion to settle.
    await page.waitForTimeout(300);
    await page.screenshot({ path: join(target, `${name}.png`) });
    await page.close();
  }
} finally {
  await gallery.close();
}
