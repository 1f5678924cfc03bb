import { FileDigests } from '@base/digest';
import { runTasks } from '../transfer';
import { downloadFailures } from './codes';
import { FileDownload } from './fileDownload';
import type { DownloadOrder, DownloadProgress } from './messages';

const digests = new FileDigests(2);

runTasks(
  (order: DownloadOrder, connections) => new FileDownload(order, connections, digests),
  ({ processed, speed }): DownloadProgress => ({ processed, speed: speed.read() }),
  downloadFailures.unexpected,
);
