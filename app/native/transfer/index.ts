/** What both transfer engines share: a fast HTTP client for the data roads, ranges, speeds, repetition. */
export { ByteRanges, type ByteRange } from '@base/byteRanges';
export { ConnectionPool } from './connectionPool';
export { DiskFlush } from '@base/diskFlush';
export type { Server } from './httpConnection';
export { overChannels } from './overChannels';
export { isPassing, Persistence } from './persistence';
export type { ResponseHead } from './responseReader';
export { smallContents } from './smallContents';
export { SpeedMeter } from '@base/speedMeter';
export { TransferError } from './transferError';
export { runTasks } from './taskRunner';
export { TransferTasks } from './transferTasks';
