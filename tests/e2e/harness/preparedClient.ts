import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { DebuggedBrowser } from './debuggedBrowser';
import { freePort } from './freePort';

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

/** Where a client shows itself. */
export interface ClientWindows {
  /** The window that shows the page of that name, as soon as there is one. */
  window(name: string): Promise<Page>;
  /** The login program's window, which only a start without an account shows. */
  signInScreen(): Promise<Page>;
  /** The video player's window, once something is played. */
  player(): Promise<Page>;
  /** Lets go of the windows. */
  close(): Promise<void>;
}

/** What a client is started with, and where its windows are then found, whoever starts it. */
export interface PreparedClient {
  readonly environment: NodeJS.ProcessEnv;
  /** `end` says how it ended; there will be no further window. */
  windows(end?: () => string | undefined): ClientWindows;
}

export async function prepareClient(options: ClientOptions): Promise<PreparedClient> {
  const { dataFolder, serviceAddress, account = '', password = '' } = options;
  const ports = await Promise.all([freePort(), freePort(), freePort()]);
  return {
    environment: {
      ...process.env,
      // Where the system keeps which program opens which links.
      XDG_DATA_HOME: join(dataFolder, 'share'),
      XDG_CONFIG_HOME: join(dataFolder, 'config'),
      ZYVO_DATA: dataFolder,
      ZYVO_SERVICE: serviceAddress,
      ZYVO_ACCOUNT: account,
      ZYVO_PASSWORD: password,
      ZYVO_DEBUG_PORT: String(ports[0]),
      ZYVO_LOGIN_DEBUG_PORT: String(ports[1]),
      ZYVO_PLAYER_DEBUG_PORT: String(ports[2]),
      ...options.environment,
    },
    windows(end = () => undefined) {
      const [client, login, player] = ports.map((port) => new DebuggedBrowser(port));
      return {
        window: (name) => client!.window(name, end),
        signInScreen: () => login!.window('login', end),
        player: () => player!.window('player', end),
        async close() {
          await Promise.all([client!, login!, player!].map((browser) => browser.close()));
        },
      };
    },
  };
}
