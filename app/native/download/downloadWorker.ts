import { FileDigests } from '@base/digest';
import { runTasks, SpeedMeter } from '../transfer';
import { downloadFailures } from './codes';
import { FileDownload } from './fileDownload';
import type { DiscardOrder, DownloadOrder, DownloadProgress } from './messages';
import { discardPartialFile } from './temporaryFiles';

const digests = new FileDigests(2);

runTasks(
  (order: DownloadOrder | DiscardOrder, connections) =>
    'discard' in order ? discarding(order) : new FileDownload(order, connections, digests),
  ({ processed, speed, isCutOff }): DownloadProgress => ({
    processed,
    speed: speed.read(),
    isCutOff,
  }),
  downloadFailures.unexpected,
);

function discarding({ discard }: DiscardOrder) {
  discardPartialFile(discard);
  return {
    processed: 0,
    isCutOff: false,
    speed: new SpeedMeter(),
    run: () => Promise.resolve(),
    stop() {},
  };
}
