/*
 * Runs the built service as a separate process and reads its database from outside, to count rows
 * or wait for it to finish its work.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { manyFileThreads } from '@base/diskFlush';
import { openSnapshot } from '@service/store/database';

const program = fileURLToPath(new URL('../../../out/service/index.js', import.meta.url));

/** The built service in a process of its own, as for users. */
export async function startOwnService(address: string, data: string, outsideHosts = '') {
  const service = spawn(process.execPath, [program], {
    env: {
      ...process.env,
      ...manyFileThreads,
      ZYVO_SERVICE: address,
      ZYVO_SERVICE_DATA: data,
      ZYVO_OUTSIDE_HOSTS: outsideHosts,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // The first output is taken as the sign that it is ready. Waiting for the exit too keeps a
  // failed start from hanging here.
  await Promise.race([once(service.stdout, 'data'), once(service, 'exit')]);
  if (service.exitCode !== null) throw new Error('The service did not start');
  return {
    pid: service.pid!,
    async stop() {
      // `kill` answers false when the process has already gone; its exit would then be awaited in
      // vain.
      if (service.kill('SIGKILL')) await once(service, 'exit');
    },
  };
}

/** The service digests a large content after its arrival, which would slow whoever is timed next. */
export async function serviceAtRest(data: string): Promise<void> {
  while (countRows(data, `contents WHERE md5 = ''`) > 0) await delay(100);
}

/**
 * `rows` goes into the statement as it stands, so a condition may follow the table's name.
 */
export function countRows(data: string, rows: string): number {
  const database = openSnapshot(join(data, 'drive.db'));
  const count = database.prepare(`SELECT count(*) FROM ${rows}`).pluck().get() as number;
  database.close();
  return count;
}
