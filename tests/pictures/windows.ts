/*
 * Leads a sample desktop through its windows and hands each one to the camera. The same desktop
 * serves two runs of the client: the first starts with an empty account and password and stays at
 * the sign-in screen, the second starts without options and opens the main window, from which the
 * file dialog, the player and the question come. The desktop is removed at the end even if a step
 * fails.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { button, itemNamed, webWindow } from '../e2e/harness';
import type { Camera } from './areas';
import { longNames, startSampleDesktop } from './sampleDesktops';

const signInSize = { width: 400, height: 600 };
const filmFile = new URL('../e2e/fixtures/film.webm', import.meta.url);

const film = `${longNames.folder}.webm`;

/** The windows that other programs and the shell open: the sign-in, a file dialog, a question and the film player. */
export async function takeWindows(take: Camera): Promise<void> {
  const desktop = await startSampleDesktop();
  try {
    const client = await desktop.start({ account: '', password: '' });
    const screen = await client.signInScreen();
    await button(screen, '登录').click();
    await screen.getByText('请输入账号').waitFor();
    await take(screen, 'sign-in', signInSize);
    await button(screen, '创建账号').click();
    await take(screen, 'sign-in-new-account', signInSize);
    await button(screen, '代理设置').click();
    await screen.getByText('HTTP 代理').click();
    await take(screen, 'sign-in-proxy', signInSize);
    await client.stop();

    const { service, user } = desktop;
    service.addFile(user.mainFolder, film, await readFile(filmFile));
    await writeFile(join(desktop.home, longNames.document), '');
    const signedIn = await desktop.start();
    const page = await signedIn.window('app');
    await button(page, '上传').click();
    await page.getByRole('menuitem', { name: '文件', exact: true }).click();
    const dialog = await webWindow(page, '/.shell/');
    await dialog.getByRole('option').first().waitFor();
    await dialog.keyboard.press('ArrowDown');
    await take(dialog, 'choose-local-files', { width: 760, height: 520 });
    await dialog.close();
    await itemNamed(page, film).dblclick();
    const player = await signedIn.player();
    // Past 0.2 seconds the film is really running, so the picture does not show a player that is
    // still loading.
    await player.waitForFunction(() => document.querySelector('video')!.currentTime > 0.2);
    await take(player, 'player');
    await player.close();
    // Comes last, because the key asks the app to quit and the question it raises is left
    // unanswered.
    await page.keyboard.press('Control+q');
    await take(await webWindow(page, '/.shell/'), 'question', { width: 420, height: 150 });
  } finally {
    await desktop.remove();
  }
}
