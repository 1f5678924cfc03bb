import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startTestService, testPassword, type TestService } from '@service/testing';
import type { ServiceOptions } from '@service/service';
import { endLeftovers } from './endLeftovers';
import type { ClientOptions } from './preparedClient';
import { startClient, type TestClient } from './testClient';

/** A machine with an empty data folder, a service of its own and one account, "mira". */
export interface TestDesktop {
  readonly service: TestService;
  readonly dataFolder: string;
  /** The service's address as the client names it. */
  readonly serviceAddress: string;
  /** Starts the client, signed in as "mira" unless told otherwise. */
  start(options?: Partial<ClientOptions>): Promise<TestClient>;
  /** Stops every client and the service, and removes all data. */
  remove(): Promise<void>;
}

export async function startDesktop(options: Partial<ServiceOptions> = {}): Promise<TestDesktop> {
  const service = await startTestService(options);
  await service.addUser('mira');
  const dataFolder = await mkdtemp(join(tmpdir(), 'zyvo-'));
  const clients: TestClient[] = [];
  const serviceAddress = service.address.replace('127.0.0.1', 'zyvo.localhost');
  return {
    service,
    dataFolder,
    serviceAddress,
    async start(options = {}) {
      const account = { account: 'mira', password: testPassword };
      const client = await startClient({ dataFolder, serviceAddress, ...account, ...options });
      clients.push(client);
      return client;
    },
    async remove() {
      await Promise.all(clients.map((client) => client.stop()));
      await endLeftovers(dataFolder);
      await service.remove();
      await rm(dataFolder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
