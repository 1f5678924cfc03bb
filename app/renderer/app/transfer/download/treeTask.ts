import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import type { RecordedTask, TaskRecord } from '../records';
import {
  FolderTask,
  TaskQueueState,
  TaskState,
  toErrorInfo,
  type ErrorInfo,
  type zvTask,
} from '../tasks';
import { AddressBatches, tellsGone } from './addressBatches';
import {
  copyOf,
  folderContent,
  taskOptionsOf,
  type DownloadOptions,
  type RecordedProgress,
} from './downloadOptions';
import { recordOf } from './downloadRecord';
import { listFolder, listWithSizes } from './downloadRequests';
import { FileTask } from './fileTask';

export type DownloadTask = FileTask | TreeTask;

const CANNOT_CREATE_FOLDER = { ret: 510005, msg: '创建文件夹失败' };

const cannotList = (failure: unknown) => ({
  ret: toErrorInfo(failure).ret,
  msg: '解析文件夹失败',
});

/** What a folder holds now; nothing when the answer is no longer wanted. */
type List = (folder: TreeTask) => Promise<FileNode[] | undefined>;

/** What a folder knows of all that lies in it, which other machines change on the way. */
interface CloudTree {
  /** As the service told it when the folder was listed, until the tree has been looked through again. */
  size?: number;
  /** It has to be looked through whatever its size. */
  isDue: boolean;
  isLooking: boolean;
  /** The keys of all items that were found in it. */
  found?: Set<string>;
  /** The keys of those that the user has taken from the list. */
  takenOut: string[];
}

/** Brings a cloud folder, with all that lies below it, into a local folder. */
export class TreeTask extends FolderTask {
  readonly addresses = new AddressBatches(() => this.waitingFiles_());
  /** That of the outermost folder counts. */
  private readonly tree_: CloudTree;

  constructor(
    private readonly options_: DownloadOptions,
    progress: RecordedProgress = {},
  ) {
    super(taskOptionsOf(options_, progress));
    const { cleared = [], hasLostSubTask = false, size } = progress;
    // Its record tells no size of what the user has given up.
    this.tree_ = { size, isDue: hasLostSubTask, isLooking: false, takenOut: cleared };
  }

  getFileNode(): FileNode {
    return this.options_.fileNode;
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
      ...recordOf(this, this.options_),
      treeTask_: true,
      hasPreload_: this.hasPreload_,
      hasLostSubTask_: this.isDone() ? !this.isWhole() : this.hasLostSubTask_,
      cleared_: this.isDone() ? [] : this.tree_.takenOut,
      subTasks: children.map((child) => child.toRecord()),
    };
  }

  override removeSubTasks(children: readonly zvTask[]): void {
    const { takenOut } = this.topmost_().tree_;
    for (const task of tasksIn(children)) takenOut.push(keyOf(task));
    super.removeSubTasks(children);
  }

  /** The listing comes first, so that a folder that can't be listed leaves nothing on the disk. */
  protected override async prepare_(): Promise<zvTask[]> {
    const { nodes, size } = await this.outlast_(
      () => listFolder(this.options_),
      () => !this.isDestroyed_,
    ).catch((failure: unknown) => {
      throw cannotList(failure);
    });
    if (this.isDestroyed_) return [];
    this.tree_.size = size;
    this.size_ = size ?? this.size_;
    // What came here from elsewhere in the tree may have changed since it was looked through.
    const isKnown = (node: FileNode) => node.isDir() && this.allFound_().has(node.getId());
    if (nodes.some(isKnown)) this.topmost_().tree_.isDue = true;
    return this.childrenFor_(nodes, await this.makeLocalFolder_());
  }

  /** What another machine moves within the tree comes down once, where it was found first. */
  private childrenFor_(nodes: FileNode[], savePath: string): zvTask[] {
    const found = this.allFound_();
    const isNew = (node: FileNode) => !found.has(node.getId()) && found.add(node.getId());
    return nodes.filter(isNew).map((fileNode) => {
      const wish = this.options_.wish ?? this.uniqueId_;
      const place = { wish, fileNode, savePath, finished: undefined, formerName: undefined };
      return createDownload({ ...this.options_, ...place });
    });
  }

  protected override enterState(state: TaskState, oldState: TaskState): void {
    // What was to come may have left before it was listed.
    if (state === TaskState.DONE && !this.hasSubTask()) this.size_ = 0;
    super.enterState(state, oldState);
  }

  /** The user has moved the local folder away, and tries again: it comes anew, with all that it holds. */
  protected override async leaveState(state: TaskState, nextState: TaskState): Promise<void> {
    const isRetry = state === TaskState.FAIL && nextState === TaskState.IDLE;
    if (!isRetry || !this.hasPreload_) return;
    const looking = bridge().fs.pathKinds([this.localPath_()]);
    const [kind] = await looking.catch(() => []);
    if (kind !== 'missing') return;
    for (const task of tasksIn(this.getSubTasks())) this.allFound_().delete(keyOf(task));
    this.hasPreload_ = false;
    this.dropChildren_();
  }

  protected override followQueue_(state: TaskQueueState): void {
    const hasEnded = state === TaskQueueState.DONE || state === TaskQueueState.FAIL;
    if (hasEnded && this.tree_.isLooking) return;
    if (!hasEnded || !this.isBehind_(state)) super.followQueue_(state);
    // The user has given up what had failed. The rest goes on, and can be paused.
    else if (state === TaskQueueState.DONE && this.isFail()) this.goOn();
    else void this.catchUp_();
  }

  /**
   * What another machine has deleted can't come down however often it is tried. What it has moved from a
   * folder that was still to be listed into one that had been is missing in the end, and so is its size.
   */
  private isBehind_(state: TaskQueueState): boolean {
    if (state === TaskQueueState.FAIL) {
      return this.isRetried_ && this.getSubErrorTask().some(isGone);
    }
    const { isDue, size = this.taskQueue_.getSize() } = this.tree_;
    return !this.getParent() && (isDue || size !== this.taskQueue_.getSize());
  }

  /** Goes by what the cloud holds now: once, and not while it is paused. Then the state is judged. */
  private async catchUp_(): Promise<void> {
    let isInterrupted = false;
    const isWanted = () => !(isInterrupted ||= this.isPause() || this.isDestroyed_);
    if (!isWanted()) return;
    Object.assign(this.tree_, { size: undefined, isDue: false, isLooking: true });
    const isRetry = this.getSubErrTaskCount() > 0;
    const list: List = async (folder) => {
      const nodes = await this.outlast_(() => listWithSizes(folder.options_), isWanted);
      // The user may have cleared the folder meanwhile.
      return isWanted() && folder.topmost_() === this.topmost_() ? nodes : undefined;
    };
    const failure: unknown = await this.followCloud_(list).catch((error: unknown) => error);
    this.tree_.isLooking = false;
    // What has come down stays, though its folder is gone by now.
    const hasFailed = Boolean(failure) && (isRetry || !tellsGone(failure, this.getCategory()));
    // What is gone from here may lie in a folder that is done.
    if (isRetry || hasFailed || !isWanted()) this.topmost_().tree_.isDue = true;
    // Resumed by now, it begins again: what came during the pause was passed over.
    if (!isWanted()) return this.catchUp_();
    this.isRetried_ = false;
    if (hasFailed) return this.fail_(cannotList(failure));
    this.taskQueue_.updateTaskstate();
  }

  /**
   * Looks through this folder, and goes down the tree as the cloud has it now into all finished ones that
   * have another size, wherever they were found.
   */
  private async followCloud_(list: List): Promise<void> {
    const tasks = new Map([...tasksIn([this.topmost_()])].map((task) => [keyOf(task), task]));
    const changed = new Set<TreeTask>([this]);
    for (const folder of changed) {
      const nodes = await list(folder).catch((failure: unknown) => {
        if (folder === this || !tellsGone(failure, this.getCategory())) throw failure;
      });
      if (!nodes) continue;
      await folder.keepMadeAnew_(nodes);
      folder.takeUp_(nodes);
      for (const node of nodes) {
        const task = tasks.get(node.getId());
        const isFinished = task instanceof TreeTask && task.isDone();
        if (isFinished && task.getSize() !== node.getSize()) changed.add(task);
      }
    }
  }

  /** Leaves what is gone and takes up what has come. */
  private takeUp_(nodes: FileNode[]): void {
    const listed = new Set(nodes.map((node) => node.getId()));
    const children = this.getSubTasks() as DownloadTask[];
    const gone = children.filter((child) => isGone(child) && !listed.has(keyOf(child)));
    for (const task of tasksIn(gone)) this.allFound_().delete(keyOf(task));
    this.detach_(gone);
    this.addSubTasks(this.childrenFor_(nodes, this.localPath_()));
    this.queueSubTasks_();
  }

  /** Another machine has made files anew that have come already: their tasks are those of the new ones. */
  private async keepMadeAnew_(nodes: FileNode[]): Promise<void> {
    const arrived = this.getSubTasks().filter((task) => task instanceof FileTask && task.isDone());
    const byName = new Map(
      (arrived as FileTask[]).map((task) => [task.getFileNode().getName(), task]),
    );
    for (const node of nodes) {
      const task = byName.get(node.getName());
      if (!task || node.isDir() || this.allFound_().has(node.getId())) continue;
      const sha1 = await bridge().fs.calcSha1(`${task.getSavePath()}/${task.getName()}`);
      if (sha1 !== node.getFileSha()) continue;
      this.allFound_().add(node.getId());
      task.getFileNode().setId(node.getId());
    }
  }

  private topmost_(): TreeTask {
    const parent = this.getParent();
    return parent instanceof TreeTask ? parent.topmost_() : this;
  }

  private allFound_(): Set<string> {
    const top = this.topmost_();
    const find = () => [...tasksIn(top.getSubTasks())].map(keyOf);
    return (top.tree_.found ??= new Set([...top.tree_.takenOut, ...find()]));
  }

  protected override handleDone_(isWhole: boolean): void {
    const { finished } = this.options_;
    if (!isWhole || !finished) return;
    const all = [...tasksIn(this.getSubTasks())];
    const files = all.filter((task) => task instanceof FileTask);
    const bytes = files.reduce((sum, file) => sum + file.getSize(), 0);
    const folders = all.length - files.length;
    finished(this.getFileNode(), folderContent({ files: files.length, folders, bytes }));
  }

  private *waitingFiles_(): Iterable<FileNode> {
    for (const child of this.getSubTasks()) {
      if (child instanceof FileTask && child.isIdle()) yield child.getFileNode();
    }
  }

  private async makeLocalFolder_(): Promise<string> {
    const copy = copyOf(this.options_, this.uniqueId_);
    const making = bridge().download.makeFolder(copy, this.isRetried_);
    this.name_ = await making.catch((failure: ErrorInfo) => {
      throw failure.ret ? failure : CANNOT_CREATE_FOLDER;
    });
    this.options_.formerName = undefined;
    return this.localPath_();
  }

  private localPath_(): string {
    return `${this.options_.savePath}/${this.name_}`;
  }
}

export function createDownload(options: DownloadOptions): DownloadTask {
  return options.fileNode.isDir() ? new TreeTask(options) : new FileTask(options);
}

function isGone(child: zvTask): boolean {
  return child.isFail() && tellsGone(child.getErrorInfo(), child.getCategory());
}

function keyOf(task: DownloadTask): string {
  return task.getFileNode().getId();
}

/** These, with all that lies below them. */
function* tasksIn(tasks: readonly zvTask[]): Iterable<DownloadTask> {
  for (const task of tasks as DownloadTask[]) {
    yield task;
    if (task instanceof TreeTask) yield* tasksIn(task.getSubTasks());
  }
}
