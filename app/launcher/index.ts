import { spawn, type ChildProcess } from 'node:child_process';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { readSettings } from '@base/settings';
import { answers } from './answers';
import { ServiceKeeper } from './serviceKeeper';

/**
 * Opens the client, once the local drive service answers where the settings name one. A service
 * that was started here ends with the last client that uses it.
 */
const programs = dirname(fileURLToPath(import.meta.url));
const settings = readSettings();
const { hostname, port } = new URL(settings.serviceAddress);
const keeper = new ServiceKeeper(Number(port) || 80, startService);

let client: ChildProcess | undefined = undefined;
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.on(signal, () => (client ? client.kill('SIGTERM') : end(1)));
}
if (hostname === 'localhost' || hostname.endsWith('.localhost')) await keeper.keep();
client = spawn(process.execPath, [join(programs, 'main/index.js'), ...process.argv.slice(2)], {
  stdio: ['ignore', 'inherit', 'inherit'],
});
const code = await new Promise<number | null>((resolve) => client.once('close', resolve));
if (keeper.hasStarted) await lastClientEnded();
end(code ?? 1);

function startService(): ChildProcess {
  return spawn(process.execPath, [join(programs, 'service/index.js')], {
    stdio: ['ignore', 'ignore', 'inherit'],
    // A service in the terminal's group would end with Ctrl+C, before the client has quit in order.
    detached: true,
  });
}

/** A client that switches account ends and starts anew, so a short silence is not the end. */
async function lastClientEnded(): Promise<void> {
  const lock = join(settings.applicationData, 'Morvane/ZyvoApp/shell/instance.sock');
  for (let quiet = 0; quiet < 10; await delay(500)) quiet = (await answers(lock)) ? 0 : quiet + 1;
}

function end(code: number): never {
  keeper.stop();
  process.exit(code);
}
