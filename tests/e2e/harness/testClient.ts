import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { DebuggedBrowser } from './debuggedBrowser';
import { freePort } from './freePort';

const main = join(dirname(fileURLToPath(import.meta.url)), '../../../out/main/index.js');
const LONGEST_WAIT = 30_000;

export interface ClientOptions {
  /** The user's application-data folder; starts with the same one share account and settings. */
  dataFolder: string;
  serviceAddress: string;
  /** Signs in without a window; without an account the login program shows its screen. */
  account?: string;
  password?: string;
  /** Arguments after the program. */
  args?: string[];
  environment?: NodeJS.ProcessEnv;
}

/** One start of the client. */
export interface TestClient {
  readonly process: ChildProcess;
  /** The window that shows the page of that name, as soon as there is one. */
  window(name: string): Promise<Page>;
  /** The login program's window, which only a start without an account shows. */
  signInScreen(): Promise<Page>;
  /** The video player's window, once something is played. */
  player(): Promise<Page>;
  /** Resolves with the exit code. */
  readonly ended: Promise<number | null>;
  /** What the client has written into its main log. */
  log(): Promise<string>;
  /** Ends the client as the system would, and waits until it has ended. */
  stop(): Promise<void>;
}

export async function startClient(options: ClientOptions): Promise<TestClient> {
  const [port, loginPort, playerPort] = await Promise.all([freePort(), freePort(), freePort()]);
  const { dataFolder, serviceAddress, account = '', password = '' } = options;
  const child = spawn(process.execPath, [main, ...(options.args ?? [])], {
    env: {
      ...process.env,
      ZYVO_DATA: dataFolder,
      ZYVO_SERVICE: serviceAddress,
      ZYVO_ACCOUNT: account,
      ZYVO_PASSWORD: password,
      ZYVO_DEBUG_PORT: String(port),
      ZYVO_LOGIN_DEBUG_PORT: String(loginPort),
      ZYVO_PLAYER_DEBUG_PORT: String(playerPort),
      ...options.environment,
    },
    stdio: process.env.ZYVO_SHOW_OUTPUT ? 'inherit' : 'ignore',
  });
  const ended = once(child, 'exit').then(([code]) => code as number | null);
  const browsers = [port, loginPort, playerPort].map((debugged) => new DebuggedBrowser(debugged));
  const hasEnded = (): boolean => child.exitCode !== null || child.signalCode !== null;

  return {
    process: child,
    ended,
    window: (name) => browsers[0]!.window(name, hasEnded),
    signInScreen: () => browsers[1]!.window('login', hasEnded),
    player: () => browsers[2]!.window('player', hasEnded),
    log: () => readFile(join(dataFolder, 'Morvane/ZyvoApp/log/ZyvoApp/common.log'), 'utf8'),
    async stop() {
      await Promise.all(browsers.map((browser) => browser.close()));
      if (hasEnded()) return;
      child.kill('SIGTERM');
      const isSlow = await Promise.race([ended.then(() => false), delay(LONGEST_WAIT, true)]);
      if (isSlow) child.kill('SIGKILL');
      await ended;
    },
  };
}
