/*
 * Gets a document onto this computer for editing. The cloud's address is fetched first, because
 * its digest decides whether an earlier copy can be opened again; otherwise the file is downloaded
 * into a new folder. The outcome reaches the caller through callbacks, and once the download is
 * stopped no further callback begins. `isStopped` is therefore looked at after the awaits, and
 * `sdkId` is set only while the engine has a task to stop.
 */
import type { SdkError, TransferEvent } from '@bridge';
import type { FileItem } from '@protocol';
import { namespace } from '@shared/base/console';
import { failureText } from '@shared/base/failureText';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';
import { showNativeNotice, tellOfFailure, zvLimit, zvToast } from '@shared/ui';
import { fetchAddress } from '@transfer/download';
import { generateTaskID } from '@transfer/tasks';
import { closeWithSpace } from '../closeWithSpace';
import { editedCopies, type EditedCopy } from './editedCopies';
import { isSameState, stateOf } from './fileState';

const logger = namespace('operator');

export interface DownloadCallbacks {
  process(processed: number, total: undefined, speed?: number): void;
  fail(error: SdkError): void;
  /** The copy is there; the engine has given it its name. */
  complete(localPath: string, fileSha1: string): void | Promise<void>;
}

/** Brings a file to this computer to be edited, unless the copy of an earlier edit will do. */
export class LocalEditDownload {
  /** What others have saved at the same time as this content, once its address is known. */
  versionsBeside: FileItem[] = [];
  /**
   * A folder for this download alone, so deleting it whole at a stop can't touch another edit's
   * copy.
   */
  private readonly savePath = `${bridge().env.localEditPath}/${crypto.randomUUID()}`;
  private sdkId = '';
  private isStopped = false;

  constructor(
    private readonly fileNode: FileNode,
    private readonly space: Pick<Space, 'downloadContext'>,
  ) {}

  async startDownload(callbacks: DownloadCallbacks): Promise<void> {
    const { fileNode, savePath, space } = this;
    const shareDir = space.downloadContext;
    try {
      const { downloadInfo: info, beside } = await fetchAddress({ fileNode, shareDir });
      // Set before `complete` can be called, so the versions are there for whoever handles it.
      this.versionsBeside = beside;
      const sha1 = info.fileSha1 ?? '';
      const earlier = await this.findReusable(sha1);
      if (this.isStopped) return;
      // The await keeps a rejection of `complete` within this try, so it is reported through
      // `fail`.
      if (earlier) return await callbacks.complete(earlier.path, earlier.sha1);

      const { download } = bridge();
      let localPath = '';
      const hear = (event: TransferEvent) => {
        if (this.isStopped) return;
        if (event.type === 'process') {
          return callbacks.process(event.data.processed, undefined, event.data.speed);
        }
        // The task is over, so a later stop finds no id and leaves a finished copy in its folder.
        this.sdkId = '';
        if (event.type === 'done') return void callbacks.complete(localPath, sha1);
        const { ret, msg } = event.error;
        zvToast.error(`打开文件错误，(${ret})${msg || '文件下载失败'}`);
        callbacks.fail(event.error);
      };
      const created = await download.createDownload(generateTaskID(), savePath, info, true, hear);
      // The name is known only from the engine's answer. The download starts after this, so 'done'
      // finds the full path.
      localPath = `${savePath}/${created.filename}`;
      this.sdkId = created.fileId;
      // A stop during `createDownload` had no id to work with. Now that there is one, stopping
      // again ends the task and deletes the folder.
      if (this.isStopped) return this.stopDownload();
      download.startDownload(created.fileId);
    } catch (failure) {
      if (this.isStopped) return;
      tellOfFailure(failure, `打开文件失败，${failureText(failure)}`);
      callbacks.fail(failure as SdkError);
    }
  }

  /** What has come is deleted. */
  stopDownload(): void {
    this.isStopped = true;
    if (!this.sdkId) return;
    bridge().download.stopDownload(this.sdkId);
    this.sdkId = '';
    bridge()
      .fs.deleteFolderRecursive(this.savePath)
      .catch((error: unknown) => logger.error('a stopped edit leaves its folder', error));
  }

  /**
   * The earlier copy, when it is the cloud's content, or that with saves still on their way. Saves that
   * were kept from the cloud are offered.
   */
  private async findReusable(fileSha1: string): Promise<EditedCopy | undefined> {
    // Only the copy opened last is considered. Without one, or when its file is gone, the document
    // is downloaded.
    const copy = await editedCopies.latestOf(this.fileNode.getId());
    const state = copy && (await stateOf(copy.path));
    if (!state) return undefined;
    const isStored = isSameState(state, copy.stored);
    const isGivenUp = !isStored && copy.givenUp && isSameState(copy.givenUp, state);
    // An unsent or travelling save: the copy is reused if the cloud has any content known from it.
    // With `sha1` A and `sent` [B], a cloud digest of B is enough, and the file needn't be read.
    if (!isStored && !isGivenUp) {
      const contents = [copy.sha1, ...(copy.sent ?? [])];
      if (contents.some((content) => isSameDigest(content, fileSha1))) return copy;
    }
    // In the other cases the recorded digests don't settle it, so the file itself is hashed. An
    // unchanged copy whose digest differs from the cloud's is outdated and gives way to a
    // download.
    const sha1 = await bridge().fs.calcSha1(copy.path);
    if (isSameDigest(sha1, fileSha1)) {
      // A cancelled save may have arrived all the same.
      const change = { stored: state, sha1: fileSha1, givenUp: undefined };
      // The record is brought up to date, so the next open sees this state as stored and no longer
      // as given up.
      await editedCopies.change(copy.path, change);
      return { ...copy, ...change };
    }
    return isGivenUp && (await this.prefersOwnSaves()) ? copy : undefined;
  }

  /**
   * A truthy answer opens the copy with its unsent changes; a falsy one makes `findReusable`
   * return nothing, and the cloud's version is downloaded.
   */
  private prefersOwnSaves(): Promise<unknown> {
    return showNativeNotice(
      '本地编辑',
      `${zvLimit(this.fileNode.getName())}在本机有未上传的修改`,
      '继续编辑时会上传这些修改；若云端已有变动，两个版本都会保留',
      { text: '继续编辑', action: () => true },
      { text: '打开云端版本', action: () => false },
      { action: () => true },
      (dialog) => closeWithSpace(this.space, dialog),
    );
  }
}

/**
 * An empty digest matches nothing, not even another empty one, so an address without a digest
 * can't make a copy pass for the cloud's content.
 */
function isSameDigest(one = '', other = ''): boolean {
  return one !== '' && one.toLowerCase() === other.toLowerCase();
}
