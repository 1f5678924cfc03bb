/*
 * Carries out the orders inside a worker: a download becomes a `FileDownload`, the two other kinds
 * a task that is already done. The downloads here share one `digests`, and with it two digest
 * threads at most.
 */
import { FileDigests } from '@base/digest';
import { runTasks, SpeedMeter } from '../transfer';
import { downloadFailures } from './codes';
import { FileDownload } from './fileDownload';
import type { DiscardOrder, DownloadOrder, DownloadProgress, LookOrder } from './messages';
import { discardPartialFile, lookAtTarget } from './temporaryFiles';

const digests = new FileDigests(2);

runTasks(
  (order: DownloadOrder | DiscardOrder | LookOrder, connections) => {
    if ('discard' in order) return atOnce(() => discardPartialFile(order.discard));
    if ('target' in order) return atOnce(() => JSON.stringify(lookAtTarget(order)));
    return new FileDownload(order, connections, digests);
  },
  ({ processed, speed, isCutOff }): DownloadProgress => ({
    processed,
    speed: speed.read(),
    isCutOff,
  }),
  downloadFailures.unexpected,
);

/**
 * The work happens when the task is created, not in `run`, so `stop` has nothing left to
 * interrupt.
 */
function atOnce(work: () => string | void) {
  const answer = work();
  return {
    processed: 0,
    isCutOff: false,
    speed: new SpeedMeter(),
    run: () => Promise.resolve(answer),
    stop() {},
  };
}
