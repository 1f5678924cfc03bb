import { resultCodes } from '@protocol';
import type { FileNode } from '@shared/model/fileNode';
import { FolderTask, outlastOutage, toErrorInfo, type ParentOptions } from '../tasks';
import type { ConflictOptions } from './conflicts/conflictCheck';
import { FileTask } from './fileTask';
import { buildFileTree } from './fileTree';
import { getFileNodePath, type LocalFileNode } from './localFileNode';
import { recordTreeTask, type UploadFolderRecord } from './records';
import type { UploadEngine } from './uploadEngine';
import type { Finished } from './uploadRegistry';

export type UploadTask = FileTask | TreeTask;

export interface TreeTaskOptions {
  fileNode: LocalFileNode;
  destDir: FileNode;
  options?: ConflictOptions;
  finished?: Finished;
  restored?: Partial<ParentOptions>;
}

/** Uploads one folder: creates it in the cloud, then runs a task for each item in it. */
export class TreeTask extends FolderTask {
  private readonly fileNode_: LocalFileNode;
  private readonly destDirNode_: FileNode;
  private readonly conflictOptions_: ConflictOptions | undefined;
  private readonly finished_: Finished | undefined;
  /** A record doesn't hold the local tree, and a part of that may have arrived since it was written. */
  private readonly isRestored_: boolean;

  constructor(
    private readonly engine_: UploadEngine,
    { fileNode, destDir, options, finished, restored }: TreeTaskOptions,
  ) {
    super({
      name: fileNode.getName(),
      size: fileNode.getSize(),
      bizType: 'upload',
      destPathText: getFileNodePath(destDir),
      ...restored,
    });
    fileNode.placeIn(destDir);
    this.fileNode_ = fileNode;
    this.destDirNode_ = destDir;
    this.conflictOptions_ = options;
    this.finished_ = finished;
    this.isRestored_ = Boolean(restored);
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

  protected override async prepare_(): Promise<UploadTask[]> {
    const known = this.fileNode_.getKidNodes();
    const nodes = this.isRestored_ && known.length === 0 ? await this.readAgain_() : known;
    await outlastOutage(
      () => this.createFolder_(),
      () => this.isAlive(),
    );
    const children = buildTasks(this.engine_, nodes, {
      destDir: this.fileNode_,
      options: this.conflictOptions_,
      finished: this.finished_,
      restored: this.isRestored_ ? {} : undefined,
    });
    for (const child of children) child.setExtraInfo(this.getExtraInfo());
    return children;
  }

  protected override handleDone_(isWhole: boolean): void {
    if (isWhole) this.finished_?.(this.fileNode_);
  }

  private async readAgain_(): Promise<LocalFileNode[]> {
    const path = this.fileNode_.getRawPath();
    if (!path) return [];
    const { files, dirs } = await this.engine_.lookUpFolder(path);
    return buildFileTree(files, dirs)[0]?.getKidNodes() ?? [];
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

/** A task for each node that the user didn't skip, in their order. */
export function buildTasks(
  engine: UploadEngine,
  nodes: readonly LocalFileNode[],
  wishes: Pick<TreeTaskOptions, 'destDir' | 'options' | 'finished' | 'restored'>,
): UploadTask[] {
  const { options, ...common } = wishes;
  return nodes
    .filter((node) => !options?.cancelQueue.has(node))
    .map((fileNode) => {
      if (fileNode.isDir()) return new TreeTask(engine, { fileNode, ...wishes });
      const file_exist_option = options?.rewriteQueue.has(fileNode);
      return new FileTask(engine, { fileNode, ...common, file_exist_option });
    });
}
