import type { TaskInfo } from '@protocol';
import { FileNode } from '@shared/model/fileNode';
import { ALIVE_STATES } from '../tasks';
import { BaseTask } from './baseTask';

const FINISHED = 1;

/** A download that the service makes; its state here follows what the service tells. */
export class OfflineTask extends BaseTask {
  /** The id's digits: a number would lose the last ones. */
  readonly uniqueId_: string;
  /** The service doesn't tell it. */
  readonly completeTime_ = '';
  private _dir_path: string;
  private _pdir_key: string;
  private _file_node: FileNode | undefined;

  constructor(record: TaskInfo) {
    super({ id: record.task_id ?? '0', name: record.task_name ?? '', type: 'offline' });
    this.uniqueId_ = this._id;
    this._size = record.task_size ?? 0;
    this._processed = record.current_size ?? 0;
    this._state = isFinished(record) ? 'done' : 'wait';
    this._error_info = { ret: record.retcode ?? 0, msg: record.retmsg ?? '' };
    this._dir_path = record.dir_path ?? '';
    this._pdir_key = record.pdir_key ?? '';
    this.setFileNode(record);
  }

  getBizType(): 'offline' {
    return 'offline';
  }
  override canPause(): boolean {
    return false;
  }
  setProcessed(bytes: number): void {
    this._processed = bytes;
  }

  /** Of the result. */
  getFileNode(): FileNode | undefined {
    return this._file_node;
  }
  setFileNode(record: TaskInfo): void {
    this._name = record.task_name ?? this._name;
    this._size = record.task_size ?? this._size;
    const { file_id, create_time: time } = record;
    const folder = {
      dir_key: this._pdir_key,
      dir_name: this._name,
      dir_mtime: time,
      dir_ctime: time,
    };
    const file = {
      pdir_key: this._pdir_key,
      file_id,
      filename: this._name,
      file_size: this._size,
      file_mtime: time,
      file_ctime: time,
    };
    // Several files have come in a folder of their own.
    this._file_node = new FileNode(isFinished(record) && !file_id ? folder : file);
  }
  getIcon(): string | undefined {
    return this._file_node?.getType();
  }
  getPdirKey(): string {
    return this._pdir_key;
  }
  setPdirKey(key = ''): void {
    this._pdir_key = key;
    this._file_node?.setPdirKey(key);
  }
  setDirPath(path = ''): void {
    this._dir_path = path;
  }
  getDestPathText(): string {
    return this._dir_path;
  }

  isAlive(): boolean {
    return ALIVE_STATES.includes(this._state);
  }
  isRunning(): boolean {
    return this._state === 'process';
  }
  isPause(): boolean {
    return this._state === 'pause';
  }
  isFail(): boolean {
    return this._state === 'error';
  }

  override start(): void {
    this.changeState('process');
  }

  /** Waiting is the service's affair. */
  override wait(): void {
    this.changeState('process');
  }

  override destroy(): void {
    this.changeState('stop');
    this._file_node = undefined;
  }

  /** Takes what the service says of the task now. */
  follow(record: TaskInfo): void {
    if (record.retcode) {
      this.setErrorInfo({ ret: record.retcode, msg: record.retmsg });
      return this.changeState('error');
    }
    this.setProcessed(record.current_size ?? 0);
    // Of a link the service learns name and size only when it fetches.
    const isKnown = record.task_name === this._name && record.task_size === this._size;
    if (!isKnown) this.setFileNode(record);
    if (isFinished(record)) {
      this.setPdirKey(record.pdir_key);
      this.setDirPath(record.dir_path);
      this.setFileNode(record);
      this.changeState('done');
    } else if (this._processed > 0) this.changeState('process');
  }
}

function isFinished({ task_status: status }: TaskInfo): boolean {
  return status === FINISHED;
}
