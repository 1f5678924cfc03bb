import { startDesktop } from '../e2e/harness';
import type { Camera } from './index';

/** The two tabs of the settings window. */
export async function takeSettings(take: Camera): Promise<void> {
  const desktop = await startDesktop();
  try {
    const client = await desktop.start();
    await (await client.window('app')).getByRole('button', { name: '设置', exact: true }).click();
    const page = await client.window('settings');
    await take(page, 'settings-general', { width: 480, height: 459 });
    await page.getByRole('tab', { name: '网络设置' }).click();
    await page.getByLabel('HTTP 代理').check();
    await page.getByRole('button', { name: '确定' }).click();
    await take(page, 'settings-network-refused', { width: 480, height: 336 });
  } finally {
    await desktop.remove();
  }
}
