import { execFile } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { expect, it } from 'vitest';
import { desktopForTest } from './harness';

const command = fileURLToPath(new URL('../../out/companions/sendPaths.js', import.meta.url));

it('uploads what the file manager names, whether or not the client runs', async () => {
  const desktop = await desktopForTest();
  const { environment, windows } = await desktop.prepare();
  const send = (...paths: string[]) =>
    promisify(execFile)(process.execPath, [command, ...paths], { env: environment });

  await send('/early');
  const client = windows();
  const main = await client.window('app');
  await main.waitForFunction(() => window.ZyvoJSBridge !== undefined);
  await main.evaluate(() => {
    const lists: string[][] = [];
    Object.assign(window, { lists });
    window.ZyvoJSBridge.shellUploadService.on('upload', (paths) => lists.push(paths));
    window.ZyvoJSBridge.app.updateStore({ manager: { ready: true } });
  });
  const lists = () => main.evaluate(() => (window as unknown as { lists: string[][] }).lists);

  await send('/照片', '/a;b');
  await (
    await desktop.start({ args: ['menushell', '/c;/d'] })
  ).ended;
  const expected = [['/early'], ['/照片', '/a;b'], ['/c', '/d']];
  await expect.poll(lists).toEqual(expected);
});
