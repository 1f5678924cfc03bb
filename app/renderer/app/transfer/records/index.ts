/**
 * What lets transfers outlive the window: one row a task in its database, a folder's with its whole tree
 * (`packedTree.ts`). A row may lag behind a crash: it says what is wanted, never what is there. That is
 * known by the id of an upload in the service, and by the `Claims` of a download in the main process.
 */
export { stringCipher } from './stringCipher';
export { taskRecorder, type RecordedTask } from './taskRecorder';
export { taskRecordService, type TaskRecord } from './taskRecordService';
