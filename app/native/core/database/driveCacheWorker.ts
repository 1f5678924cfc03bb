/*
 * Carries out the database calls that arrive from the parent thread, one after another in the
 * order of each batch, and posts every answer under its call's id. The answer leaves before the
 * flush, so the caller doesn't wait for it.
 */
import { parentPort } from 'node:worker_threads';
import { DriveCache } from './driveCache';
import type { CacheAnswer, CacheCall } from './driveCacheLink';

const cache = new DriveCache();

parentPort!.on('message', (calls: CacheCall[]) => {
  for (const call of calls) {
    parentPort!.postMessage([answer(call)]);
    flush();
  }
});

function answer(call: CacheCall): CacheAnswer {
  try {
    return { id: call.id, result: runTwice(call) };
  } catch (error) {
    return { id: call.id, error: String((error as Error).stack) };
  }
}

function flush(): void {
  try {
    cache.flush();
  } catch (error) {
    // What the cache can't recover from leaves the message handler uncaught, which ends the
    // thread.
    if (!cache.recover(error)) throw error;
  }
}

/** A cache that fails is replaced, and the call made again. */
function runTwice(call: CacheCall): unknown {
  try {
    return run(call);
  } catch (error) {
    if (!cache.recover(error)) throw error;
    return call.name === 'open' ? undefined : run(call);
  }
}

function run({ name, args }: CacheCall): unknown {
  const method = cache[name] as (...args: unknown[]) => unknown;
  return method.apply(cache, args);
}
