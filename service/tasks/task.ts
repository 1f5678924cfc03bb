import type { Actor } from '../commands/command';
import type { TaskStatus } from '../store/tasks';

/** One kind of work that outlasts its command. Input and state are stored as JSON, in the clear. */
export interface TaskKind<Input, State> {
  /** So many of them run at once. Nobody takes more of these places than they leave free. */
  parallel: number;
  /** One whose progress grows by less than `least` in so many milliseconds gives way to one that waits. */
  givesWay?: { least: number; within: number };
  /** An ended task of this age in milliseconds is forgotten; without it, only when that is asked. */
  keptFor?: number;
  /**
   * Runs again after a restart or a retry, with the state that it noted last. A `Refusal` ends the
   * task with its code and text.
   */
  run(task: RunningTask<Input, State>): Promise<void>;
}

/** Acts as the one who started it, with the rights that they have now. */
export interface RunningTask<Input, State> extends Actor {
  input: Input;
  state: State | undefined;
  /** A local folder of its own, which stays until the task is done or forgotten. */
  folder: string;
  /** Ends when the task is forgotten, gives way or the service stops; `run` must then end soon. */
  signal: AbortSignal;
  /** Shown to those who ask while it runs, in any unit; not stored. */
  progress: number;
  /** Set once it waits for nobody outside any more: it never gives way, however little it moves. */
  keepsPlace: boolean;
  /** Stores how far it has come, as part of the commit in which it is called. Refuses once forgotten. */
  note(state: State): void;
}

export interface TaskRecord<Input, State> {
  id: number;
  input: Input;
  state: State | undefined;
  status: TaskStatus;
  progress: number;
  retcode: number;
  retmsg: string;
  created: number;
}
