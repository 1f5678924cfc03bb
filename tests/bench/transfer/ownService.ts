import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { openSnapshot } from '@service/store/database';
import type { TestDesktop } from '../../e2e/harness';
import { startService } from './programs';

/** The built service in a process of its own, like the peer's server. */
export async function serveAsForUsers({ service }: TestDesktop) {
  await service.close();
  service.remove = () => rm(service.dataFolder, { recursive: true, maxRetries: 5 });
  return startService(service.address, service.dataFolder, 'out/service/index.js');
}

/** The service digests a large content after its arrival, which would slow whoever is timed next. */
export async function serviceAtRest(desktop: TestDesktop): Promise<void> {
  while (countRows(desktop, `contents WHERE md5 = ''`) > 0) await delay(100);
}

export function countRows({ service }: TestDesktop, rows: string): number {
  const database = openSnapshot(join(service.dataFolder, 'drive.db'));
  const count = database.prepare(`SELECT count(*) FROM ${rows}`).pluck().get() as number;
  database.close();
  return count;
}
