import { namespace } from '@shared/base/console';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { zvUploader, type NativeOpenOptions, type UploadTask } from '@transfer/upload';
import { editedCopies } from './editedCopies';

const logger = namespace('operator');

/** One save on its way up. */
export class LocalEditUpload {
  constructor(
    /** A snapshot of the edited copy; that itself where none could be made. */
    readonly localPath: string,
    private readonly destDir: FileNode,
    private readonly options: NativeOpenOptions,
  ) {}

  /** The editor may write on while the save is uploaded. */
  static async takeSnapshot(editedCopy: string): Promise<{ path: string; needDelete: boolean }> {
    const name = editedCopy.slice(editedCopy.lastIndexOf('/') + 1);
    const path = `${bridge().env.localEditBackupPath}/${crypto.randomUUID()}/${name}`;
    // The client may end before the save is among the uploads.
    await editedCopies.change(editedCopy, { preparing: path });
    try {
      await bridge().fs.copyFile(editedCopy, path);
      return { path, needDelete: true };
    } catch (error) {
      logger.error('a save is uploaded without a snapshot', error);
      return { path: editedCopy, needDelete: false };
    }
  }

  /** Rejects when nothing was queued. */
  async startUpload(): Promise<UploadTask> {
    const [task] = await zvUploader.nativeOpenUpload(this.destDir, [this.localPath], this.options);
    if (!task) throw new Error('没有加入上传列表');
    return task;
  }
}
