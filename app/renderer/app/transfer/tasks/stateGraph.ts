import type { TaskAction, TaskState } from './vocabulary';

/** The inputs that a state accepts, and where each leads. It ignores all others. */
export type State = Readonly<Partial<Record<TaskAction, TaskState>>>;

/** All tasks of a kind share one graph: there can be a hundred thousand of them. */
export type StateGraph = Readonly<Record<TaskState, State>>;

const underWay: State = { pause: 'pause', stop: 'stop', complete: 'done' };

/** A file is never transferred unprepared, and no late answer makes it done. */
export const FILE_GRAPH: StateGraph = {
  wait: { ...underWay, start: 'readying' },
  readying: { ...underWay, resolve: 'readydone', reject: 'error' },
  readydone: { ...underWay, run: 'process' },
  process: { ...underWay, resolve: 'done', reject: 'error' },
  pause: { start: 'wait', stop: 'stop', complete: 'done' },
  error: { restart: 'wait', complete: 'done' },
  done: {},
  stop: {},
};

/** What has children is done only when they are, and runs whenever they do. It can begin anew from there. */
export const PARENT_GRAPH: StateGraph = {
  ...FILE_GRAPH,
  wait: { ...FILE_GRAPH.wait, run: 'process' },
  process: { ...underWay, reject: 'error', restart: 'wait' },
  pause: { ...FILE_GRAPH.pause, run: 'process', reject: 'error' },
  error: { ...FILE_GRAPH.error, run: 'process' },
  done: { run: 'process' },
};
