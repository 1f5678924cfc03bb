import type { Page } from 'playwright-core';

/**
 * Whether a command that the window sends now is answered. What its bridge is asked first it knows for good: one
 * that is asked before its own scripts run, and loses its session then, never shows the sign-in.
 */
export async function reachesService(page: Page): Promise<boolean> {
  await page.locator('#app > *').first().waitFor({ state: 'attached' });
  return page.evaluate(() =>
    window.ZyvoJSBridge.relq.invoke({ name: 'DiskUserInfoGet', data: {} }).then(
      () => true,
      () => false,
    ),
  );
}
