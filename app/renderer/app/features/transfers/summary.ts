/*
 * Boils the state of several transfer queues down to what the window shows: one word, counts and a
 * short badge. The functions keep nothing themselves; each reads the queues it is handed at the
 * moment of the call. A queue or safebox group that is null counts as zero and as being at rest.
 * The badge builds on the count of living tasks and turns to the failed ones only when that is
 * zero.
 */
import type { OfflineTaskQueue } from '@transfer/offline';
import type { ParentTask, TaskQueueState, zvTaskQueue } from '@transfer/tasks';

export type ManagerState =
  | 'uploadReadying'
  | 'uploading'
  | 'pause'
  | 'error'
  | 'spaceNotEnough'
  | 'downloading'
  | 'offlineDownloading'
  | 'complete'
  | 'idle';

export interface Transfers {
  uploadTaskQueue: zvTaskQueue | null;
  /** What is still being read, on its way to the uploads. */
  wishQueue: zvTaskQueue | null;
  downloadTaskQueue: zvTaskQueue | null;
  offlineTaskQueue: OfflineTaskQueue;
  safeboxTaskNode: ParentTask | null;
  spaceNotEnough: boolean;
}

/**
 * Reaching it is enough for the plus sign: 998 is shown as "998", 999 already as "999+".
 */
const MOST_COUNTED = 999;

/** Those of this window's own transfers. */
export function queuesOf(transfers: Omit<Transfers, 'offlineTaskQueue'>): zvTaskQueue[] {
  const { uploadTaskQueue, wishQueue, downloadTaskQueue } = transfers;
  return [uploadTaskQueue, wishQueue, downloadTaskQueue].filter((queue) => queue !== null);
}

/** Of all transfers: with those of the service, and those into the safebox. */
export function countOf(
  transfers: Transfers,
  counted: 'getDoneCount' | 'getErrorCount' | 'getExecuteCount' | 'getProcessingCount',
): number {
  const { offlineTaskQueue: offline, safeboxTaskNode: group } = transfers;
  const others = offline[counted]() + (group?.taskQueue_[counted]() ?? 0);
  return queuesOf(transfers).reduce((sum, queue) => sum + queue[counted](), others);
}

/** All transfers in one word. */
export function managerStateOf(transfers: Transfers): ManagerState {
  const { uploadTaskQueue: uploads, downloadTaskQueue: downloads } = transfers;
  // A missing group passes for a finished one, so it neither starts a state nor hinders
  // 'complete'.
  const group = transfers.safeboxTaskNode?.getState() ?? 'done';
  const isUploading = uploads?.getState() === 'running';
  const hasBegun = uploads && uploads.getProcessingCount() + uploads.getDoneCount() > 0;
  // The order of these cases is their rank: running uploads hide wishes still being read, and both
  // hide downloads.
  if ((isUploading && !hasBegun) || group === 'readying') return 'uploadReadying';
  if (isUploading || group === 'process') return 'uploading';
  if (transfers.wishQueue?.getState() === 'running') return 'uploadReadying';
  if (downloads?.getState() === 'running') return 'downloading';
  const offline = transfers.offlineTaskQueue.getState();
  if (offline === 'running') return 'offlineDownloading';

  const atRest: (TaskQueueState | typeof group)[] = ['idle', 'complete', 'done'];
  const queues = queuesOf(transfers).map((queue) => queue.getState());
  // Queues at rest have no say: one paused beside one idle gives 'pause', while one paused beside
  // one failed gives 'error'.
  const others = [...queues, offline, group].filter((state) => !atRest.includes(state));
  if (others.length === 0) return 'complete';
  if (others.every((state) => state === 'pause')) return 'pause';
  // Any state besides these two, among those not at rest, falls back to 'idle'.
  if (!others.every((state) => state === 'pause' || state === 'error')) return 'idle';
  return transfers.spaceNotEnough ? 'spaceNotEnough' : 'error';
}

/** How many get on without the user. */
export function aliveCount({ offlineTaskQueue: offline, ...transfers }: Transfers): number {
  const group = transfers.safeboxTaskNode?.taskQueue_;
  const others = offline.getProcessingCount() + (group?.getAliveTaskCount() ?? 0);
  return queuesOf(transfers).reduce((sum, queue) => sum + queue.getAliveTaskCount(), others);
}

/** How many are under way; "!" when none is and some have failed. */
export function badgeOf(transfers: Transfers): string {
  const alive = aliveCount(transfers);
  if (alive === 0) return countOf(transfers, 'getErrorCount') > 0 ? '!' : '';
  return alive >= MOST_COUNTED ? `${MOST_COUNTED}+` : String(alive);
}
