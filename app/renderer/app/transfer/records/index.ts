/** What lets transfers outlive the window. */
export { stringCipher } from './stringCipher';
export { taskRecorder, type RecordedTask } from './taskRecorder';
export { taskRecordService, type TaskRecord } from './taskRecordService';
