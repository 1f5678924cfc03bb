import { performance } from 'node:perf_hooks';
import { getHeapStatistics, setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

const LOOKS_EVERY = 2500;
/** The share of the time in which a process at rest is at work, also on a busy machine. */
const AT_REST = 0.1;
const WORTH_COLLECTING = 6 * 2 ** 20;
/** The engine gives up its room for new objects only when it has seen few of them for five seconds. */
const COLLECTIONS = 3;

/**
 * Gives back the memory of a busy spell, above all the start's, once the process is at rest: the
 * engine itself collects only when it needs room, which a resting program never does.
 */
export function collectAtRest(): void {
  let load = performance.eventLoopUtilization();
  let least = 0;
  let due = 0;
  setInterval(() => {
    const { utilization } = performance.eventLoopUtilization(load);
    load = performance.eventLoopUtilization();
    const held = heldMemory();
    if (held >= least + WORTH_COLLECTING) due = COLLECTIONS;
    least = Math.min(least, held);
    if (utilization > AT_REST || due === 0) return;
    collectGarbage();
    due--;
    least = heldMemory();
  }, LOOKS_EVERY).unref();
}

function heldMemory(): number {
  return getHeapStatistics().total_physical_size;
}

function collectGarbage(): void {
  setFlagsFromString('--expose-gc');
  (runInNewContext('gc') as () => void)();
}
