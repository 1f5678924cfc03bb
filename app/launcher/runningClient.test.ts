/*
 * Sets up the two traces by which `RunningClient` knows a client, the file with its process number
 * and the socket it listens at, and combines them with real child processes. In the first tests
 * nobody listens, so the process number alone decides how long `ended` waits. The last one has
 * both and sends a real signal.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { instanceSocket } from '@base/client/runningInstance';
import { RunningClient } from './runningClient';

/**
 * Waiting for the exit matters: until then the number would still pass for a living process.
 */
async function endedPid(): Promise<number> {
  const child = spawn(process.execPath, ['-e', '']);
  await once(child, 'exit');
  return child.pid!;
}

function startedPid(): number {
  const child = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)']);
  onTestFinished(() => void child.kill('SIGKILL'));
  return child.pid!;
}

/**
 * Only the number is written. Whoever needs a client that answers has to listen at the socket as
 * well.
 */
function clientFolder(pid: number): { folder: string; shell: string } {
  const folder = mkdtempSync(join(tmpdir(), 'client-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const shell = join(folder, 'Morvane/ZyvoApp/shell');
  mkdirSync(shell, { recursive: true });
  writeFileSync(join(shell, 'instance.pid'), String(pid));
  return { folder, shell };
}

// A dead process or the launcher's own parent ends the wait at the first silent look. A living one
// keeps it going until `isReplaced` says true, here at its third call.
it.each([
  { next: 'nobody', pid: endedPid, looks: 1 },
  { next: 'the program itself', pid: () => process.ppid, looks: 1 },
  { next: 'a process that still starts', pid: startedPid, looks: 3 },
])('a silent client that is followed by $next is looked at $looks times', async (given) => {
  const { folder } = clientFolder(await given.pid());
  // The mock counts the current call too, so it answers false, false, true.
  const isReplaced = vi.fn(() => isReplaced.mock.calls.length === 3);
  await new RunningClient(folder).ended(isReplaced);
  expect(isReplaced).toHaveBeenCalledTimes(given.looks);
});

// Without a process file the read throws, which counts as nobody alive. The test passes by `ended`
// resolving.
it('is over where no client has ever come up', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'client-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await new RunningClient(folder).ended(() => false);
});

it('does not wait for the end of a client that its user has told to stay', async () => {
  const staying = `process.on('SIGTERM', () => console.log('asked'));
    setInterval(() => {}, 1000);
    console.log('ready');`;
  const client = spawn(process.execPath, ['-e', staying]);
  onTestFinished(() => void client.kill('SIGKILL'));
  // The child prints only after its handler is set. A signal before that would simply kill it.
  await once(client.stdout, 'data');
  const { folder, shell } = clientFolder(client.pid!);
  // The test itself listens in the client's place, since `quit` sends nothing unless the socket
  // answers.
  const lock = createServer().listen(instanceSocket(shell));
  onTestFinished(() => void lock.close());
  await once(lock, 'listening');

  // Listens before the signal is sent, so the child's reply can't be missed.
  const asked = once(client.stdout, 'data');
  await new RunningClient(folder).quit();
  expect(String(await asked)).toBe('asked\n');
});
