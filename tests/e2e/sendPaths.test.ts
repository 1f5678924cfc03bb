/*
 * Runs the built companion command as a process of its own, with paths as arguments, and checks
 * that the files reach the cloud once the upload is confirmed in the main window. Both tests take
 * the command's environment from `desktop.prepare()` and compare the cloud tree with the local
 * folder, polling because uploads go on after the click.
 */
import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { cloudTree, desktopForTest, localTree, writeTree } from './harness';

/**
 * Resolved against this module, so the working directory doesn't matter. Nothing here builds the
 * command: it has to lie in `out` beforehand.
 */
const command = fileURLToPath(new URL('../../out/companions/sendPaths.js', import.meta.url));

it('uploads what the file manager names, whether or not the client runs', async () => {
  const desktop = await desktopForTest();
  const folder = join(desktop.home, 'Downloads');
  const inFolder = (...names: string[]) => names.map((name) => join(folder, name));
  writeTree(folder, { early: '1', '照片/a': '2', 'a;b': '3', c: '4', d: '5' });
  const { environment, windows } = await desktop.prepare();
  const send = (...names: string[]) =>
    promisify(execFile)(process.execPath, [command, ...inFolder(...names)], { env: environment });

  // The test has started no client yet; the window awaited next comes from this call.
  await send('early');
  const main = await windows().window('app');
  const confirm = () => main.getByRole('button', { name: '开始上传' }).click();
  await confirm();
  await send('照片', 'a;b');
  await confirm();
  // Here both paths travel in one argument, joined as `…/c;…/d`, while the command above gets one
  // argument for each path.
  const secondStart = await desktop.start({ args: ['menushell', inFolder('c', 'd').join(';')] });
  await secondStart.ended;
  await confirm();
  await expect
    .poll(() => cloudTree(desktop.service, desktop.user.mainFolder))
    .toEqual(localTree(folder));
});

it('loses nothing that comes while the page loads anew or the client ends', async () => {
  const desktop = await desktopForTest();
  const folder = join(desktop.home, 'Downloads');
  const during = Array.from({ length: 8 }, (_, index) => `quit ${index}`);
  const names = ['first', 'reload', ...during, 'next'];
  writeTree(folder, Object.fromEntries(names.map((name) => [name, name])));
  const { environment, windows } = await desktop.prepare();
  const send = (name: string) =>
    promisify(execFile)(process.execPath, [command, join(folder, name)], { env: environment });
  const confirm = (page: Page) => page.getByRole('button', { name: '开始上传' }).click();

  await send('first');
  const main = await windows().window('app');
  await confirm(main);
  // Not awaited yet, so that the next path is sent while the page is loading.
  const reload = main.reload();
  await send('reload');
  await reload;
  // The page may have gone before it had recorded the answer: then it asks once more.
  const answerUntil = (page: Page, arrived: string[]) =>
    expect
      .poll(async () => {
        if (await page.getByRole('button', { name: '开始上传' }).isVisible()) await confirm(page);
        return cloudTree(desktop.service, desktop.user.mainFolder);
      })
      .toEqual(Object.fromEntries(arrived.map((name) => [name, localTree(folder)[name]])));
  // The other files lie in the folder already, but the cloud may hold only the two that were sent.
  await answerUntil(main, ['first', 'reload']);

  // Listens before the client is told to quit, or the event could be missed; a timeout of 0 means
  // no limit.
  const closed = main.waitForEvent('close', { timeout: 0 });
  // `void` keeps `evaluate` from waiting for an answer out of a page that is going away.
  await main.evaluate(() => void window.ZyvoJSBridge.quit());
  for (const name of during) await send(name);
  await closed;
  await send('next');
  const next = await windows().window('app');
  // All eleven names have to arrive: two from before, the eight sent after the call to quit, and
  // `next`.
  await answerUntil(next, names);
});
