/**
 * What `./start` and an installed client run first. A start is handed over to the client that runs, unless it
 * names another service: then that one quits first. Else this finds the service that the client belongs to
 * (`findService`), starts the one of this machine, and again whenever that is gone, but never one in the place of
 * somebody else's (`isOthersService`). Who listens at its port as another user of the machine is never taken for
 * it, nor does a browser's sign-in count for them (`base/socketOwner.ts`), and while it is gone no window asks
 * anybody there (`keptService.ts`).
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { accessSync, constants, mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chooseService } from '@base/client/chosenService';
import { Installation } from '@base/client/installation';
import { localFolder } from '@base/client/localFolder';
import { readManifest } from '@base/client/manifest';
import { manyFileThreads } from '@base/diskFlush';
import { KEPT_SERVICE } from '@base/http/keptService';
import { DATA_IS_NEWER } from '@base/serviceEnds';
import { ownServiceAddress, readSettings } from '@base/settings';
import { isLocalName } from '@base/settings/localAddress';
import { clientCommand } from './clientCommand';
import { findService } from './findService';
import { handStartOver } from './handStartOver';
import { isOthersService } from './isOthersService';
import { RunningClient } from './runningClient';
import { ServiceKeeper } from './serviceKeeper';
import { showProblem } from './showProblem';

/** Milliseconds: a client that goes on for longer has been told to stay by its user. */
const LONGEST_QUIT = 30_000;

/**
 * Opens the client, once the local drive service answers where the client belongs to it. A service
 * that was started here ends with the last client that uses it.
 */
const programs = dirname(fileURLToPath(import.meta.url));
await handStartOver(programs);
const installation = Installation.find(join(programs, 'main'));
const { version, service: origin } = readManifest(programs);
const settings = readSettings({ ...process.env, ZYVO_SERVICE: '' });
const { applicationData } = settings;
const runningClient = new RunningClient(applicationData);

let hasFailed = false;
/** Whose service is started. */
let serviceVersion = version;
/** Why the service didn't start. */
let reason = '';
let keeper: ServiceKeeper | undefined;
let onSignal = (): void => end(1);
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => onSignal());

const { hostname, port, origin: serviceAddress } = new URL(await findAddress());
/** A client that starts itself anew, as for an update, hands its service on. */
const isHandedOn = process.env[KEPT_SERVICE] === serviceAddress;
// For all that is started from here.
process.env.ZYVO_SERVICE = serviceAddress;
process.env[KEPT_SERVICE] = '';
const place = { host: isLocalName(hostname) ? '127.0.0.1' : hostname, port: Number(port) || 80 };
const isOwn = serviceAddress === ownServiceAddress(applicationData);
const isNear = isOwn || isLocalName(hostname);
if (isNear && (isHandedOn || !(await isOthersService(serviceAddress, place, settings)))) {
  process.env[KEPT_SERVICE] = serviceAddress;
  keeper = new ServiceKeeper(place, startService, giveWay);
  if (!(await keeper.keep())) await tell(`本机的网盘服务无法启动：${reason}`);
  if (!isOwn && !isHandedOn) chooseService(applicationData, serviceAddress);
}
const client = spawn(process.execPath, clientCommand(programs, process.argv.slice(2)), {
  stdio: ['ignore', 'inherit', 'inherit'],
});
let interruptedAt = -LONGEST_QUIT;
onSignal = () => {
  interruptedAt = performance.now();
  client.kill('SIGTERM');
};
const code = (await new Promise<number | null>((resolve) => client.once('close', resolve))) ?? 1;
onSignal = () => void runningClient.quit();
// It may just have been starting itself anew.
const isInterrupted = performance.now() - interruptedAt < LONGEST_QUIT;
if (isInterrupted) await runningClient.quit();
await runningClient.ended(isReplaced);
end(code);

/** The client can't run where it may not write, and a disk that is full stops its first start. */
async function findAddress(): Promise<string> {
  const folder = localFolder(applicationData);
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    accessSync(folder, constants.W_OK);
    return findService(applicationData, origin);
  } catch (error) {
    const isFull = (error as NodeJS.ErrnoException).code === 'ENOSPC';
    return tell(
      isFull ? '磁盘已满，请先腾出空间' : `无法写入文件夹 ${folder}，请检查它的权限和磁盘`,
    );
  }
}

function isReplaced(): boolean {
  return installation?.hasReplaced(version) ?? false;
}

/** A new version without a service shows nobody their drive: the starter opens the one before it. */
function giveWay(): void {
  if (!installation?.isOnTrial(version)) return;
  hasFailed = true;
  onSignal();
}

function startService(): ChildProcess {
  const out =
    serviceVersion === version
      ? programs
      : join(installation!.versionFolder(serviceVersion!), 'out');
  const service = spawn(process.execPath, [join(out, 'service/index.js')], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    env: { ...process.env, ...manyFileThreads },
    // A service in the terminal's group would end with Ctrl+C, before the client has quit in order.
    detached: true,
  });
  service.on('message', (text) => (reason = String(text)));
  // People have worked with a newer version that gave way, so its service stays.
  return service.once('exit', (code) => {
    if (code !== DATA_IS_NEWER) return;
    serviceVersion = installation?.versionAfter(serviceVersion!) ?? serviceVersion;
  });
}

async function tell(problem: string): Promise<never> {
  keeper?.stop();
  await showProblem(programs, problem);
  // It says nothing about the version.
  return end(0);
}

function end(code: number): never {
  keeper?.stop();
  process.exit(hasFailed ? 1 : code);
}
