/** What all transfers are made of: state machines and the queues that run them. No Vue, no store. */
export { FolderTask } from './folderTask';
export { isOutage, LONGEST_OUTAGE, outlastOutage } from './outlastOutage';
export { ParentTask, type ParentOptions } from './parentTask';
export { FILE_GRAPH } from './stateGraph';
export type { TaskFollower } from './task';
export {
  ALIVE_STATES,
  TaskAction,
  TaskQueueState,
  TaskState,
  toErrorInfo,
  type ErrorInfo,
} from './vocabulary';
export { generateTaskID, zvTask, type BatchInfo, type ExtraInfo, type TaskOptions } from './zvTask';
export { zvTaskQueue } from './zvTaskQueue';
