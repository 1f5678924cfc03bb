/*
 * Uploads a folder tree by creating each folder on the service before anything inside it is
 * queued. `readying` creates the root, and created folders wait in a list from which
 * `handleTaskQueueDone` takes the next whenever the queue is at rest. `addTask` then queues that
 * folder's files and starts creating its subfolders, which join the same list. Queue events,
 * finished creations and state hooks all lead back to `handleTaskQueueDone`, which alone decides
 * that the task is done or, after the root exists, has failed.
 */
import type { FileNode } from '@shared/model/fileNode';
import { toErrorInfo, type TaskState } from '@transfer/tasks/vocabulary';
import { changeSoon } from './changeSoon';
import { CompositeTask } from './compositeTask';
import { processorOf, uploadConfig, type UploadProcessor } from './uploadConfig';
import type { UploadFileNode } from './uploadFileNode';
import { WebFileTask, type UploadTaskOptions } from './webFileTask';

/**
 * In other states `handleTaskQueueDone` does nothing. With 'error' among them, a failed folder is
 * settled again when its queue comes to rest later.
 */
const WALKING_STATES: TaskState[] = ['readydone', 'process', 'error'];

/** Uploads a chosen folder level by level: one folder's files run while its folders are created. */
export class DirTask extends CompositeTask {
  private readonly _file_node: UploadFileNode;
  private readonly _dest_dir: FileNode;
  /** Created, but their contents are not queued yet. */
  private readonly _waiting_dirs: UploadFileNode[] = [];
  private readonly _fail_dirs: UploadFileNode[] = [];
  private _sub_task_file_exist = false;
  private _root_creation: Promise<void> | undefined;
  /** Lists of folders of which some have not been answered yet. */
  private _open_creations = 0;

  constructor({ fileNode, destDir }: UploadTaskOptions) {
    super('dir', `${fileNode.getName()}_DirTask`);
    this._file_node = fileNode;
    this._dest_dir = destDir;
    this._size = fileNode.getTotalSize() ?? 0;
    fileNode.setPdirKey(destDir.getId());
    fileNode.setPPdirKey(destDir.getPdirKey());
    this._task_queue.$on('complete', () => this.handleTaskQueueDone());
    this._task_queue.$on('error', () => this.handleTaskQueueDone());
    // Destroying the sub-tasks may also pause the queue, which must not turn a stopped folder into
    // a paused one.
    this._task_queue.$on('pause', () => this._is_destroyed || this.changeState('pause'));
    // A queue whose last file was removed ends without an event of its own.
    this._task_queue.$on('statechange', () => this.handleTaskQueueDone());
  }

  getFileNode(): UploadFileNode {
    return this._file_node;
  }
  getDestDirNode(): FileNode {
    return this._dest_dir;
  }
  override getName(): string {
    return `${this._file_node.getName()}_DirTask`;
  }
  getProcessor(): UploadProcessor {
    return processorOf(this._file_node);
  }
  /** The service had one of its files already. */
  isFileExist(): boolean {
    return this._sub_task_file_exist;
  }

  override start(): void {
    this.wakeSubTasks();
    // `splice(0)` empties the list while handing it over, so a folder that fails again is entered
    // once. At a first start there is nothing to retry.
    void this.createKidDirs(this._fail_dirs.splice(0));
    changeSoon(this, 'readying');
  }

  override readying(): void {
    // The root is created once, however often the task is paused and readied again. A failure
    // clears the promise, so the next try asks the service anew.
    this._root_creation ??= this.createDir(this._file_node);
    this._root_creation.then(
      () => this._state === 'readying' && this.changeState('readydone'),
      (error: unknown) => {
        this._root_creation = undefined;
        if (this._state !== 'readying') return;
        this.setErrorInfo(toErrorInfo(error));
        this.changeState('error');
      },
    );
  }

  override readydone(): void {
    this.handleTaskQueueDone();
  }

  override process(): void {
    if (!this._task_queue.isComplete()) this._task_queue.start();
    this.handleTaskQueueDone();
  }

  override error(): void {
    this._file_node.setErrorInfo(this._error_info);
  }

  private async createDir(node: UploadFileNode): Promise<void> {
    const { dir_key } = await this.getProcessor().createDir(this, node);
    node.setId(dir_key);
    // Listed only once its id is set, since `addTask` gives that id to the subfolders as their
    // parent key.
    this._waiting_dirs.push(node);
  }

  private addTask(folder: UploadFileNode): void {
    const category = this._file_node.getCategory();
    for (const fileNode of folder.getKidFiles()) {
      fileNode.setCategory(category);
      const task = new WebFileTask({ fileNode, destDir: folder });
      task.$on('statechange', () => {
        if (task.isDone() && task.isFileExist()) this._sub_task_file_exist = true;
      });
      this.adopt(task);
    }
    for (const kid of folder.getKidDirs()) {
      kid.setCategory(category);
      kid.setPdirKey(folder.getId());
    }
    // A copy, because `createKidDirs` empties the list it gets. It raises `_open_creations` before
    // its first await, so the task can't be taken for finished in between.
    void this.createKidDirs([...folder.getKidDirs()]);
    if (folder.getKidFiles().length > 0) this._task_queue.run();
  }

  private async createKidDirs(folders: UploadFileNode[]): Promise<void> {
    if (folders.length === 0) return;
    this._open_creations += 1;
    // Folders go out in batches, and the next batch waits for the whole of the last: at two a
    // time, five folders take three rounds. A destroyed task sends no further batch.
    while (folders.length > 0 && !this._is_destroyed) {
      const batch = folders.splice(0, uploadConfig.createDirThread);
      await Promise.all(batch.map((folder) => this.createKidDir(folder)));
    }
    this._open_creations -= 1;
    // Needed once more after the count has gone down: the calls from `createKidDir` still saw an
    // open creation and couldn't end the task.
    this.handleTaskQueueDone();
  }

  private async createKidDir(folder: UploadFileNode): Promise<void> {
    // Caught here, so one failure doesn't reject the batch; the folder is kept for the next
    // `start`.
    await this.createDir(folder).catch((error: unknown) => {
      folder.setErrorInfo(toErrorInfo(error));
      this._fail_dirs.push(folder);
    });
    this.handleTaskQueueDone();
  }

  /** Takes up created folders until one has files; with none left or to come, the task ends. */
  private handleTaskQueueDone(): void {
    if (this._is_destroyed || !this._root_creation || !WALKING_STATES.includes(this._state)) return;
    const queue = this._task_queue;
    const isAtRest = () => queue.isComplete() || queue.isError();
    // A folder without files leaves the queue at rest, so the loop goes on to the next; one with
    // files starts the queue and ends it.
    while (isAtRest() && this._waiting_dirs.length > 0) this.addTask(this._waiting_dirs.shift()!);
    if (!isAtRest() || this._open_creations > 0 || this._state === 'readydone') return;
    // Two tasks still waiting in the resting queue and one folder not created make three failures.
    // With none, an earlier error is wiped before 'done'.
    const failed = queue.getWaitingCount() + this._fail_dirs.length;
    if (failed > 0) this.setFailedCount(failed);
    else this._error_info = {};
    changeSoon(this, failed > 0 ? 'error' : 'done');
  }
}
