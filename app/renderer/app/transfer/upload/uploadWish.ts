import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';
import { FILE_GRAPH, TaskState, zvTask, type TaskOptions } from '../tasks';
import { LocalFileNode } from './localFileNode';
import { recordWish } from './records';
import { uploadRegistry, type Finished } from './uploadRegistry';

export interface WishOptions {
  /** For the list, until more is known. */
  name: string;
  /** Where the items lie. That takes its time for very many, and is lost when the client ends meanwhile. */
  paths?: string[] | Promise<string[]>;
  uploadContext: Space['uploadContext'];
  /** Without it the user is asked for a folder of the drive. */
  destDir?: FileNode;
  /** The items themselves, where a dialog looks them up. */
  nodes?: Promise<LocalFileNode[]>;
  /** The user hears that it begins. */
  isAnnounced?: boolean;
  /** Nothing is uploaded unless each of the items can be read. */
  isWhole?: boolean;
  finished?: Finished;
  restored?: Partial<TaskOptions>;
}

/**
 * What the user has given to upload in one go, until it is tasks of its own. Paths are still to be found,
 * folders to be read and questions to be answered: meanwhile it is listed and recorded like any task.
 */
export class UploadWish extends zvTask {
  /** Unknown until the page has learnt where the items lie. */
  paths: string[] | undefined;
  private readonly cancelling_ = new AbortController();
  /** Ends what is still asked or looked up for it. */
  readonly cancelled = this.cancelling_.signal;
  private readonly node_: LocalFileNode;
  private isAtWork_ = false;

  constructor(readonly options: WishOptions) {
    const { name, paths, uploadContext, restored } = options;
    const { category, extraInfo } = uploadContext;
    super(FILE_GRAPH, { name, type: 'dir', bizType: 'upload', category, ...restored });
    this.node_ = new LocalFileNode({ dir_key: '__upload_wish__', dir_name: name });
    this.node_.setCategory(category);
    this.setExtraInfo(extraInfo);
    if (Array.isArray(paths)) this.paths = paths;
    this.$on('statechange', () => this.isStop() && this.cancelling_.abort());
  }

  /** The client ended before it knew where the items lie: only the user can tell once more. */
  get isLost(): boolean {
    return !this.paths && !this.options.paths;
  }

  async findPaths(): Promise<string[]> {
    this.paths ??= await this.options.paths;
    if (!this.paths) throw { ret: 0, msg: '程序退出时还未读完，请重新添加' };
    return this.paths;
  }

  setName(name: string): void {
    this.name_ = name;
    this.node_.setName(name);
    this.reportProgress_();
  }

  getFileNode(): LocalFileNode {
    return this.node_;
  }

  getDestDirNode(): FileNode | undefined {
    return this.options.destDir;
  }

  /** Waits while it is paused. False once it is cancelled. */
  mayGoOn(): Promise<boolean> {
    return new Promise((resolve) => {
      const look = () => {
        if (!this.isPending() && !this.isStop()) return;
        this.$off('statechange', look);
        resolve(!this.isStop());
      };
      this.$on('statechange', look);
      look();
    });
  }

  toRecord(): ReturnType<typeof recordWish> {
    return recordWish(this);
  }

  /** It is carried out once, however often it is paused meanwhile. */
  protected override enterState(state: TaskState): void {
    if (state !== TaskState.PENDING || this.isAtWork_) return;
    this.isAtWork_ = true;
    // A state counts only when it has been entered.
    void Promise.resolve()
      .then(() => uploadRegistry.hooks.carryOut?.(this))
      .catch((error: unknown) => this.fail_(error))
      .finally(() => (this.isAtWork_ = false));
  }
}
