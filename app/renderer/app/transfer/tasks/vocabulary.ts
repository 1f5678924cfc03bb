/** The inputs of a task. */
export const TaskAction = {
  START: 'start',
  PAUSE: 'pause',
  RUN: 'run',
  STOP: 'stop',
  RESOLVE: 'resolve',
  REJECT: 'reject',
  RESTART: 'restart',
  COMPLETE: 'complete',
} as const;
export type TaskAction = (typeof TaskAction)[keyof typeof TaskAction];

/** The states of a task. Events carry the values, and records store them. */
export const TaskState = {
  IDLE: 'wait',
  PENDING: 'readying',
  READY: 'readydone',
  RUNNING: 'process',
  PAUSE: 'pause',
  STOP: 'stop',
  DONE: 'done',
  FAIL: 'error',
} as const;
export type TaskState = (typeof TaskState)[keyof typeof TaskState];

export const TaskQueueState = {
  IDLE: 'idle',
  RUNNING: 'running',
  PAUSE: 'pause',
  DONE: 'complete',
  FAIL: 'error',
} as const;
export type TaskQueueState = (typeof TaskQueueState)[keyof typeof TaskQueueState];

/** The states in which a task gets on without the user. */
export const ALIVE_STATES: readonly TaskState[] = ['wait', 'readying', 'readydone', 'process'];

/** The code and text of the service or an engine; the client's own failures have the code -1. */
export interface ErrorInfo {
  ret?: number;
  msg?: string;
}

export function toErrorInfo(failure: unknown): ErrorInfo {
  if (typeof failure !== 'object' || !failure) return { ret: -1, msg: String(failure) };
  const { ret = -1, msg, message } = failure as ErrorInfo & { message?: string };
  return { ret, msg: msg ?? message };
}
