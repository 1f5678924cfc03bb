/** A client without windows, which a test can kill: it downloads what it is told, and tells what has come. */
import type { DownloadInfo } from '@bridge';
import { DownloadService } from '.';

export interface WalkTask {
  id: string;
  folder: string;
  info: Partial<DownloadInfo>;
}

export type WalkOrder = { tasks: WalkTask[] } | { recorded: string[] };

const AT_ONCE = 8;

const service = new DownloadService();
service.setContext({ uin: 1 });
let tasks: WalkTask[] = [];

function takeNext(): void {
  const task = tasks.pop();
  if (!task) return;
  const { id, folder, info } = task;
  const hear = ({ type }: { type: string }) => {
    if (type === 'process') return;
    process.send!({ id, type });
    takeNext();
  };
  void service.createDownload(id, folder, info as DownloadInfo, false, hear);
  service.startDownload(JSON.stringify({ taskId: id }));
}

process.on('message', (order: WalkOrder) => {
  if ('recorded' in order) return service.forgetDownloads(order.recorded);
  tasks = order.tasks;
  for (let count = 0; count < AT_ONCE; count += 1) takeNext();
});
process.send!({});
