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

/** The browser drops what is pressed in a page until its first picture is on the screen: nobody can have meant it. */
export async function pressInFrame(button: Locator): Promise<void> {
  const press = await button.evaluateHandle((element) => {
    const press = { isHeard: false };
    element.addEventListener('pointerdown', () => (press.isHeard = true), { once: true });
    return press;
  });
  // The page may have gone with it.
  const isHeard = () => press.evaluate(({ isHeard }) => isHeard).catch(() => true);
  do await button.click();
  while (!(await isHeard()));
}
