import type { TransferEvent } from '@bridge';
import { failureText } from '@shared/base/failureText';
import type { ErrorInfo } from '../tasks';
import type { UploadEngine } from './uploadEngine';

export const CANNOT_OPEN: ErrorInfo = { ret: -1, msg: '打开文件失败，请检查本地文件' };

/** Only the system's own errors say nothing to the user. */
export function throwReadable(error: unknown): never {
  throw /^E[A-Z]+:/.test(failureText(error)) ? CANNOT_OPEN : error;
}

export interface Digests {
  /** One for each block; the last is the whole file's. */
  list: string[];
  blockSize: number;
  /** Of the file as it was read. */
  size?: number;
}

/** One pass of the engine over a file. */
export class FileHash {
  processed = 0;
  /** Never settles once the pass was stopped. */
  readonly digests: Promise<Digests>;
  private handle: string | undefined;

  constructor(
    private readonly jobs: UploadEngine['jobs'],
    { taskId, path, blockSize }: { taskId: string; path: string; blockSize: number },
  ) {
    this.digests = new Promise((resolve, reject: (error: ErrorInfo) => void) => {
      const follow = (event: TransferEvent) => {
        if (!this.handle) return;
        if (event.type === 'process') return void (this.processed = event.data.processed);
        this.handle = undefined;
        if (event.type === 'fail')
          return reject(event.error.ret === -1 ? CANNOT_OPEN : event.error);
        this.processed = event.data.file_size ?? this.processed;
        resolve({ list: event.data.file_sha ?? [], blockSize, size: event.data.file_size });
      };
      this.handle = jobs.createEncrypt(taskId, path, follow);
      jobs.startEncrypt(this.handle, blockSize);
    });
  }

  stop(): void {
    if (this.handle) this.jobs.stopEncrypt(this.handle);
    this.handle = undefined;
  }
}
