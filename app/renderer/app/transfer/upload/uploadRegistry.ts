import type { DirItem, NoteUploadRsp, ReplacedFile } from '@protocol';
import type { Place } from '@core/place';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';
import type { FileTask } from './fileTask';
import type { LocalFileNode, UploadCategory } from './localFileNode';
import type { UploadTask } from './treeTask';
import type { UploadWish } from './uploadWish';

/** Called with the node of every file and folder that has arrived. */
export type Finished = (node: LocalFileNode) => void;

/** Of a file that goes back after a local edit. */
export interface NativeOpenOptions {
  /** The view in which the edit began. */
  mod: string;
  /** The edited file's local path. */
  key: string;
  /** What is uploaded is a snapshot, to be removed afterwards. */
  delete?: boolean;
  /** The cloud's name for the file, where this system has given it another. */
  name?: string;
  /** The cloud's file, as the editor has it. */
  replaced: ReplacedFile;
  /** The upload of an earlier version, where an earlier run of the window has begun it. */
  older?: UploadTask;
  /** That of the file's space when the edit began: another group or team may be open by now. */
  uploadContext: Space['uploadContext'];
}

type Nodes = LocalFileNode[];

/** How chosen files reach the code that knows the destinations. */
export interface SelectionHooks {
  /** The nodes may take long: folders are read for them. */
  afterSelect?(paths: string[], nodes: Promise<Nodes>, place: Place): void;
  /** Makes tasks of what was dropped, pasted or chosen. */
  carryOut?(wish: UploadWish): Promise<void>;
  /** Answers the tasks that it has queued. */
  afterNativeOpen?(
    destDir: FileNode,
    dirs: Nodes,
    files: Nodes,
    options: NativeOpenOptions,
  ): Promise<UploadTask[]>;
}

/** What differs between the kinds of destination. */
export interface UploadProcessor {
  /** Missing where no folders are uploaded. */
  createDir?(
    task: UploadTask,
    dirNode: FileNode,
    bRetryCreateParentFolder: boolean,
  ): Promise<DirItem>;
  handleUploadDone(task: FileTask): void;
  /** Only a note's picture has such an answer. */
  handlePreUploadDone?(task: FileTask, result: NoteUploadRsp): void;
  handleUploadError?(task: FileTask): void;
}

export class UploadRegistry {
  hooks: SelectionHooks = {};
  private tellReady!: () => void;
  /** Resolves when there are processors. The window loads them some time after its start. */
  readonly ready = new Promise<void>((resolve) => (this.tellReady = resolve));
  private readonly processors = new Map<UploadCategory | undefined, UploadProcessor>();

  setConfig(hooks: SelectionHooks): void {
    this.hooks = { ...hooks };
  }

  addProcessor(name: UploadCategory, processor: UploadProcessor): void {
    if (this.processors.has(name)) throw new Error('same processor has add');
    this.processors.set(name, processor);
    this.tellReady();
  }

  getProcessor(name: UploadCategory | undefined): UploadProcessor {
    const processor = this.processors.get(name);
    if (!processor) throw new Error('there is not config processor');
    return processor;
  }
}

export const uploadRegistry = new UploadRegistry();
