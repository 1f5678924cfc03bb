import type { TaskAction, TaskState } from './vocabulary';

/** The inputs that a state accepts, and where each leads. It ignores all others. */
export type State = Readonly<Partial<Record<TaskAction, TaskState>>>;

/** All tasks of a kind share one graph: there can be a hundred thousand of them. */
export type StateGraph = Readonly<Record<TaskState, State>>;

export const DEFAULT_GRAPH: StateGraph = {
  wait: { start: 'readying', pause: 'pause', run: 'process', stop: 'stop', complete: 'done' },
  readying: {
    pause: 'pause',
    stop: 'stop',
    resolve: 'readydone',
    reject: 'error',
    complete: 'done',
  },
  readydone: { pause: 'pause', run: 'process', stop: 'stop', complete: 'done' },
  process: { pause: 'pause', stop: 'stop', resolve: 'done', reject: 'error', complete: 'done' },
  pause: { start: 'wait', run: 'readying', stop: 'stop', resolve: 'done', complete: 'done' },
  error: { resolve: 'done', restart: 'wait', complete: 'done' },
  done: { run: 'process' },
  stop: {},
};

/** A file is never transferred unprepared, and no late answer makes it done. */
export const FILE_GRAPH = changeGraph({
  wait: { run: undefined },
  pause: { run: undefined, resolve: undefined },
  error: { resolve: undefined },
  done: { run: undefined },
});

/** What has children is done only when they are, and runs whenever they do. It can begin anew from there. */
export const PARENT_GRAPH = changeGraph({
  process: { resolve: undefined, restart: 'wait' },
  pause: { run: 'process', resolve: undefined, reject: 'error' },
  error: { resolve: undefined, run: 'process' },
});

function changeGraph(changes: Partial<StateGraph>): StateGraph {
  const states = Object.entries(DEFAULT_GRAPH).map(([name, state]) => [
    name,
    { ...state, ...changes[name as TaskState] },
  ]);
  return Object.fromEntries(states) as StateGraph;
}
