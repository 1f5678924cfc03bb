/**
 * What all transfers are made of: state machines and the queues that run them. No Vue, no store: what shows
 * tasks reads `revision` of the store module `manager`, which lists the top-level ones.
 *
 * A queue admits four tasks to their preparation and two to their transfer. A folder runs its children in a
 * queue of its own, which only prepares them until the folder has its turn (`foldersAhead.ts`). Small files
 * arrive in their preparation.
 *
 * `restart` is the user's retry: it makes again what others have deleted meanwhile. What the client tries again
 * by itself takes `goOn`, which never does.
 */
export { FolderTask } from './folderTask';
export { isOutage, outlastOutage, outlastRestart } from './outlastOutage';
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
