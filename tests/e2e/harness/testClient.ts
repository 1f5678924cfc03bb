/*
 * Starts the built client as a child process and ties the search for its windows to its life. The
 * environment and debugging ports are prepared first; then the child is spawned with its output
 * going to a file in the data folder. That file is read back once the child has ended, so that a
 * wait for a window can report why none will come.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, mkdirSync, openSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { clientCommand } from '../../../app/launcher/clientCommand';
import { prepareClient, type ClientOptions, type ClientWindows } from './preparedClient';

const programs = join(dirname(fileURLToPath(import.meta.url)), '../../../out');
const LONGEST_WAIT = 60_000;
const LONGEST_OUTPUT = 4000;

/** One start of the client. */
export interface TestClient extends Omit<ClientWindows, 'close'> {
  readonly process: ChildProcess;
  readonly environment: NodeJS.ProcessEnv;
  /** Where the client that this one starts in its place shows itself. */
  successor(): ClientWindows;
  /** Resolves with the exit code. */
  readonly ended: Promise<number | null>;
  /** What the client has written into its main log. */
  log(): Promise<string>;
  /** Ends the client as the system would, and waits until it has ended. */
  stop(): Promise<void>;
}

export function readClientLog(dataFolder: string): Promise<string> {
  return readFile(join(dataFolder, 'Morvane/ZyvoApp/log/ZyvoApp/common.log'), 'utf8');
}

export async function startClient(options: ClientOptions): Promise<TestClient> {
  const { environment, windows } = await prepareClient(options);
  mkdirSync(options.dataFolder, { recursive: true });
  const outputFile = join(options.dataFolder, 'output.txt');
  const output = openSync(outputFile, 'w');
  const child = spawn(process.execPath, clientCommand(programs, options.args ?? []), {
    env: environment,
    stdio: process.env.ZYVO_SHOW_OUTPUT ? 'inherit' : ['ignore', output, output],
  });
  closeSync(output);
  // Listens right after the spawn, so an exit cannot be missed however late `ended` is awaited. It
  // rejects if the program cannot be started.
  const ended = once(child, 'exit').then(([code]) => code as number | null);
  // A process that a signal ended keeps an exit code of null, so both fields have to be looked at.
  const hasEnded = (): boolean => child.exitCode !== null || child.signalCode !== null;
  const own = windows(() => {
    if (!hasEnded()) return undefined;
    const said = readFileSync(outputFile, 'utf8').slice(-LONGEST_OUTPUT);
    return `it ended with ${child.exitCode ?? child.signalCode}: ${said}`;
  });

  return {
    ...own,
    process: child,
    environment,
    // Looks on the same ports, but without this process's end as a reason to give up, since the
    // successor may well show itself after that.
    successor: () => windows(),
    ended,
    log: () => readClientLog(options.dataFolder),
    async stop() {
      await own.close();
      if (hasEnded()) return;
      child.kill('SIGTERM');
      // Whichever comes first decides: an exit gives false, 60 seconds without one give true and
      // lead to SIGKILL. The timer does not keep the test process alive after a quick exit.
      const isSlow = await Promise.race([
        ended.then(() => false),
        delay(LONGEST_WAIT, true, { ref: false }),
      ]);
      if (isSlow) child.kill('SIGKILL');
      await ended;
    },
  };
}
