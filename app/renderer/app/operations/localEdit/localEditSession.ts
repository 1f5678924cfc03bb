import { resultCodes } from '@protocol/resultCodes';
import { namespace } from '@shared/base/console';
import { failureText } from '@shared/base/failureText';
import { shownName } from '@shared/base/shownName';
import { bridge } from '@shared/bridge';
import { FileNode } from '@shared/model/fileNode';
import { spaceOf, teamSpace, type Space } from '@shared/spaces';
import { zvLimit, zvToast } from '@shared/ui';
import { fetchDownloadInfo } from '@transfer/download';
import { isOutage, toErrorInfo } from '@transfer/tasks';
import { FileTask, type UploadTask } from '@transfer/upload';
import { editedCopies, type EditedCopy } from './editedCopies';
import { findDestination, FolderNotFound } from './findDestination';
import { isSameState, stateOf, type FileState } from './fileState';
import { isSameDigest, LocalEditDownload, type DownloadCallbacks } from './localEditDownload';
import { LocalEditUpload } from './localEditUpload';
import { localEditWatcher } from './localEditWatcher';
import { PreferredAppOpener } from './preferredAppOpener';

type EditSpace = Pick<Space, 'uploadContext' | 'downloadContext' | 'path'>;

const FIRST_RETRY = 30_000;
const LONGEST_RETRY = 600_000;

const logger = namespace('operator');

/** One cloud file that is edited on this computer: fetched, opened, and uploaded after each save. */
export class LocalEditSession {
  private localPath = '';
  private readonly fileDownload: LocalEditDownload;
  /** The upload of the latest save. */
  private upload: UploadTask | undefined;
  private retries = 0;
  private reported: FileState | undefined;
  /** The file was out of sight, and may have changed in the cloud. */
  private isResumed = false;

  constructor(
    private fileNode: FileNode,
    private readonly space: EditSpace & Pick<Space, 'home'>,
  ) {
    this.fileDownload = new LocalEditDownload(fileNode, space);
  }

  /** Goes on with an edit of an earlier run of the window, whose latest save may be on its way. */
  static resume(copy: EditedCopy, upload: UploadTask | undefined): void {
    const { team_uin } = copy.space.downloadContext;
    const space = team_uin ? teamSpace(team_uin) : spaceOf(copy.space.alias);
    const session = new LocalEditSession(new FileNode(copy.file), { ...space, ...copy.space });
    session.localPath = copy.path;
    session.isResumed = true;
    if (upload && copy.saved) session.follow(upload, copy.saved);
    session.startWatchFile(upload && copy.saved ? copy.saved : copy.stored);
  }

  startOpen(callbacks: DownloadCallbacks): Promise<void> {
    return this.fileDownload.startDownload({
      ...callbacks,
      complete: async (localPath, fileSha1) => {
        this.localPath = localPath;
        const isNew = await this.keep(fileSha1);
        void callbacks.complete(localPath, fileSha1);
        await this.open(isNew);
      },
    });
  }

  cancelOpen(): void {
    this.fileDownload.stopDownload();
  }

  startWatchFile(known: FileState): boolean {
    return localEditWatcher.addWatch(this.localPath, known, (state) => this.save(state));
  }

  stopWatchFile(): void {
    localEditWatcher.cancelWatch(this.localPath);
  }

  /** Uploads what the copy holds now. Rejects when that could not be begun. */
  async startUploadTask(state: FileState): Promise<void> {
    const { uploadContext } = this.space;
    const keepBoth = await this.checkCloud();
    const destDir = await findDestination(this.fileNode, this.space);
    const { path, needDelete } = await LocalEditUpload.takeSnapshot(this.localPath);
    const upload = new LocalEditUpload(path, destDir, {
      mod: this.space.home.alias,
      key: this.localPath,
      delete: needDelete,
      name: this.fileNode.getName(),
      keepBoth,
      older: this.upload,
      uploadContext,
    });
    await editedCopies.change(this.localPath, { saved: { ...state, snapshot: path } });
    const task = await upload.startUpload();
    this.isResumed = false;
    this.retries = 0;
    this.follow(task, state);
    zvToast.info(`正在上传${this.shownName()}`);
    if (keepBoth) this.part();
  }

  /** True when the cloud's file was changed elsewhere while this window did not watch. */
  private async checkCloud(): Promise<boolean> {
    const { fileNode, localPath, isResumed, space } = this;
    const shareDir = space.downloadContext;
    // A locked safebox would take the save as a second file.
    if (!isResumed && !shareDir.safebox) return false;
    const wanted = { fileNode, savePath: '', shareDir, createTime: 0 };
    const sha1 = await fetchDownloadInfo(wanted).then(
      (info) => info.fileSha1,
      (failure: unknown) => {
        if (isOutage(failure) || isLocked(failure)) throw failure;
        return undefined;
      },
    );
    const known = (await editedCopies.find(localPath))?.sha1;
    if (!isResumed || !sha1 || isSameDigest(sha1, known)) return false;
    return !isSameDigest(sha1, await bridge().fs.calcSha1(localPath));
  }

  /** The save has become a file of its own, whose name only the service knows. */
  private part(): void {
    this.stopWatchFile();
    void editedCopies.forget(this.localPath);
    zvToast.info(`${this.shownName()}在云端有新的修改，本地的修改将另存一份`);
  }

  private follow(task: UploadTask, state: FileState): void {
    this.upload = task;
    const hear = () => {
      if (this.upload !== task) return;
      if (task.isDone()) {
        const sha1 = task instanceof FileTask && task.getFileSha1()?.at(-1);
        void editedCopies.change(this.localPath, { stored: state, ...(sha1 && { sha1 }) });
      } else if (task.isStop()) {
        void editedCopies.change(this.localPath, { stored: state });
      } else if (task.isFail()) this.retry(task);
    };
    task.$on('statechange', hear);
    hear();
  }

  private retry(task: UploadTask): void {
    if (this.retries === 0) zvToast.error(this.describe(task.getErrorInfo()));
    const pause = Math.min(FIRST_RETRY * 2 ** this.retries++, LONGEST_RETRY);
    setTimeout(() => {
      if (this.upload === task && task.isFail()) task.restart();
    }, pause);
  }

  /** A copy that is watched already stays as it is. */
  private async keep(sha1: string): Promise<boolean> {
    const { localPath, fileNode, space } = this;
    const earlier = await editedCopies.find(localPath);
    const stored = earlier?.stored ?? (await stateOf(localPath));
    if (!stored || !this.startWatchFile(stored)) return false;
    const { uploadContext, downloadContext, home } = space;
    if (earlier) return true;
    await editedCopies.keep({
      path: localPath,
      opened: Date.now(),
      file: {
        file_id: fileNode.getId(),
        filename: fileNode.getName(),
        pdir_key: fileNode.getPdirKey(),
        ppdir_key: fileNode.getPPdirKey(),
      },
      space: { uploadContext, downloadContext, alias: home.alias },
      stored,
      sha1,
    });
    return true;
  }

  private async open(isWatchNew: boolean): Promise<void> {
    try {
      await new PreferredAppOpener(this.localPath).doOpenWait();
    } catch (failure) {
      if (isWatchNew) this.stopWatchFile();
      if (failure === 'cancel') return;
      logger.error('a document can not be opened', failure);
      zvToast.error(`${this.shownName()}打开失败`);
    }
  }

  /** A failure is told once for each save; the watcher calls again. */
  private async save(state: FileState): Promise<void> {
    try {
      await this.startUploadTask(state);
    } catch (failure) {
      logger.error('a save can not be uploaded yet', failure);
      const isKnown = this.reported && isSameState(this.reported, state);
      if (!isKnown) zvToast.error(this.describe(failure));
      this.reported = state;
      throw failure;
    }
  }

  private describe(failure: unknown): string {
    if (isLocked(failure)) return '保险箱已锁定，打开后会继续上传本地的修改';
    if (failure instanceof FolderNotFound) {
      return `获取文件${this.shownName()}目录失败，请重新保存`;
    }
    return `${this.shownName()}上传失败，${failureText(failure)}`;
  }

  private shownName(): string {
    return zvLimit(shownName(this.fileNode.getName()), 30);
  }
}

function isLocked(failure: unknown): boolean {
  return toErrorInfo(failure).ret === resultCodes.safeTokenEnded;
}
