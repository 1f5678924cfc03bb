import type { Locator, Page } from 'playwright-core';
import { TEST_PASSWORD } from '@service/testing';
import type { ClientWindows } from './preparedClient';

/** Fills in the sign-in screen, and answers the main window. */
export async function signIn(client: Omit<ClientWindows, 'close'>, account: string): Promise<Page> {
  const screen = await client.signInScreen();
  await screen.getByLabel('账号', { exact: true }).fill(account);
  await screen.getByLabel('密码', { exact: true }).fill(TEST_PASSWORD);
  // The window may be gone before the key is up again.
  await screen.keyboard.down('Enter');
  return client.window('app');
}

/** The same on the panel of a main window whose session has ended. It knows whose that was. */
export async function signInAgain(page: Page, other?: string): Promise<void> {
  const panel = page.getByRole('dialog', { name: '登录' });
  const login = panel.frameLocator('iframe:visible');
  if (other) await login.getByLabel('Kesh账号').fill(other);
  await login.getByLabel('密码').fill(TEST_PASSWORD);
  await panel.getByText('下次自动登录').click();
  await pressInFrame(login.getByRole('button', { name: '登录' }));
}

/** The browser gives a page no press before its first paint: nobody can have seen what they press. */
export async function pressInFrame(button: Locator): Promise<void> {
  await button.evaluate(
    () =>
      new Promise<void>((resolve) => {
        new PerformanceObserver(() => resolve()).observe({ type: 'paint', buffered: true });
      }),
  );
  await button.click();
}
