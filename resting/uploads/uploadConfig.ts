import type { ExtReqHead } from '@protocol';
import type { ErrorInfo } from '@transfer/tasks/vocabulary';
import type { DirTask } from './dirTask';
import type { retMsgs } from './retMsgs';
import type { PieceAnswer, PreUploadAnswer } from './sliceMessages';
import type { UploadFileNode } from './uploadFileNode';
import type { WebFileTask } from './webFileTask';

/** What one kind of destination does for its uploads. */
export interface UploadProcessor {
  /** An error refuses the file. */
  verify(node: UploadFileNode, task: WebFileTask): ErrorInfo | undefined;
  beforePreUpload?(task: WebFileTask): { reqData: object; extReqHead?: ExtReqHead } | undefined;
  /** Takes the uploader's place. */
  doUpload?(task: WebFileTask): void;
  handlePreUploadDone?(task: WebFileTask, answer: PreUploadAnswer): void;
  handleUploadPieceDone?(task: WebFileTask, answer: PieceAnswer): void;
  handleUploadDone(task: WebFileTask): void;
  handleUploadError(task: WebFileTask): void;
  createDir(task: DirTask, node: UploadFileNode): Promise<{ dir_key: string }>;
}

export interface Uploader {
  /** Begins the transfer, or goes on with it. */
  upload(): void;
}

/** What a page may set. */
export interface UploadSettings {
  biz: string;
  dndEnable: boolean;
  /** Where the drop overlay goes: an element or its id. */
  dndCt?: string | Element;
  beforeSelect?: (folders: File[], files: (File | HTMLInputElement)[]) => void;
  afterSelect?: (folders: UploadFileNode[], files: UploadFileNode[]) => void;
  beforeDnd?: (folders: FileSystemDirectoryEntry[], files: File[]) => void;
  afterDnd?: (folders: UploadFileNode[], files: UploadFileNode[]) => void;
  canDnd?: () => boolean;
  handleDndFail?: (error: unknown) => void;
  createDirThread: number;
  scanThread: number;
  uploadThread: number;
  retryCount: number;
  extInfoEnable: boolean;
  formInputCt: string;
  emptyFileSHA: string;
  uploadModeCls: new (task: WebFileTask) => Uploader;
  uploadUrl: string;
}

export interface UploadConfig extends UploadSettings {
  fragmentSize: number;
  backupUploadUrl: string;
  retMsgs?: typeof retMsgs;
  processors: Record<string, UploadProcessor | undefined>;
}

/** Holds only the processors until `set` fills it, and brings none of the engine along. */
export const uploadConfig = { processors: {} } as UploadConfig;

export function addProcessor(name: string, processor: UploadProcessor): void {
  if (uploadConfig.processors[name]) throw new Error('same processor has add');
  uploadConfig.processors[name] = processor;
}

export function processorOf(node: UploadFileNode): UploadProcessor {
  const processor = uploadConfig.processors[node.getCategory()];
  if (!processor) throw new Error('there is not config processor');
  return processor;
}
