import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { taskRecorder, type RecordedTask, type TaskRecord } from '../records';
import {
  FolderTask,
  isOutage,
  TaskQueueState,
  TaskState,
  toErrorInfo,
  type zvTask,
} from '../tasks';
import { AddressBatches, GONE } from './addressBatches';
import {
  categoryOf,
  folderContent,
  taskOptionsOf,
  type DownloadOptions,
  type FolderTotals,
  type RecordedProgress,
} from './downloadOptions';
import { recordOf } from './downloadRecord';
import { listFolder, listWithSizes } from './downloadRequests';
import type { DownloadTask } from './downloadTasks';
import { FileTask } from './fileTask';

const CANNOT_CREATE_FOLDER = { ret: 510005, msg: '创建文件夹失败' };

const cannotList = (failure: unknown) => ({
  ret: toErrorInfo(failure).ret,
  msg: '解析文件夹失败',
});

/** What a folder holds now; nothing when the answer is no longer wanted. */
type List = (folder: TreeTask) => Promise<FileNode[] | undefined>;

/** Brings a cloud folder, with all that lies below it, into a local folder. */
export class TreeTask extends FolderTask {
  readonly addresses = new AddressBatches(() => this.waitingFiles_());
  /** `name_` is that of the local folder, which is this task's. */
  private hasLocalName_: boolean;
  private isCancelled_ = false;
  /** A crash, or a server that went away just then, leaves open whether the folder was made. */
  private mayExist_: boolean;
  /** As the service told it when the folder was listed, until its tree has been looked through again. */
  private listedSize_: number | undefined;
  /** Of the topmost folder: the keys of all items that were found in the tree. */
  private found_: Set<string> | undefined;
  /** Of the topmost folder: the keys of those that the user has taken from the list. */
  private readonly cleared_: string[];
  private isCatchingUp_ = false;
  /** The user has tried it, or items in it, again since it was last listed. */
  private isRetried_ = false;

  constructor(
    private readonly options_: DownloadOptions,
    progress: RecordedProgress = {},
  ) {
    super(taskOptionsOf(options_, progress));
    this.hasLocalName_ = progress.localName !== undefined;
    this.mayExist_ = Boolean(options_.isResumed);
    this.cleared_ = progress.cleared ?? [];
    this.listedSize_ = progress.size;
  }

  getFileNode(): FileNode {
    return this.options_.fileNode;
  }

  getSavePath(): string {
    return this.options_.savePath;
  }

  getCategory(): ReturnType<typeof categoryOf> {
    return categoryOf(this.options_);
  }

  /** Folders in it that aren't listed yet have no size, but its own listing told that of the whole tree. */
  override getSize(): number {
    const ofChildren = super.getSize();
    return this.isDone() || this.hasLostSubTask_ ? ofChildren : Math.max(ofChildren, this.size_);
  }

  override getProcessedPercent(): number {
    const size = this.getSize();
    return super.getProcessedPercent() * (size === 0 ? 1 : super.getSize() / size);
  }

  /** A finished folder keeps no children. */
  toRecord(): TaskRecord & Record<string, unknown> {
    const children = this.isDone() ? [] : (this.getSubTasks() as RecordedTask[]);
    return {
      ...recordOf(this, this.options_, this.hasLocalName_),
      treeTask_: true,
      hasPreload_: this.hasPreload_,
      hasLostSubTask_: this.isDone() ? !this.isWhole() : this.hasLostSubTask_,
      cleared_: this.isDone() ? [] : this.cleared_,
      subTasks: children.map((child) => child.toRecord()),
    };
  }

  override destroy(): void {
    this.isCancelled_ = true;
    super.destroy();
  }

  override removeSubTasks(children: readonly zvTask[]): void {
    const { cleared_: cleared } = this.topmost_();
    for (const key of keysOf(children)) cleared.push(key);
    super.removeSubTasks(children);
  }

  /** The listing comes first, so that a folder that can't be listed leaves nothing on the disk. */
  protected override async prepare_(): Promise<zvTask[]> {
    const { nodes, size } = await this.outlast_(
      () => listFolder(this.options_),
      () => !this.isCancelled_,
    ).catch((failure: unknown) => {
      throw cannotList(failure);
    });
    if (this.isCancelled_) return [];
    this.listedSize_ = size;
    this.size_ = size ?? this.size_;
    return this.childrenFor_(nodes, await this.createLocalFolder_());
  }

  /** What another machine moves within the tree comes down once, where it was found first. */
  private childrenFor_(
    nodes: FileNode[],
    savePath: string,
    isResumed = this.options_.isResumed,
  ): zvTask[] {
    const found = this.allFound_();
    const isNew = (node: FileNode) => !found.has(node.getId()) && found.add(node.getId());
    return nodes.filter(isNew).map((fileNode) => {
      const options = { ...this.options_, fileNode, savePath, isResumed, finished: undefined };
      return fileNode.isDir() ? new TreeTask(options) : new FileTask(options);
    });
  }

  protected override enterState(state: TaskState, oldState: TaskState): void {
    if (oldState === TaskState.FAIL) this.isRetried_ = true;
    super.enterState(state, oldState);
  }

  protected override followQueue_(state: TaskQueueState): void {
    // Only a retry wakes what a failed folder holds.
    if (state === TaskQueueState.RUNNING && this.isFail()) this.isRetried_ = true;
    const hasEnded = state === TaskQueueState.DONE || state === TaskQueueState.FAIL;
    if (hasEnded && (this.isCatchingUp_ || this.isBehind_(state))) void this.catchUp_();
    else super.followQueue_(state);
  }

  /**
   * What another machine has deleted can't come down however often it is tried. What it has moved from a
   * folder that was still to be listed into one that had been is missing in the end, and so is its size.
   */
  private isBehind_(state: TaskQueueState): boolean {
    if (state === TaskQueueState.FAIL) {
      return this.isRetried_ && this.getSubErrorTask().some(isGone);
    }
    const isWholeTree = !this.getParent() && this.listedSize_ !== undefined;
    return isWholeTree && this.listedSize_ !== super.getSize();
  }

  /** Goes by what the cloud holds now: once, and not while it is paused. Then the state is judged. */
  private async catchUp_(): Promise<void> {
    const isWanted = () => !this.isPause() && !this.isCancelled_;
    if (this.isCatchingUp_ || !isWanted()) return;
    this.isCatchingUp_ = true;
    const isRetry = this.getSubErrTaskCount() > 0;
    const list: List = async ({ options_ }) => {
      const nodes = await this.outlast_(() => listWithSizes(options_), isWanted);
      return isWanted() ? nodes : undefined;
    };
    const failure: unknown = await this.followCloud_(list).catch((error: unknown) => error);
    this.isCatchingUp_ = false;
    if (!isWanted()) return;
    this.isRetried_ = false;
    // What has come down stays, though its folder is gone by now.
    if (failure && (isRetry || isOutage(failure))) return this.fail_(cannotList(failure));
    if (!isRetry) {
      this.listedSize_ = undefined;
      // The user has given up what had failed.
      if (this.isFail()) this.restart();
    }
    this.taskQueue_.updateTaskstate();
  }

  /** Leaves what is gone and takes up what has come, also in finished folders that have another size now. */
  private async followCloud_(list: List): Promise<void> {
    const nodes = await list(this);
    if (!nodes) return;
    const listed = new Map(nodes.map((node) => [node.getId(), node]));
    const children = this.getSubTasks() as DownloadTask[];
    const nodeOf = (child: DownloadTask) => listed.get(child.getFileNode().getId());
    const gone = children.filter((child) => isGone(child) && !nodeOf(child));
    for (const key of keysOf(gone)) this.allFound_().delete(key);
    this.detach_(gone);
    this.takeUp_(nodes);
    for (const child of children) {
      if (!(child instanceof TreeTask) || !child.isDone()) continue;
      const node = nodeOf(child);
      if (!node || node.getSize() === child.getSize()) continue;
      await child.followCloud_(list).catch((failure: unknown) => {
        if (isOutage(failure)) throw failure;
      });
    }
  }

  /** Some of it may be there: what had come down before a restart isn't known, nor what was only made anew. */
  private takeUp_(nodes: FileNode[]): void {
    this.addSubTasks(this.childrenFor_(nodes, `${this.options_.savePath}/${this.name_}`, true));
    this.queueSubTasks_();
  }

  private topmost_(): TreeTask {
    const parent = this.getParent();
    return parent instanceof TreeTask ? parent.topmost_() : this;
  }

  private allFound_(): Set<string> {
    const top = this.topmost_();
    return (top.found_ ??= new Set([...top.cleared_, ...keysOf(top.getSubTasks())]));
  }

  protected override handleDone_(isWhole: boolean): void {
    if (isWhole) this.options_.finished?.(this.getFileNode(), folderContent(this.totals_()));
  }

  private totals_(): FolderTotals {
    const totals = { files: 0, folders: 0, bytes: 0 };
    for (const child of this.getSubTasks()) {
      const isFolder = child instanceof TreeTask;
      const below = isFolder ? child.totals_() : { files: 1, folders: 0, bytes: child.getSize() };
      totals.files += below.files;
      totals.folders += below.folders + Number(isFolder);
      totals.bytes += below.bytes;
    }
    return totals;
  }

  private *waitingFiles_(): Iterable<FileNode> {
    for (const child of this.getSubTasks()) {
      if (child instanceof FileTask && child.isIdle()) yield child.getFileNode();
    }
  }

  /**
   * No crash leads to a second folder: the name of the topmost one is recorded before it is made,
   * and whatever lies in that one is this download's own.
   */
  private async createLocalFolder_(): Promise<string> {
    const { fs } = bridge();
    const { savePath, fileNode } = this.options_;
    const isTopmost = !this.getParent();
    const isNew = !this.hasLocalName_;
    if (isNew) {
      const mayExist = this.mayExist_ && !isTopmost;
      this.name_ = await fs.checkFoldernameConflict(savePath, fileNode.getName(), mayExist);
      this.hasLocalName_ = true;
      if (isTopmost) await taskRecorder.recordNow(this);
    }
    const path = `${savePath}/${this.name_}`;
    const error = await new Promise((resolve) => fs.createDirectory(path, resolve));
    if (!error) return path;
    this.hasLocalName_ = !isNew;
    this.mayExist_ = true;
    throw CANNOT_CREATE_FOLDER;
  }
}

function isGone(child: zvTask): boolean {
  return child.isFail() && GONE.includes(child.getErrorInfo().ret);
}

/** With all that lies below them. */
function* keysOf(children: readonly zvTask[]): Iterable<string> {
  for (const child of children as DownloadTask[]) {
    yield child.getFileNode().getId();
    if (child instanceof TreeTask) yield* keysOf(child.getSubTasks());
  }
}
