import { mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { seedAccount } from '../../service/seed';
import { testPassword } from '../../service/testing';
import { startDesktop } from '../e2e/harness';

/**
 * Takes pictures of the drive in the built client, with a seeded account, in a small and a large
 * window: `npx tsx tests/pictures/drive.ts [folder]`.
 */
const root = resolve(fileURLToPath(import.meta.url), '../../..');
const [target = join(root, 'out/pictures')] = process.argv.slice(2);
const sizes = [
  { width: 1200, height: 798 },
  { width: 1680, height: 1050 },
];

mkdirSync(target, { recursive: true });
const dataFolder = mkdtempSync(join(tmpdir(), 'drive-pictures-'));
await seedAccount(dataFolder, 'lin', testPassword, '林一');
const desktop = await startDesktop({ dataFolder });
try {
  // A first sign-in would be welcomed by a dialog.
  await desktop.service.signInUser('lin');
  const client = await desktop.start({ account: 'lin' });
  const page = await client.window('app');
  const rows = page.getByRole('option');
  const open = (name: string) => page.getByText(name, { exact: true }).click();
  const showAs = (mode: string) => page.getByRole('button', { name: mode, exact: true }).click();

  for (const size of sizes) {
    await page.setViewportSize(size);
    const take = async (name: string) => {
      // Menus and toasts have moved to their places by then.
      await page.waitForTimeout(400);
      await page.screenshot({ path: join(target, `drive-${name}-${size.width}.png`) });
    };

    await rows.first().waitFor();
    await open('工作');
    await page.getByText('共12项').waitFor();
    await take('list');
    await rows.nth(3).click({ position: { x: 500, y: 26 } });
    await rows.nth(5).click({ position: { x: 500, y: 26 }, modifiers: ['Control'] });
    await take('selection');
    await rows.nth(5).click({ button: 'right', position: { x: 300, y: 26 } });
    await take('menu');
    await page.keyboard.press('Escape');
    await showAs('缩略图');
    await take('thumbnails');
    await showAs('列表');
    await open('产品设计');
    await page.getByText('暂无文件').waitFor();
    await take('empty');
    await page.getByRole('navigation', { name: '路径' }).getByText('全部').click();
  }
} finally {
  await desktop.remove();
}
process.exit(0);
