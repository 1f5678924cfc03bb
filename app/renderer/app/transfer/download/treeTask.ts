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
import { FileTask } from './fileTask';

const CANNOT_CREATE_FOLDER = { ret: 510005, msg: '创建文件夹失败' };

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
  /** Of a folder that was done before this run of the window: what lay in it was not recorded. */
  private readonly isForgotten_: boolean;
  /** As the service told it when the folder was listed, with all that lies below it. */
  private listedSize_: number | undefined;
  private isLookingAgain_ = false;
  private hasLookedAgain_ = false;

  constructor(
    private readonly options_: DownloadOptions,
    progress: RecordedProgress = {},
  ) {
    super(taskOptionsOf(options_, progress));
    this.hasLocalName_ = progress.localName !== undefined;
    this.mayExist_ = Boolean(options_.isResumed);
    this.isForgotten_ = progress.state === TaskState.DONE;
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
      subTasks: children.map((child) => child.toRecord()),
    };
  }

  override destroy(): void {
    this.isCancelled_ = true;
    super.destroy();
  }

  /** The listing comes first, so that a folder that can't be listed leaves nothing on the disk. */
  protected override async prepare_(): Promise<zvTask[]> {
    const { nodes, size } = await this.outlast_(
      () => listFolder(this.options_),
      () => !this.isCancelled_,
    ).catch((failure: unknown) => {
      throw { ret: toErrorInfo(failure).ret, msg: '解析文件夹失败' };
    });
    if (this.isCancelled_) return [];
    this.listedSize_ = size;
    this.size_ = size ?? this.size_;
    return this.childrenFor_(nodes, await this.createLocalFolder_());
  }

  private childrenFor_(nodes: FileNode[], savePath: string): zvTask[] {
    return nodes.map((fileNode) => {
      const options = { ...this.options_, fileNode, savePath, finished: undefined };
      return fileNode.isDir() ? new TreeTask(options) : new FileTask(options);
    });
  }

  protected override followQueue_(state: TaskQueueState): void {
    if (state === TaskQueueState.DONE && this.mayMiss_()) void this.lookAgain_();
    else super.followQueue_(state);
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
    const known = new Set(this.itemsBelow_());
    const missed = await this.findMissed_(known).catch((failure: unknown) => {
      console.warn('[download] cannot look for what was moved', failure);
      return [];
    });
    this.isLookingAgain_ = false;
    if (!this.isRunning()) return;
    this.hasLookedAgain_ = true;
    for (const { folder, nodes } of missed) folder.takeUp_(nodes);
    if (missed.length === 0) this.taskQueue_.updateTaskstate();
  }

  private async findMissed_(known: ReadonlySet<string>): Promise<Missed[]> {
    if (this.isForgotten_) return [];
    const now = await listFolder(this.options_).catch((failure: unknown) => {
      if (isOutage(failure)) throw failure;
    });
    if (!now || now.size === super.getSize()) return [];
    const nodes = now.nodes.filter((node) => !known.has(node.getId()));
    const missed: Missed[] = nodes.length > 0 ? [{ folder: this, nodes }] : [];
    for (const child of this.getSubTasks()) {
      if (child instanceof TreeTask) missed.push(...(await child.findMissed_(known)));
    }
    return missed;
  }

  private takeUp_(nodes: FileNode[]): void {
    this.addSubTasks(this.childrenFor_(nodes, `${this.options_.savePath}/${this.name_}`));
    this.queueSubTasks_();
  }

  private *itemsBelow_(): Iterable<string> {
    for (const child of this.getSubTasks()) {
      if (child instanceof TreeTask) yield* child.itemsBelow_();
      if (child instanceof TreeTask || child instanceof FileTask) yield child.getFileNode().getId();
    }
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
