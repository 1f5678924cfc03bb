import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startTestService, TEST_PASSWORD, type TestService, type TestUser } from '@service/testing';
import type { ServiceOptions } from '@service/service';
import { startDisplay } from './display';
import { endLeftovers } from './endLeftovers';
import { prepareClient, type ClientOptions, type PreparedClient } from './preparedClient';
import { startClient, type TestClient } from './testClient';

export interface DesktopOptions extends Partial<ServiceOptions> {
  /** Windows stand on a display of their own, as the clipboard and links need. Else there is none. */
  display?: boolean;
}

/** A machine with an empty data folder, a service of its own and one account, "mira". */
export interface TestDesktop {
  readonly service: TestService;
  /** Sends mira's commands, as from another of her machines. */
  readonly user: TestUser;
  readonly dataFolder: string;
  /** The user's home folder, with an empty "Downloads" in it. */
  readonly home: string;
  /** The service's address as the client names it. */
  readonly serviceAddress: string;
  /** Starts the client, signed in as "mira" unless told otherwise. */
  start(options?: Partial<ClientOptions>): Promise<TestClient>;
  /** The same for a client that something else will start. */
  prepare(options?: Partial<ClientOptions>): Promise<PreparedClient>;
  /** Stops every client and the service, and removes all data. */
  remove(): Promise<void>;
}

export async function startDesktop(options: DesktopOptions = {}): Promise<TestDesktop> {
  const display = options.display ? await startDisplay() : undefined;
  const service = await startTestService(options);
  const user = await service.addUser('mira');
  const dataFolder = await mkdtemp(join(tmpdir(), 'zyvo-'));
  const home = join(dataFolder, 'home');
  await mkdir(join(home, 'Downloads'), { recursive: true });
  const clients: TestClient[] = [];
  const serviceAddress = service.address.replace('127.0.0.1', 'zyvo.localhost');
  const complete = (given: Partial<ClientOptions> = {}): ClientOptions => ({
    dataFolder,
    serviceAddress,
    account: 'mira',
    password: TEST_PASSWORD,
    ...given,
    environment: { HOME: home, ...(display && { DISPLAY: display.name }), ...given.environment },
  });
  return {
    service,
    user,
    dataFolder,
    home,
    serviceAddress,
    async start(given) {
      const client = await startClient(complete(given));
      clients.push(client);
      return client;
    },
    prepare: (given) => prepareClient(complete(given)),
    async remove() {
      await Promise.allSettled(clients.map((client) => client.stop()));
      await endLeftovers(dataFolder);
      display?.close();
      await service.remove();
      await rm(dataFolder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
