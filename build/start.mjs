import { spawn } from 'node:child_process';
import { get } from 'node:http';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { buildWhenStale, installPackages, installSystemPackages, root } from './setup.mjs';

/**
 * Opens the client, with the local drive service when none answers at the address in the settings.
 * A service that was started here ends with the last client that uses it.
 */
installPackages();
installSystemPackages();
buildWhenStale();

const { readSettings } = await import(join(root, 'out', 'settings.js'));
const address = new URL(readSettings().serviceAddress);
const isLocal = address.hostname === 'localhost' || address.hostname.endsWith('.localhost');

const service = isLocal && !(await answers()) ? startService() : null;
const client = spawn(process.execPath, [join(root, 'out', 'main', 'index.js'), ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => client.kill(signal));
const code = await new Promise((resolve) => client.on('close', resolve));
if (service) {
  await lastClientEnded();
  service.kill('SIGTERM');
}
process.exit(code ?? 0);

function startService() {
  const child = spawn(process.execPath, [join(root, 'out', 'service', 'index.js')], {
    cwd: root,
    stdio: ['ignore', 'ignore', 'inherit'],
    detached: true,
  });
  return child;
}

function answers() {
  return new Promise((resolve) => {
    const request = get({ host: '127.0.0.1', port: address.port, path: '/', timeout: 1000 });
    request.on('response', (response) => {
      response.resume();
      resolve(true);
    });
    request.on('timeout', () => request.destroy());
    request.on('error', () => resolve(false));
  });
}

/** A client that switches account ends and starts again, so look a little longer. */
async function lastClientEnded() {
  const { isClientRunning } = await import(join(root, 'out', 'settings.js'));
  for (let quiet = 0; quiet < 6; await delay(500)) quiet = (await isClientRunning()) ? 0 : quiet + 1;
}
