/*
 * Drives the desktop client through its settings and update windows and hands each state to
 * `take`. The network tab is pictured after the HTTP proxy is ticked and confirmed without this
 * walk filling in an address. The update window gets its two states from bridge calls made in the
 * main window, not from a running download.
 */
import type { UIUpdate } from '@main/windows/controllers';
import { startDesktop } from '../e2e/harness';
import type { Camera } from './areas';

/** The two tabs of the settings window, and the update window. */
export async function takeSettings(take: Camera): Promise<void> {
  const desktop = await startDesktop();
  try {
    const client = await desktop.start();
    const main = await client.window('app');
    await main.getByRole('button', { name: '设置', exact: true }).click();
    const page = await client.window('settings');
    await take(page, 'settings-general', { width: 480, height: 459 });
    await page.getByRole('tab', { name: '网络设置' }).click();
    await page.getByLabel('HTTP 代理').check();
    await page.getByRole('button', { name: '确定' }).click();
    await take(page, 'settings-network-refused', { width: 480, height: 336 });

    const size = { width: 400, height: 250 };
    await main.evaluate(() => (window.ZyvoJSBridge.ui.update() as UIUpdate).setProgress(42, 100));
    const update = await client.window('update');
    // 42 of 100 is shown as 42%; waiting for that text keeps the picture from being taken before
    // the value arrives.
    await update.getByText('42%').waitFor();
    await take(update, 'update-loading', size);
    await main.evaluate(() => (window.ZyvoJSBridge.ui.update() as UIUpdate).setFail(true));
    await update.getByText('下载失败').waitFor();
    await take(update, 'update-failed', size);
  } finally {
    await desktop.remove();
  }
}
