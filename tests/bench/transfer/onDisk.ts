import { execFile } from 'node:child_process';
import { tmpdir } from 'node:os';
import { promisify } from 'node:util';

export const run = promisify(execFile);

/**
 * Milliseconds until the work is done and all of it lies on the disk, whoever does it. What was
 * written before is there already, and doesn't count.
 */
export async function timeToDisk(work: () => Promise<unknown>): Promise<number> {
  await flush();
  const started = performance.now();
  await work();
  await flush();
  return performance.now() - started;
}

/** Everything that benchmarks write lies below this folder. */
function flush(): Promise<unknown> {
  return run('sync', ['--file-system', tmpdir()]);
}
