import { Observable } from './observable';
import type { StateGraph } from './stateGraph';
import { TaskAction, TaskState } from './vocabulary';
import type { zvTask } from './zvTask';

export interface TaskEvents {
  /** After every change but a silent one. */
  statechange: [state: TaskState];
  /** Progress, speed or size are other than before. */
  speedUpdate: [];
  /** A child of any depth changed its state, came or went. */
  subTaskChange: [child: zvTask];
}

/** The queue that holds a task hears of all that happens to it, before anybody else. */
export interface TaskHolder {
  moved(task: Task, isSilent: boolean): void;
  progressed(task: Task): void;
  removeTask(task: Task): void;
  /** It comes while it is being prepared, and leaves its place there to the next. */
  arrives(task: Task): void;
  /** What waits for its turn, in order. */
  coming(): Iterable<Task>;
}

/** Keeps a record of a task: hears of what `statechange` and `subTaskChange` tell. */
export interface TaskFollower {
  changed(task: Task): void;
  changedWithin(task: Task): void;
}

interface Input {
  action: TaskAction;
  silent?: boolean;
  /** No hook runs. */
  noAction?: boolean;
  /** In any other state the input is ignored. */
  onlyIn?: TaskState;
}

/**
 * A state machine. A verb only queues an input; inputs are applied later, one at a time in the order
 * of arrival, and the task reports its old state until the hooks of a transition have ended.
 */
export abstract class Task extends Observable<TaskEvents> {
  holder: TaskHolder | undefined;
  follower: TaskFollower | undefined;
  private readonly input_: Input[] = [];
  private applying_: Promise<void> | undefined;

  /** No hook runs for the state in which the task begins. */
  constructor(
    private readonly graph_: StateGraph,
    private state_: TaskState = TaskState.IDLE,
  ) {
    super();
  }

  getState(): TaskState {
    return this.state_;
  }

  start(): void {
    this.action_({ action: TaskAction.START });
  }

  run(): void {
    this.action_({ action: TaskAction.RUN });
  }

  pause(): void {
    this.action_({ action: TaskAction.PAUSE });
  }

  pauseNoAction(): void {
    this.action_({ action: TaskAction.PAUSE, noAction: true });
  }

  pauseSilent(): void {
    this.action_({ action: TaskAction.PAUSE, silent: true });
  }

  stop(): void {
    this.action_({ action: TaskAction.STOP });
  }

  resolve(): void {
    this.action_({ action: TaskAction.RESOLVE });
  }

  complete(): void {
    this.action_({ action: TaskAction.COMPLETE });
  }

  reject(): void {
    this.action_({ action: TaskAction.REJECT });
  }

  restart(): void {
    this.action_({ action: TaskAction.RESTART });
  }

  /** For inputs that mean something else in other states: a pause may be queued ahead of them. */
  giveOnlyIn(
    state: TaskState,
    action: TaskAction,
    mode?: Pick<Input, 'silent' | 'noAction'>,
  ): void {
    this.action_({ action, onlyIn: state, ...mode });
  }

  /** Resolves when all that it was told has been applied. */
  async whenApplied(): Promise<void> {
    await this.applying_;
  }

  /** The transition waits for a promise. A hook that fails, fails the task. */
  protected abstract enterState(state: TaskState, oldState: TaskState): void | Promise<void>;

  protected leaveState(_state: TaskState, _nextState: TaskState): void | Promise<void> {}

  protected abstract hookFailed_(error: unknown): void;

  private action_(input: Input): void {
    if (this.input_.push(input) === 1) this.applying_ = this.applyInputs_();
  }

  private async applyInputs_(): Promise<void> {
    await Promise.resolve();
    for (let input = this.input_[0]; input; input = this.input_[0]) {
      const oldState = this.state_;
      const isMeant = !input.onlyIn || input.onlyIn === oldState;
      const wanted = isMeant ? this.graph_[oldState][input.action] : undefined;
      if (wanted) this.state_ = input.noAction ? wanted : await this.transition_(wanted);
      const isSilent = Boolean(input.silent) && this.state_ === wanted;
      if (this.state_ !== oldState) this.announce_(isSilent);
      // The entry stays until here, so that inputs of listeners join this loop.
      this.input_.shift();
    }
  }

  private async transition_(wanted: TaskState): Promise<TaskState> {
    try {
      await this.leaveState(this.state_, wanted);
      await this.enterState(wanted, this.state_);
      return wanted;
    } catch (error) {
      this.hookFailed_(error);
      return wanted === TaskState.STOP ? wanted : TaskState.FAIL;
    }
  }

  private announce_(isSilent: boolean): void {
    this.holder?.moved(this, isSilent);
    if (isSilent) return;
    this.follower?.changed(this);
    this.$emit('statechange', this.state_);
  }
}
