import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { expect, it } from 'vitest';
import { cloudTree, desktopForTest, localTree, writeTree } from './harness';

const command = fileURLToPath(new URL('../../out/companions/sendPaths.js', import.meta.url));

it('uploads what the file manager names, whether or not the client runs', async () => {
  const desktop = await desktopForTest();
  const folder = join(desktop.home, 'Downloads');
  const inFolder = (...names: string[]) => names.map((name) => join(folder, name));
  writeTree(folder, { early: '1', '照片/a': '2', 'a;b': '3', c: '4', d: '5' });
  const { environment, windows } = await desktop.prepare();
  const send = (...names: string[]) =>
    promisify(execFile)(process.execPath, [command, ...inFolder(...names)], { env: environment });

  await send('early');
  const main = await windows().window('app');
  const confirm = () => main.getByRole('button', { name: '开始上传' }).click();
  await confirm();
  await send('照片', 'a;b');
  await confirm();
  const secondStart = await desktop.start({ args: ['menushell', inFolder('c', 'd').join(';')] });
  await secondStart.ended;
  await confirm();
  await expect
    .poll(() => cloudTree(desktop.service, desktop.user.mainFolder))
    .toEqual(localTree(folder));
});
