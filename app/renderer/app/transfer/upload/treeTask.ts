import { resultCodes } from '@protocol';
import { mapInSteps } from '@shared/base/inSteps';
import type { FileNode } from '@shared/model/fileNode';
import { FolderTask, TaskState, toErrorInfo, type ParentOptions, type zvTask } from '../tasks';
import type { ConflictOptions } from './conflicts/conflictCheck';
import { applyChoices, storeChoices, type StoredChoices } from './conflicts/storedChoices';
import { CANNOT_OPEN } from './fileHash';
import { FileTask } from './fileTask';
import { buildFileTree } from './fileTree';
import type { LocalFileNode } from './localFileNode';
import { place, type Placement } from './placement';
import { readAhead } from './readAhead';
import { recordTreeTask, type UploadFolderRecord } from './records';
import type { UploadEngine } from './uploadEngine';

export type UploadTask = FileTask | TreeTask;

export interface TreeTaskOptions extends Placement {
  options?: ConflictOptions;
  /** A part of a restored tree may have arrived since its record was written. */
  restored?: Partial<ParentOptions> & { choices?: StoredChoices };
}

/** Uploads one folder: creates it in the cloud, then runs a task for each item in it. */
export class TreeTask extends FolderTask {
  private readonly fileNode_: LocalFileNode;
  private readonly destDirNode_: FileNode;
  private choices_: StoredChoices | undefined;
  /** Some of it may be in the cloud already, as in that of a restored one. */
  private hasBegunBefore_: boolean;

  constructor(
    private readonly engine_: UploadEngine,
    private readonly placement_: TreeTaskOptions,
  ) {
    super(place(placement_));
    this.fileNode_ = placement_.fileNode;
    this.destDirNode_ = placement_.destDir;
    this.choices_ = placement_.restored?.choices;
    this.hasBegunBefore_ = placement_.restored !== undefined;
    this.$on('subTaskChange', (child) => this.lookForFolder_(child));
  }

  getFileNode(): LocalFileNode {
    return this.fileNode_;
  }

  getDestDirNode(): FileNode {
    return this.destDirNode_;
  }

  override getTotalSubTaskCnt(): number {
    return this.isFinish() ? 0 : this.fileNode_.__total_tasks;
  }

  /** With all that lies below it; without, once a folder of the top level is done. */
  toRecord(): UploadFolderRecord {
    return recordTreeTask(this);
  }

  /** What is to be skipped or replaced in it, as long as there are no children to tell. */
  getChoices(): StoredChoices | undefined {
    if (this.hasPreload_) return undefined;
    const { options } = this.placement_;
    return (this.choices_ ??= options && storeChoices(this.fileNode_, options));
  }

  protected override async prepare_(): Promise<UploadTask[]> {
    const { nodes, options } = this.fileNode_._unread
      ? await this.readAgain_()
      : { nodes: this.fileNode_.getKidNodes(), options: this.placement_.options };
    readAhead(this.engine_, nodes, this.fileNode_.getCategory());
    await this.outlast_(
      () => this.createFolder_(),
      () => this.isAlive(),
    );
    const children = await buildTasks(this.engine_, nodes, {
      destDir: this.fileNode_,
      options,
      finished: this.placement_.finished,
      restored: this.hasBegunBefore_ ? {} : undefined,
    });
    if (children.length < nodes.length) this.leaveOut_();
    for (const child of children) child.setExtraInfo(this.getExtraInfo());
    // Without what the user has chosen to skip.
    this.size_ = children.reduce((sum, child) => sum + child.getSize(), 0);
    return children;
  }

  protected override enterState(state: TaskState, oldState: TaskState): void {
    // Files are at work before the folder's turn, too.
    const child = state === TaskState.RUNNING && this.getSubErrorTask().find(hasNoFolder);
    if (child) this.giveUp_(child);
    else super.enterState(state, oldState);
  }

  protected override handleDone_(isWhole: boolean): void {
    if (isWhole) this.placement_.finished?.(this.fileNode_);
  }

  private lookForFolder_(child: zvTask): void {
    if (child.getParent() !== this || !hasNoFolder(child)) return;
    // The queue is still at work on the child.
    queueMicrotask(() => this.hasPreload_ && this.isRunning() && this.giveUp_(child));
  }

  /** No file can follow any more, and a retry begins with all of it anew. */
  private giveUp_(child: zvTask): void {
    this.hasPreload_ = false;
    this.getChoices();
    this.hasBegunBefore_ = this.fileNode_._unread = true;
    // What it still had in mind ends with its children: an empty queue counts as done.
    this.taskQueue_.letRun();
    this.dropChildren_();
    this.$emit('subTaskChange', child);
    this.fail_(child.getErrorInfo());
  }

  private async readAgain_(): Promise<{ nodes: LocalFileNode[]; options?: ConflictOptions }> {
    const path = this.fileNode_.getRawPath();
    if (!path) return { nodes: [] };
    const content = await this.engine_.lookUpFolder(path).catch((error: Error) => {
      throw /^E[A-Z]+:/.test(error.message) ? new Error(CANNOT_OPEN.msg) : error;
    });
    const nodes = (await buildFileTree(content))[0]?.getKidNodes() ?? [];
    return { nodes, options: this.choices_ && applyChoices(nodes, this.choices_) };
  }

  /** Folders on the way that are gone are made again, once for each preparation. */
  private async createFolder_(): Promise<void> {
    try {
      await this.createDir_(this.fileNode_, false);
    } catch (failure) {
      if (toErrorInfo(failure).ret !== resultCodes.folderGone) throw failure;
      await this.createDirRecusively_(this.destDirNode_).catch((error: unknown) => {
        console.warn(error);
        throw failure;
      });
      this.fileNode_.placeIn(this.destDirNode_);
      await this.createDir_(this.fileNode_, false);
    }
  }

  /** From the highest folder below the top of its tree down to this one. */
  private async createDirRecusively_(folder: FileNode): Promise<void> {
    const parent = folder.getParent();
    if (parent?.getParent()) {
      await this.createDirRecusively_(parent);
      folder.setPdirKey(parent.getId());
      folder.setPPdirKey(parent.getPdirKey());
    }
    await this.createDir_(folder, true);
  }

  private async createDir_(folder: FileNode, isRepair: boolean): Promise<void> {
    const processor = this.engine_.getProcessor(this.fileNode_.getCategory());
    const created = await processor.createDir?.(this, folder, isRepair);
    if (!created?.dir_key) throw new Error('新建文件夹失败');
    folder.setId(created.dir_key);
  }
}

/** The file's folder was deleted elsewhere, or others have taken it from the user. */
function hasNoFolder(task: zvTask): boolean {
  const { folderGone, notAllowed } = resultCodes;
  if (!task.isFail() || !(task instanceof FileTask)) return false;
  return [folderGone, notAllowed].some((code) => code === task.getErrorInfo().ret);
}

/** A task for each node that the user didn't skip, in their order. */
export function buildTasks(
  engine: UploadEngine,
  nodes: readonly LocalFileNode[],
  wishes: Pick<TreeTaskOptions, 'destDir' | 'options' | 'finished' | 'restored'>,
): Promise<UploadTask[]> {
  const { options, ...common } = wishes;
  const wanted = nodes.filter((node) => !options?.cancelQueue.has(node));
  return mapInSteps(wanted, (fileNode) => {
    if (fileNode.isDir()) return new TreeTask(engine, { fileNode, ...wishes });
    const file_exist_option = options?.rewriteQueue.has(fileNode);
    return new FileTask(engine, { fileNode, ...common, file_exist_option });
  });
}
