import { spawn } from 'node:child_process';
import { resolve } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { channelPath } from '@protocol/frames/channels';
import { CompanionConnection } from '@protocol/frames/companionConnection';
import { IPCMessageType } from '@protocol/frames/ipcMessage';
import { clientCommand } from '@base/client/installation';
import { localPath } from '@base/localPath';

const LONGEST_START = 60_000;

/**
 * Has the client upload files and folders. A client that doesn't run is started; it takes the paths
 * before anybody has signed in, and keeps them until then. They go over its channel and not into
 * its command line, which has no room for many and no way to write a name with a semicolon.
 */
export async function sendPaths(
  paths: string[],
  startClient = () => startProgram(clientCommand()),
): Promise<void> {
  const send = async () => {
    const connection = await connect();
    connection?.send(IPCMessageType.SHELL, paths.map(toLocalPath));
    return connection?.close();
  };
  // A client that is ending may take the connection and nothing more.
  if (await send()) return;
  startClient();
  const until = performance.now() + LONGEST_START;
  while (!(await send())) {
    if (performance.now() > until) throw new Error('The client does not start');
    await delay(100);
  }
}

function connect(): Promise<CompanionConnection | undefined> {
  return CompanionConnection.open(channelPath('upload')).catch(() => undefined);
}

function startProgram([program, ...args]: string[]): void {
  spawn(program!, args, { detached: true, stdio: 'ignore' }).unref();
}

/** Some file managers name what is chosen by its address. */
function toLocalPath(path: string): string {
  return localPath(path)[0] ?? resolve(path);
}
