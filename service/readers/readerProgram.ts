import { Worker } from 'node:worker_threads';
import { readings, type Order, type Report } from './readings';

const MEGABYTE = 1024 * 1024;
/** The service may be gone before this process has come so far as to ask for its parent. */
const [service, mostMegabytes] = process.argv.slice(-2).map(Number);
/** This process with the programs that it has started: nobody else may be left to end them. */
const ownGroup = process.platform === 'win32' ? process.pid : -process.pid;

/**
 * The heap's own limit does not count what libraries take, and a busy main thread notices nothing.
 * So a thread of its own ends the process when it has grown too large, or has lost its service.
 */
const watch = `
  setInterval(() => {
    const isTooLarge = process.memoryUsage.rss() > ${mostMegabytes * MEGABYTE};
    if (isTooLarge || process.ppid !== ${service}) process.kill(${ownGroup}, 'SIGKILL');
  }, 20);
`;
const watcher = new Worker(watch, { eval: true });
const isWatched = new Promise((resolve) => watcher.once('online', resolve));

process.on('message', (order: Order) => void carryOut(order));
process.on('disconnect', end);
// A report may find its service gone before this process is told of that.
process.on('error', end);
if (!process.connected) end();

function end(): void {
  process.kill(ownGroup, 'SIGKILL');
}

async function carryOut({ name, values }: Order): Promise<void> {
  const read = (await readings[name].load()) as (...values: unknown[]) => unknown;
  await isWatched;
  await report({ kind: 'begun' });
  const reading = Promise.resolve(values).then((given) => read(...given));
  const outcome = await reading.then(
    (result) => ({ kind: 'done' as const, result }),
    (error: Error) => ({ kind: 'failed' as const, reason: error.message }),
  );
  await report({ ...outcome, megabytes: process.memoryUsage.rss() / MEGABYTE });
}

function report(message: Report): Promise<unknown> {
  return new Promise((resolve) => process.send!(message, resolve));
}
