import type { Page } from 'playwright-core';

/** Whether a command that the window sends now is answered. */
export function reachesService(page: Page): Promise<boolean> {
  return page.evaluate(() =>
    window.ZyvoJSBridge.relq.invoke({ name: 'DiskUserInfoGet', data: {} }).then(
      () => true,
      () => false,
    ),
  );
}
