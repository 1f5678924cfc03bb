import { spawn, type ChildProcess } from 'node:child_process';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { readSettings } from '@base/settings';
import { answers } from './answers';

/**
 * Opens the client, after the local drive service where none answers at the address of the
 * settings. A service that was started here ends with the last client that uses it.
 */
const programs = dirname(fileURLToPath(import.meta.url));
const settings = readSettings();

const service = (await needsService()) ? startProgram('service/index.js', 'ignore') : undefined;
const client = startProgram('main/index.js', 'inherit', process.argv.slice(2));
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => client.kill(signal));
const code = await new Promise<number | null>((resolve) => client.once('close', resolve));
if (service) {
  await lastClientEnded();
  service.kill('SIGTERM');
}
process.exit(code ?? 1);

async function needsService(): Promise<boolean> {
  const { hostname, port } = new URL(settings.serviceAddress);
  const isThisMachine = hostname === 'localhost' || hostname.endsWith('.localhost');
  return isThisMachine && !(await answers({ host: '127.0.0.1', port: Number(port) || 80 }));
}

function startProgram(
  path: string,
  output: 'ignore' | 'inherit',
  args: string[] = [],
): ChildProcess {
  return spawn(process.execPath, [join(programs, path), ...args], {
    stdio: ['ignore', output, 'inherit'],
    // A service in the terminal's group would end with Ctrl+C, before the client has quit in order.
    detached: path.startsWith('service'),
  });
}

/** A client that switches account ends and starts anew, so a short silence is not the end. */
async function lastClientEnded(): Promise<void> {
  const lock = join(settings.applicationData, 'Morvane/ZyvoApp/shell/instance.sock');
  for (let quiet = 0; quiet < 6; await delay(500)) quiet = (await answers(lock)) ? 0 : quiet + 1;
}
