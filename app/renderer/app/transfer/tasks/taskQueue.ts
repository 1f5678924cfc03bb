import { pause } from '@shared/base/pause';
import { throttle } from '@shared/base/throttle';
import { LinkedList, LinkedNode } from './linkedList';
import { Observable } from './observable';
import { Tally, type Share } from './tally';
import type { TaskHolder } from './task';
import { ALIVE_STATES, TaskAction, TaskQueueState, TaskState } from './vocabulary';
import type { zvTask } from './zvTask';

const DEBOUNCE = 500;
const SERIES_TIME = 200;
const UPDATE_INTERVAL = 200;
const ADDED_AT_ONCE = 500;
/** With those that are being prepared, as many as an engine has at work. */
const MOST_ARRIVING = 12;

export interface QueueEvents {
  /** After every evaluation, also when the state is the same. */
  statechange: [state: TaskQueueState];
  /** Counts or sums may have changed: time to draw them. At most once in 200 ms. */
  refresh: [];
  /** One task came, went or changed its state, also silently. */
  taskChange: [task: zvTask];
}

export interface QueueLimits {
  pendingCount: number;
  runningCount: number;
}

type Timer = ReturnType<typeof setTimeout> | undefined;

class Entry extends LinkedNode<zvTask> {
  share: Share | undefined;
}

/**
 * Admits its tasks in order: so many to their preparation, so many to their transfer. The place of a
 * task that ended is refilled at once; after any other change the queue waits for 500 ms of quiet.
 * What happens to one task costs the same however many there are.
 */
export class TaskQueue extends Observable<QueueEvents> implements TaskHolder {
  /** Nothing gets a place for its transfer yet. What arrives while it is prepared needs none. */
  onlyPrepares = false;
  protected state_: TaskQueueState = TaskQueueState.IDLE;
  protected readonly tasks_ = new Map<zvTask, Entry>();
  protected readonly tally_ = new Tally();
  private readonly waitList_ = new LinkedList<zvTask>();
  private readonly pendingList_: LinkedList<zvTask>;
  /** These need no place for their transfer. */
  private readonly arrivingList_ = new LinkedList<zvTask>(MOST_ARRIVING);
  private readonly runningList_: LinkedList<zvTask>;
  private readonly idleList_ = new LinkedList<zvTask>();
  private readonly doneList_ = new LinkedList<zvTask>();
  /** Tasks that are still to be added, the next one last. Nothing is judged before they are. */
  private backlog_: zvTask[] = [];
  private backlogTimer_: Timer;
  private startTimer_: Timer;
  private updateTimer_: Timer;
  /** While all tasks are being paused or resumed, nothing is admitted or judged. */
  private series_: object | undefined;
  private readonly updateUIData = throttle(() => this.updateUIData_(), UPDATE_INTERVAL);

  constructor({ pendingCount, runningCount }: QueueLimits = { pendingCount: 4, runningCount: 2 }) {
    super();
    this.pendingList_ = new LinkedList(pendingCount);
    this.runningList_ = new LinkedList(runningCount);
  }

  size(): number {
    return this.tasks_.size;
  }

  hasTask(task: zvTask): boolean {
    return this.tasks_.has(task);
  }

  /** False when the queue holds the task already. A task is in one queue: it leaves the one before. */
  addTask(task: zvTask): boolean {
    if (this.hasTask(task)) return false;
    task.holder?.removeTask(task);
    this.tasks_.set(task, new Entry(task));
    task.holder = this;
    this.file_(task);
    this.passSoon_();
    return true;
  }

  /** Very many are added over a few turns, so that the window goes on. Then the state is judged. */
  addTasks(tasks: readonly zvTask[]): void {
    this.backlog_ = [...tasks].reverse().concat(this.backlog_);
    this.addBacklog_(ADDED_AT_ONCE);
  }

  letRun(): void {
    if (!this.onlyPrepares) return;
    this.onlyPrepares = false;
    this.passSoon_();
  }

  /** For what must reach every task. */
  finishAdding(): void {
    if (this.backlog_.length > 0) this.addBacklog_(this.backlog_.length);
  }

  /** The task frees its place; stopping it is up to the caller. */
  removeTask(task: zvTask): void {
    if (!this.hasTask(task)) return;
    this.forget_(task);
    this.updateUIData();
    this.$emit('taskChange', task);
    this.passSoon_();
  }

  moved(task: zvTask, isSilent: boolean): void {
    this.file_(task);
    if (this.series_) return;
    const isUrgent = task.isIdle() || task.isRunning() || task.isDone() || task.isFail();
    if (isUrgent && !isSilent) return this.pass_(TaskQueueState.FAIL);
    clearTimeout(this.updateTimer_);
    this.updateTimer_ = setTimeout(() => this.pass_(TaskQueueState.PAUSE), DEBOUNCE);
  }

  progressed(task: zvTask): void {
    this.measure_(task);
    this.updateUIData();
  }

  arrives(task: zvTask): void {
    const node = this.tasks_.get(task);
    if (!node || this.series_ || this.arrivingList_.isFull()) return;
    this.arrivingList_.insert(node);
    this.admitNext_();
  }

  *coming(): Generator<zvTask> {
    for (const { data } of this.waitList_) yield data;
  }

  /** Forgets all tasks without stopping them. */
  clearAllTask(): void {
    this.backlog_ = [];
    for (const task of this.tasks_.keys()) this.forget_(task);
    for (const timer of [this.backlogTimer_, this.startTimer_, this.updateTimer_])
      clearTimeout(timer);
    this.startTimer_ = this.series_ = undefined;
    this.updateUIData();
    this.enter_(TaskQueueState.IDLE);
  }

  /** Pauses all tasks without a `statechange` of theirs, and reports once. */
  pauseTasks(): void {
    this.runSeries_((task) => task.pauseSilent());
  }

  resumeTasks(): void {
    this.runSeries_((task) => task.giveOnlyIn(TaskState.PAUSE, TaskAction.START, { silent: true }));
  }

  /** Judges the state at once; a failure weighs more than a pause. */
  updateTaskstate(): void {
    if (!this.series_) this.evaluate_(TaskQueueState.FAIL);
  }

  getProcessingTasks(): zvTask[] {
    return this.filter_((task) => task.isRunning());
  }

  getErrorTasks(): zvTask[] {
    return this.filter_((task) => task.isFail());
  }

  getDoneTasks(): zvTask[] {
    return this.filter_((task) => task.isDone());
  }

  getExecuteTasks(): zvTask[] {
    return this.filter_((task) => task.isExecute());
  }

  getAliveTasks(): zvTask[] {
    return this.filter_((task) => task.isAlive());
  }

  getPauseTasks(): zvTask[] {
    return this.filter_((task) => task.isPause());
  }

  getAliveAndPauseTasks(): zvTask[] {
    return this.filter_((task) => task.isAlive() || task.isPause());
  }

  override toString(): string {
    const rule = '-'.repeat(32);
    return [
      rule,
      `size: ${this.size()}`,
      `pending: ${this.pendingList_.size()}`,
      `running: ${this.runningList_.size()}`,
      `wait: ${this.waitList_.size()}`,
      `idle: ${this.idleList_.size()}`,
      `done: ${this.doneList_.size()}`,
      rule,
    ].join('\n');
  }

  /** Bytes a second, of all that arrives. */
  getSpeed(): number {
    return this.countAlive_() > 0 ? this.tally_.speed.read() : 0;
  }

  protected countAlive_(): number {
    return ALIVE_STATES.reduce((sum, state) => sum + this.tally_.counts[state], 0);
  }

  private addBacklog_(count: number): void {
    clearTimeout(this.backlogTimer_);
    for (const task of this.backlog_.splice(-count).reverse()) this.addTask(task);
    if (this.backlog_.length === 0) this.updateTaskstate();
    else this.backlogTimer_ = setTimeout(() => this.addBacklog_(count));
  }

  private filter_(test: (task: zvTask) => boolean): zvTask[] {
    return [...this.tasks_.keys()].filter(test);
  }

  private forget_(task: zvTask): void {
    const node = this.tasks_.get(task);
    node?.list?.remove(node);
    this.tasks_.delete(task);
    this.tally_.forget(node?.share);
    task.holder = undefined;
  }

  private file_(task: zvTask): void {
    const node = this.tasks_.get(task)!;
    const list = this.listOf_(task);
    if (node.list !== list) list.insert(node);
    this.progressed(task);
    this.$emit('taskChange', task);
  }

  private listOf_(task: zvTask): LinkedList<zvTask> {
    if (task.isIdle()) return this.waitList_;
    if (task.isPending() || task.isReady()) return this.pendingList_;
    if (task.isRunning()) return this.runningList_;
    return task.isPause() ? this.idleList_ : this.doneList_;
  }

  private measure_(task: zvTask): void {
    const node = this.tasks_.get(task)!;
    node.share = this.tally_.measure(task, node.share);
  }

  /** Tasks don't report how far their hashing is; only the few at work can have got on. */
  private updateUIData_(): void {
    for (const { data } of this.pendingList_) this.measure_(data);
    // Nothing reports that nothing arrives any more.
    if (this.getSpeed() > 0) this.updateUIData();
    this.$emit('refresh');
  }

  private passSoon_(): void {
    this.startTimer_ ??= setTimeout(() => {
      this.startTimer_ = undefined;
      this.pass_(TaskQueueState.PAUSE);
    });
  }

  private runSeries_(give: (task: zvTask) => void): void {
    this.finishAdding();
    if (this.size() === 0) return;
    const series = (this.series_ = {});
    const applied = [...this.tasks_.keys()].map((task) => {
      give(task);
      return task.whenApplied();
    });
    void Promise.all([pause(SERIES_TIME), ...applied]).then(() => {
      if (this.series_ !== series) return;
      this.series_ = undefined;
      this.pass_(TaskQueueState.PAUSE);
    });
  }

  private pass_(whenMixed: TaskQueueState): void {
    if (this.series_) return;
    if (!this.onlyPrepares) {
      this.moveList_(this.pendingList_, this.runningList_, TaskState.READY, TaskAction.RUN);
    }
    this.admitNext_();
    this.evaluate_(whenMixed);
  }

  private admitNext_(): void {
    this.moveList_(this.waitList_, this.pendingList_, TaskState.IDLE, TaskAction.START);
  }

  private moveList_(
    from: LinkedList<zvTask>,
    to: LinkedList<zvTask>,
    state: TaskState,
    action: TaskAction,
  ): void {
    while (!to.isFull()) {
      const node = from.search((task) => task.getState() === state);
      if (!node) return;
      to.insert(node);
      node.data.giveOnlyIn(state, action);
    }
  }

  /** `whenMixed`: the state when only paused and failed tasks are left, and some of each. */
  private evaluate_(whenMixed: TaskQueueState): void {
    if (this.backlog_.length > 0) return;
    const { pause, error } = this.tally_.counts;
    if (this.countAlive_() > 0) this.enter_(TaskQueueState.RUNNING);
    else if (pause > 0) this.enter_(error > 0 ? whenMixed : TaskQueueState.PAUSE);
    else this.enter_(error > 0 ? TaskQueueState.FAIL : TaskQueueState.DONE);
  }

  private enter_(state: TaskQueueState): void {
    this.state_ = state;
    this.updateUIData();
    this.$emit('statechange', state);
  }
}
