import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { testPassword } from '@service/testing';
import { prepareClient, startDesktop, type TestDesktop } from './harness';

const command = fileURLToPath(new URL('../../out/companions/sendPaths.js', import.meta.url));
let desktop: TestDesktop;
beforeAll(async () => {
  desktop = await startDesktop();
});
afterAll(() => desktop?.remove());

it('uploads what the file manager names, whether or not the client runs', async () => {
  const account = { account: 'mira', password: testPassword };
  const { environment, windows } = await prepareClient({ ...desktop, ...account });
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
  });
  const lists = () => main.evaluate(() => (window as unknown as { lists: string[][] }).lists);

  await send('/照片', '/a;b');
  await (
    await desktop.start({ args: ['menushell', '/c;/d'] })
  ).ended;
  const expected = [
    ['/照片', '/a;b'],
    ['/c', '/d'],
  ];
  await expect.poll(async () => (await lists()).slice(-2), { timeout: 15_000 }).toEqual(expected);
  const log = join(desktop.dataFolder, 'Morvane/ZyvoApp/log/ZyvoApp/common.log');
  expect(await readFile(log, 'utf8')).toContain('ready ,last shell upload array 1');

  const closed = main.waitForEvent('close');
  await main.evaluate(() => window.ZyvoJSBridge.quit());
  await closed;
  await client.close();
});
