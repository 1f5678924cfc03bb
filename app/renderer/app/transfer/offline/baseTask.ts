/*
 * Holds what a transfer task is and how far it has come, and tells listeners of changes.
 * `changeState` is the path for states: it stores the new one, runs the method of the same name as
 * a hook, then emits `statechange`. Subclasses give the task its behaviour by overriding hooks and
 * `start`. A subclass that writes a field directly, as a constructor does for a first state, runs
 * no hook and emits nothing.
 */
import { Observable } from '../tasks/observable';
import type { ErrorInfo, TaskState } from '../tasks';

export interface BatchOptions {
  batchId?: string | number;
  batchTotal?: number;
  batchIndex?: number;
}

export interface BaseTaskOptions extends BatchOptions {
  id?: string;
  name?: string;
  type?: string;
}

interface Payloads {
  statechange: [state: TaskState, oldState: TaskState];
  speedchange: [];
  processedchange: [processed: number];
  sizeadd: [added: number];
}

/**
 * Puts the task before each payload: a handler of `processedchange` gets `(task, processed)`,
 * while the emitter passes `processed` alone.
 */
type Events = { [Name in keyof Payloads]: [task: BaseTask, ...Payloads[Name]] };

/** A task without a graph of states: any state may follow any other, and only "stop" is final. */
export class BaseTask {
  static readonly STATE: readonly TaskState[] = [
    'wait',
    'readying',
    'readydone',
    'process',
    'done',
    'pause',
    'stop',
    'error',
  ];
  /**
   * Shared by all tasks, so that ids made in the same millisecond differ: `1000_0`, then `1000_1`.
   */
  static taskIndex = 0;
  /** What the user reads for an error. */
  static errorText = (_code: number, text?: string): string => String(text ?? '');

  _id: string;
  _name: string;
  _type: string | undefined;
  _processed = 0;
  _size = 0;
  _state: TaskState = 'wait';
  _error_info: ErrorInfo = {};
  _speed = 0;
  _batch_id: string | number | undefined;
  _batch_total: number | undefined;
  _batch_index: number | undefined;
  _extra_info: Record<string, unknown> = {};
  _ignore_calc_processed = false;
  _parent: BaseTask | undefined;
  private _event: Observable<Record<string, unknown[]>> | undefined;

  constructor(options: BaseTaskOptions = {}) {
    this._id = options.id ?? `${Date.now()}_${BaseTask.taskIndex++}`;
    this._name = options.name ?? 'base task';
    this._type = options.type;
    this._batch_id = options.batchId;
    this._batch_total = options.batchTotal;
    this._batch_index = options.batchIndex;
  }

  getId(): string {
    return this._id;
  }
  getType(): string | undefined {
    return this._type;
  }
  getState(): TaskState {
    return this._state;
  }
  getName(): string {
    return this._name;
  }
  getSize(): number {
    return this._size;
  }
  getProcessed(): number {
    return this._processed;
  }
  getErrorInfo(): ErrorInfo {
    return this._error_info;
  }
  getSpeed(): number {
    return this._speed;
  }
  getExtraInfo(): Record<string, unknown> {
    return this._extra_info;
  }
  /**
   * A fraction, in spite of the name: 50 of 200 bytes give 0.25. While size and progress are both
   * 0 it is NaN.
   */
  getProcessedPercent(): number {
    return this.getProcessed() / this.getSize();
  }

  /** Keeps this very record, with the text that the user reads as its `msg`. */
  setErrorInfo(error: ErrorInfo): void {
    this._error_info = error;
    // Without a code the text is looked up for -1. The function is read from `BaseTask` itself, so
    // one put on a subclass has no effect here.
    error.msg = BaseTask.errorText(error.ret ?? -1, error.msg);
  }

  hasSubTask(): boolean {
    return false;
  }
  canPause(): boolean {
    return true;
  }
  setIgnoreCalcProcessed(ignore: boolean): void {
    this._ignore_calc_processed = ignore;
  }
  isIgnoreCalcProcessed(): boolean {
    return this._ignore_calc_processed;
  }
  setParent(parent: BaseTask): void {
    this._parent = parent;
  }
  getParent(): BaseTask | undefined {
    return this._parent;
  }
  isSubTask(): boolean {
    return Boolean(this._parent);
  }

  /**
   * The id becomes a text here, 7 turning into '7', whereas the constructor keeps it as given.
   */
  setBatchInfo({ batchId, batchTotal, batchIndex }: Required<BatchOptions>): void {
    this._batch_id = String(batchId);
    this._batch_total = batchTotal;
    this._batch_index = batchIndex;
  }
  getBatchInfo() {
    return {
      batch_id: this._batch_id,
      batch_total: this._batch_total,
      current_index: this._batch_index,
    };
  }
  setExtraInfo(fields: Record<string, unknown>): void {
    Object.assign(this._extra_info, fields);
  }
  isDone(): boolean {
    return this._state === 'done';
  }

  /** The state's hook runs also for a silent change, and for one to the present state. */
  changeState(state: TaskState, silent = false): void {
    const oldState = this._state;
    // A second "stop" ends here too, so its hook and listeners run once.
    if (oldState === 'stop') return;
    this._state = state;
    // The state is stored first because a hook may change it again. When `OfflineTask` goes from
    // "error" to "wait", its hook moves on to "process": listeners hear ("process", "wait") first
    // and ("wait", "error") after it, though the task is already in "process".
    this[state]();
    if (!silent && state !== oldState) this.$emit('statechange', state, oldState);
  }

  $on<Name extends keyof Events>(name: Name, handler: (...payload: Events[Name]) => void): void {
    // Made for the first listener; until then `$emit` does nothing.
    this._event ??= new Observable();
    this._event.$on(name, handler as (...payload: unknown[]) => void);
  }
  $emit<Name extends keyof Payloads>(name: Name, ...payload: Payloads[Name]): void {
    this._event?.$emit(name, this, ...payload);
  }

  /** A queue calls it to begin the task. */
  start(): void {}

  wait(): void {
    // A new record, not an emptied one: the old one may still belong to whoever passed it to
    // `setErrorInfo`.
    this._error_info = {};
  }
  readying(): void {}
  readydone(): void {}
  process(): void {}
  done(): void {}
  pause(): void {}
  stop(): void {}
  error(): void {}

  /** An owner calls it to discard the task. */
  destroy(): void {}
}
