import { resultCodes } from '@protocol';
import { mapInSteps } from '@shared/base/inSteps';
import type { FileNode } from '@shared/model/fileNode';
import {
  FolderTask,
  TaskAction,
  TaskQueueState,
  toErrorInfo,
  type ExtraInfo,
  type ParentOptions,
  type zvTask,
} from '../tasks';
import { createFolder, remakeDestination } from './cloudFolders';
import { applyChoices, storeChoices, type StoredChoices } from './conflicts/storedChoices';
import { throwReadable } from './fileHash';
import { FileTask } from './fileTask';
import { buildFileTree } from './fileTree';
import type { LocalFileNode } from './localFileNode';
import { place, type Placement } from './placement';
import { readAhead } from './readAhead';
import { recordTreeTask } from './records';
import type { UploadEngine } from './uploadEngine';

export type UploadTask = FileTask | TreeTask;

export interface TreeTaskOptions extends Placement {
  restored?: Partial<ParentOptions> & { choices?: StoredChoices };
}

/** Uploads one folder: creates it in the cloud, then runs a task for each item in it. */
export class TreeTask extends FolderTask {
  private readonly fileNode_: LocalFileNode;
  /** What is to be left out or to replace something in it, as far as its children don't tell. */
  private choices_: StoredChoices | undefined;
  /** The folder that it was to be made in is gone, or closed to the user. */
  hasNoPlace_ = false;

  constructor(
    private readonly engine_: UploadEngine,
    private readonly placement_: TreeTaskOptions,
  ) {
    // What the user has just given may need its destination made again, as at a retry.
    super({ isRetried: true, ...place(placement_) });
    this.fileNode_ = placement_.fileNode;
    this.choices_ = placement_.restored?.choices;
    this.$on('subTaskChange', (child) => {
      // The queue is still at work on the child.
      if (hasNoFolder(child)) queueMicrotask(this.giveUpIfGone_);
      // The folder was there at the retry: should it go now, that is another deletion.
      else if (child.isDone()) this.isRetried_ = false;
    });
    // Children are at work before the folder's turn, too.
    this.$on('statechange', this.giveUpIfGone_);
  }

  getFileNode(): LocalFileNode {
    return this.fileNode_;
  }

  getDestDirNode(): FileNode {
    return this.placement_.destDir;
  }

  override getTotalSubTaskCnt(): number {
    return this.isFinish() ? 0 : this.fileNode_.__total_tasks;
  }

  /** With all that lies below it; without, once a folder of the top level is done. */
  toRecord(): ReturnType<typeof recordTreeTask> {
    return recordTreeTask(this);
  }

  getChoices(): StoredChoices {
    return (this.choices_ ??= storeChoices(this.fileNode_.getKidNodes()));
  }

  /** What the user takes out stays out, should the folder begin anew. */
  override removeSubTasks(children: readonly zvTask[]): void {
    const { skip } = this.getChoices();
    for (const child of children) if (!child.isDone()) skip.push(child.getName());
    super.removeSubTasks(children);
  }

  protected override async prepare_(): Promise<UploadTask[]> {
    if (this.fileNode_._unread) await this.readAgain_();
    const nodes = this.fileNode_.getKidNodes();
    readAhead(this.engine_, nodes.filter(isWanted), this.fileNode_.getCategory());
    await this.outlast_(
      () => this.createFolder_(),
      () => this.isAlive(),
    );
    this.isRetried_ = false;
    const children = await buildTasks(this.engine_, nodes, {
      destDir: this.fileNode_,
      finished: this.placement_.finished,
      extraInfo: () => this.getExtraInfo(),
    });
    const leftOut = nodes.filter((node) => !isWanted(node));
    this.choices_ = { skip: leftOut.map((node) => node.getName()), replace: [] };
    if (leftOut.length > 0) this.leaveOut_();
    // Without what the user has chosen to skip.
    this.size_ = children.reduce((sum, child) => sum + child.getSize(), 0);
    return children;
  }

  protected override handleDone_(isWhole: boolean): void {
    if (isWhole) this.placement_.finished?.(this.fileNode_);
  }

  /** A folder that is about to give up, now or at its turn, has not failed with its children. */
  protected override followQueue_(state: TaskQueueState): void {
    const givesUp = state === TaskQueueState.FAIL && this.childWithoutFolder_();
    if (!givesUp) super.followQueue_(state);
  }

  private childWithoutFolder_(): zvTask | undefined {
    return this.getSubErrorTask().find(hasNoFolder);
  }

  private readonly giveUpIfGone_ = (): void => {
    // One that has failed hears of the children that the user has tried again.
    const isAtWork = this.isRunning() || this.isFail();
    const child = this.hasPreload_ && isAtWork && this.childWithoutFolder_();
    if (child) this.giveUp_(child as UploadTask);
  };

  /**
   * Nothing can follow any more, and what had arrived may be gone. Nobody's deletion is undone without the
   * user: a retry begins with all of it anew.
   */
  private giveUp_(child: UploadTask): void {
    this.choices_ = this.allChoices_();
    this.hasPreload_ = false;
    this.fileNode_._unread = true;
    // What it still had in mind ends with its children: an empty queue counts as done.
    this.taskQueue_.letRun();
    this.dropChildren_();
    this.$emit('subTaskChange', child);
    if (!this.isRetried_) return this.fail_(child.getErrorInfo());
    this.giveOnlyIn(this.getState(), TaskAction.RESTART);
  }

  /** As they were made for it and for all that lies below it. */
  private allChoices_(): StoredChoices {
    const { skip, replace, replaced } = this.getChoices();
    const all = { skip: [...skip], replace: [...replace], replaced: { ...replaced } };
    for (const child of this.getSubTasks() as UploadTask[]) {
      const name = child.getName();
      if (child instanceof TreeTask) {
        const below = child.allChoices_();
        const within = (path: string) => `${name}/${path}`;
        all.skip.push(...below.skip.map(within));
        all.replace.push(...below.replace.map(within));
        for (const [path, file] of Object.entries(below.replaced ?? {}))
          all.replaced[within(path)] = file;
      } else if (child.replacesExisting()) {
        const file = child.getFileNode().getReplaced();
        all.replace.push(name);
        if (file) all.replaced[name] = file;
      }
    }
    return all;
  }

  private async readAgain_(): Promise<void> {
    const path = this.fileNode_.getRawPath();
    if (!path) return;
    const content = await this.engine_.lookUpFolder(path).catch(throwReadable);
    const nodes = (await buildFileTree(content))[0]?.getKidNodes() ?? [];
    applyChoices(nodes, this.getChoices());
    this.fileNode_.setKidNodes(nodes);
  }

  /**
   * Folders on the way that are gone are made again, once for each preparation. One that belongs to this
   * upload is left to its own task, which knows what lay in it.
   */
  private async createFolder_(): Promise<void> {
    // Another task may have made the folder above again.
    this.fileNode_.placeIn(this.placement_.destDir);
    this.hasNoPlace_ = false;
    try {
      await createFolder(this.engine_, this, this.fileNode_);
    } catch (failure) {
      const { ret } = toErrorInfo(failure);
      this.hasNoPlace_ = this.getParent() instanceof TreeTask && meansNoFolder(ret);
      const mayRemake = this.isRetried_ && !this.hasNoPlace_;
      if (!mayRemake || ret !== resultCodes.folderGone) throw failure;
      await remakeDestination(this.engine_, this, failure);
      await createFolder(this.engine_, this, this.fileNode_);
    }
  }
}

function hasNoFolder(task: zvTask): boolean {
  if (!task.isFail()) return false;
  return task instanceof TreeTask ? task.hasNoPlace_ : meansNoFolder(task.getErrorInfo().ret);
}

const { folderGone, notAllowed, notInTeam, notInGroup } = resultCodes;
/** The folder that holds the item was deleted elsewhere, or others have taken that from the user. */
const LOST_FOLDER: unknown[] = [folderGone, notAllowed, notInTeam, notInGroup];
const meansNoFolder = (code: unknown) => LOST_FOLDER.includes(code);

function isWanted({ _choice }: LocalFileNode): boolean {
  return _choice !== 'skip';
}

interface CommonWishes extends Pick<Placement, 'destDir' | 'finished'> {
  extraInfo: (node: LocalFileNode) => ExtraInfo | undefined;
}

/** A task for each node that the user didn't skip, in their order. */
export function buildTasks(
  engine: UploadEngine,
  nodes: readonly LocalFileNode[],
  { extraInfo, ...common }: CommonWishes,
): Promise<UploadTask[]> {
  return mapInSteps(nodes.filter(isWanted), (fileNode) => {
    const Task = fileNode.isDir() ? TreeTask : FileTask;
    const task = new Task(engine, { fileNode, ...common });
    task.setExtraInfo(extraInfo(fileNode));
    return task;
  });
}
