/*
 * Checks that a file list set as the clipboard by another program comes back whole, both short and
 * at 30,000 entries, some 830 kB.
 */
import { spawn } from 'node:child_process';
import { expect, it, onTestFinished } from 'vitest';
import { startDisplay } from '@tests/e2e/harness/display';
import { readFileList } from './fileList';

it('reads a list of any length from another program', async () => {
  const display = await startDisplay();
  onTestFinished(() => display.close());
  for (const count of [3, 30_000]) {
    const list = Array.from({ length: count }, (_, index) => `file:///home/lin/${index}.txt`);
    const type = ['-selection', 'clipboard', '-t', 'text/uri-list', '-quiet'];
    const owner = spawn('xclip', type, { env: { ...process.env, DISPLAY: display.name } });
    onTestFinished(() => void owner.kill());
    owner.stdin.end(list.join('\r\n'));
    // The read is repeated because xclip needs a moment to own the clipboard; until then the
    // answer is empty.
    await expect
      .poll(() => readFileList(display.name, 'CLIPBOARD'), { timeout: 20_000 })
      .toBe(list.join('\r\n'));
  }
  // Nobody drags anything here, so the default selection has no owner.
  expect(await readFileList(display.name)).toBe('');
});
