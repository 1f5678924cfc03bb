import { spawn } from 'node:child_process';
import { OWN_SERVICE } from './chosenService';
import { clientCommand } from './installation';

/** Opens the client with the service of this machine; the one that runs makes way for it. */
export function openOwnDrive(): void {
  const [program, ...args] = clientCommand();
  const env = { ...process.env, ZYVO_SERVICE: OWN_SERVICE };
  spawn(program!, args, { env, detached: true, stdio: 'ignore' })
    .on('error', console.error)
    .unref();
}
