/*
 * Checks that files whose names hold a byte that breaks UTF-8 reach the drive both by paste and by
 * drop. Real programs on the client's display play the other side: xclip offers a file address on
 * the clipboard, pcmanfm is the source of the drag, and xdotool presses keys and moves the mouse.
 * In the end the cloud must hold both names with é.
 */
import { execFileSync, spawn } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { fillDrive, inCloud, itemNamed, openDrive } from './harness';

/**
 * Latin-1 gives one byte per character, so \xe9 is written as the single byte E9; a plain string
 * path would become C3 A9, which is valid UTF-8.
 */
const bytes = (...path: string[]) => Buffer.from(join(...path), 'latin1');

it('uploads files whose names are no UTF-8, pasted and dropped, of which the browser would die', async () => {
  const drive = await openDrive({
    fill: (desktop) => fillDrive(desktop, { 'a.txt': 'a' }),
    display: true,
  });
  const { page, home, client } = drive;
  const folder = join(home, 'Downloads');
  const env = { ...client.environment, GTK_A11Y: 'none', NO_AT_BRIDGE: '1' };
  const act = (steps: string) =>
    execFileSync('xdotool', steps.split(' '), { env, encoding: 'utf8' }).trim();
  writeFileSync(bytes(home, 'pasted \xe9.txt'), 'pasted');
  writeFileSync(bytes(folder, 'dropped \xe9.txt'), 'dropped');

  const type = ['-selection', 'clipboard', '-t', 'text/uri-list', '-quiet'];
  const owner = spawn('xclip', type, { env });
  onTestFinished(() => void owner.kill());
  owner.stdin.end(`file://${home}/pasted%20%E9.txt`);
  await itemNamed(page, 'a.txt').waitFor();
  await page.getByPlaceholder('搜索全部').click();
  act('key ctrl+v');
  await itemNamed(page, 'a.txt').click({ position: { x: 400, y: 26 } });
  act('key ctrl+v');
  await itemNamed(page, 'pasted é.txt').waitFor();

  const program = spawn('pcmanfm', [folder], { env, stdio: 'ignore' });
  onTestFinished(() => void program.kill());
  const window = act('search --sync --onlyvisible --class pcmanfm').split('\n')[0]!;
  act(`windowmove ${window} 0 500 windowsize ${window} 500 400`);
  await expect
    .poll(
      async () => {
        act(`windowraise ${window} mousemove 210 600 mousedown 1`);
        // Twenty steps lead from (210, 600) in the file manager to (710, 300) outside it, as a
        // drag needs motion between press and release.
        for (let step = 1; step <= 20; step++) {
          act(`mousemove ${210 + step * 25} ${600 - step * 15} sleep 0.05`);
        }
        act('mouseup 1');
        await itemNamed(page, 'dropped é.txt').waitFor({ timeout: 5000 });
        return true;
      },
      { timeout: 60_000 },
    )
    .toBe(true);
  expect(Object.keys(inCloud(drive)).sort()).toEqual(['a.txt', 'dropped é.txt', 'pasted é.txt']);
});
