import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { RunningClient } from './runningClient';

async function endedPid(): Promise<number> {
  const child = spawn(process.execPath, ['-e', '']);
  await once(child, 'exit');
  return child.pid!;
}

it.each([
  { next: 'nobody', pid: endedPid, looks: 1 },
  { next: 'a process that still starts', pid: () => process.pid, looks: 3 },
])('a silent client that is followed by $next is looked at $looks times', async (given) => {
  const folder = mkdtempSync(join(tmpdir(), 'client-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const shell = join(folder, 'Morvane/ZyvoApp/shell');
  mkdirSync(shell, { recursive: true });
  writeFileSync(join(shell, 'instance.pid'), String(await given.pid()));
  const isReplaced = vi.fn(() => isReplaced.mock.calls.length === 3);
  await new RunningClient(folder).ended(isReplaced);
  expect(isReplaced).toHaveBeenCalledTimes(given.looks);
});
