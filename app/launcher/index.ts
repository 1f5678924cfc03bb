import { spawn, type ChildProcess } from 'node:child_process';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Installation } from '@base/client/installation';
import { readManifest } from '@base/client/manifest';
import { DATA_IS_NEWER } from '@base/dataIsNewer';
import { readSettings, servicePortFile } from '@base/settings';
import { clientCommand } from './clientCommand';
import { leaveOthersPort } from './ownPort';
import { RunningClient } from './runningClient';
import { ServiceKeeper } from './serviceKeeper';

/**
 * Opens the client, once the local drive service answers where the settings name one. A service
 * that was started here ends with the last client that uses it.
 */
const programs = dirname(fileURLToPath(import.meta.url));
const { applicationData, serviceAddress } = readSettings();
const { hostname } = new URL(serviceAddress);
const isServiceHere = hostname === 'localhost' || hostname.endsWith('.localhost');
/** What holds where nobody has named a service: one that was named is used, whoever runs it. */
const usual = readSettings({ ...process.env, ZYVO_SERVICE: '', ZYVO_SETTINGS: '' });
if (serviceAddress === usual.serviceAddress) {
  leaveOthersPort(servicePort(), servicePortFile(usual.applicationData));
}
const installation = Installation.find(join(programs, 'main'));
const { version } = readManifest(programs);
/** Whose service is started. */
let serviceVersion = version;
const keeper = new ServiceKeeper(servicePort(), startService, giveWay);
const runningClient = new RunningClient(applicationData);

let hasFailed = false;
let onSignal = (): void => end(1);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => onSignal());
if (isServiceHere) await keeper.keep();
const client = spawn(process.execPath, clientCommand(programs, process.argv.slice(2)), {
  stdio: ['ignore', 'inherit', 'inherit'],
});
let isInterrupted = false;
onSignal = () => {
  isInterrupted = true;
  client.kill('SIGTERM');
};
const code = (await new Promise<number | null>((resolve) => client.once('close', resolve))) ?? 1;
onSignal = () => void runningClient.quit().finally(() => end(code));
if (keeper.hasStarted && !isInterrupted) await runningClient.ended(isReplaced);
end(code);

function isReplaced(): boolean {
  return installation?.hasReplaced(version) ?? false;
}

/** A new version without a service shows nobody their drive: the starter opens the one before it. */
function giveWay(): void {
  if (!installation?.isOnTrial(version)) return;
  hasFailed = true;
  onSignal();
}

function servicePort(): number {
  return Number(new URL(readSettings().serviceAddress).port) || 80;
}

function startService(): ChildProcess {
  const out =
    serviceVersion === version
      ? programs
      : join(installation!.versionFolder(serviceVersion!), 'out');
  const service = spawn(process.execPath, [join(out, 'service/index.js')], {
    stdio: ['ignore', 'ignore', 'inherit'],
    // A service in the terminal's group would end with Ctrl+C, before the client has quit in order.
    detached: true,
  });
  // People have worked with a newer version that gave way, so its service stays.
  return service.once('exit', (code) => {
    if (code !== DATA_IS_NEWER) return;
    serviceVersion = installation?.versionAfter(serviceVersion!) ?? serviceVersion;
  });
}

function end(code: number): never {
  keeper.stop();
  process.exit(hasFailed ? 1 : code);
}
