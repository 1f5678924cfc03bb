import { bridge } from '@shared/bridge';
import { resultCodes } from '@protocol/resultCodes';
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
import { AddressBatches } from './addressBatches';
import {
  categoryOf,
  folderContent,
  taskOptionsOf,
  type DownloadOptions,
  type FolderTotals,
  type RecordedProgress,
} from './downloadOptions';
import { recordOf } from './downloadRecord';
import { listFolder } from './downloadRequests';
import type { DownloadTask } from './downloadTasks';
import { FileTask } from './fileTask';

const CANNOT_CREATE_FOLDER = { ret: 510005, msg: '创建文件夹失败' };

const cannotList = (failure: unknown) => ({
  ret: toErrorInfo(failure).ret,
  msg: '解析文件夹失败',
});

interface Missed {
  folder: TreeTask;
  nodes: FileNode[];
}

/** Brings a cloud folder, with all that lies below it, into a local folder. */
export class TreeTask extends FolderTask {
  readonly addresses = new AddressBatches(() => this.waitingFiles_());
  /** `name_` is that of the local folder, which is this task's. */
  private hasLocalName_: boolean;
  private isCancelled_ = false;
  /** A crash, or a server that went away just then, leaves open whether the folder was made. */
  private mayExist_: boolean;
  /** As the service told it when the folder was listed, with all that lies below it. */
  private listedSize_: number | undefined;
  /** The keys of items that have come down and that the user has taken from the list. */
  private readonly cleared_: string[];
  /** Of the topmost folder: the keys of all items that were found in the tree. */
  private found_: Set<string> | undefined;
  private isLookingAgain_ = false;
  private hasLookedAgain_ = false;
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
    this.$on('subTaskChange', (child) => {
      if (this.isFail() && child.isIdle() && child.getParent() === this) this.isRetried_ = true;
    });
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
      cleared_: this.isDone() && !this.getParent() ? [] : this.cleared_,
      subTasks: children.map((child) => child.toRecord()),
    };
  }

  override destroy(): void {
    this.isCancelled_ = true;
    super.destroy();
  }

  override removeSubTasks(children: readonly zvTask[]): void {
    this.cleared_.push(...this.keysOf_(children));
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
    const isLeftWithGone = state === TaskQueueState.FAIL && this.getSubErrorTask().some(isGone);
    if (state === TaskQueueState.DONE && this.mayMiss_()) void this.lookAgain_();
    else if (isLeftWithGone && this.isRetried_) void this.replaceGone_();
    else super.followQueue_(state);
  }

  /**
   * What another machine has deleted can't come down however often it is tried. A retry therefore goes by
   * what the folder holds now.
   */
  private async replaceGone_(): Promise<void> {
    if (this.isLookingAgain_) return;
    this.isLookingAgain_ = true;
    const isWanted = () => this.isRunning() || this.isFail();
    try {
      const { nodes } = await this.outlast_(() => listFolder(this.options_), isWanted).finally(
        () => (this.isLookingAgain_ = false),
      );
      if (!isWanted()) return;
      this.isRetried_ = false;
      const there = new Set(nodes.map((node) => node.getId()));
      const gone = (this.getSubTasks() as DownloadTask[]).filter(
        (child) => isGone(child) && !there.has(child.getFileNode().getId()),
      );
      for (const key of this.keysOf_(gone)) this.allFound_().delete(key);
      this.detach_(gone);
      this.takeUp_(nodes);
    } catch (failure) {
      if (!isWanted()) return;
      this.isRetried_ = false;
      this.fail_(cannotList(failure));
    }
  }

  private allFound_(): Set<string> {
    const parent = this.getParent();
    if (parent instanceof TreeTask) return parent.allFound_();
    return (this.found_ ??= new Set(this.knownKeys_()));
  }

  /**
   * Each folder is listed at its own moment. What another machine moves from one that was still to be listed
   * into one that had been is missing in the end, and so is its size.
   */
  private mayMiss_(): boolean {
    const isWholeTree = !this.getParent() && !this.isPartial_ && this.listedSize_ !== undefined;
    return isWholeTree && !this.hasLookedAgain_ && this.listedSize_ !== super.getSize();
  }

  /** Once, and not while it is paused. */
  private async lookAgain_(): Promise<void> {
    if (this.isLookingAgain_) return;
    this.isLookingAgain_ = true;
    const list = (folder: TreeTask) =>
      this.outlast_(
        () => listFolder(folder.options_),
        () => this.isRunning(),
      );
    try {
      const missed = await this.findMissed_(list).finally(() => (this.isLookingAgain_ = false));
      if (!this.isRunning()) return;
      this.hasLookedAgain_ = true;
      for (const { folder, nodes } of missed) folder.takeUp_(nodes);
      if (missed.length === 0) this.taskQueue_.updateTaskstate();
    } catch (failure) {
      if (this.isRunning()) this.fail_(cannotList(failure));
    }
  }

  private async findMissed_(
    list: (folder: TreeTask) => ReturnType<typeof listFolder>,
  ): Promise<Missed[]> {
    const now = await list(this).catch((failure: unknown) => {
      if (isOutage(failure)) throw failure;
    });
    if (!now || now.size === super.getSize()) return [];
    const found = this.allFound_();
    const nodes = now.nodes.filter((node) => !found.has(node.getId()));
    const missed: Missed[] = nodes.length > 0 ? [{ folder: this, nodes }] : [];
    for (const child of this.getSubTasks()) {
      if (child instanceof TreeTask) missed.push(...(await child.findMissed_(list)));
    }
    return missed;
  }

  /** Some of it may be there: what had come down before a restart isn't known, nor what was only made anew. */
  private takeUp_(nodes: FileNode[]): void {
    this.addSubTasks(this.childrenFor_(nodes, `${this.options_.savePath}/${this.name_}`, true));
    this.queueSubTasks_();
  }

  /** With all that lies below them. */
  private *keysOf_(children: readonly zvTask[]): Iterable<string> {
    for (const child of children as DownloadTask[]) {
      yield child.getFileNode().getId();
      if (child instanceof TreeTask) yield* child.knownKeys_();
    }
  }

  private *knownKeys_(): Iterable<string> {
    yield* this.cleared_;
    yield* this.keysOf_(this.getSubTasks());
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
  const { ret } = child.getErrorInfo();
  return child.isFail() && (ret === resultCodes.fileGone || ret === resultCodes.folderGone);
}
