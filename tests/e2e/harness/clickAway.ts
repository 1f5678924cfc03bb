import type { Locator } from 'playwright-core';

/** Clicks what closes its own window, which may be gone before the click is confirmed. */
export async function clickAway(button: Locator): Promise<void> {
  const closed = button.page().waitForEvent('close');
  const failure: unknown = await button.click().catch((error: unknown) => error);
  await closed.catch((error: unknown) => {
    throw failure ?? error;
  });
}
