/*
 * Keeps an edited copy of a cloud file in step with the cloud. A session begins either with a
 * download, after which the copy is recorded, watched and opened, or from the record of an earlier
 * run. From then on the watcher drives it: a changed copy is snapshotted and uploaded, and the
 * outcome updates the record, starts a retry or sends the save to another folder. The `upload`
 * field ties these steps together, for callbacks and timers of a task that is no longer in it do
 * nothing. The local path has to be set before anything is watched or uploaded.
 */
import { resultCodes } from '@protocol/resultCodes';
import { emitter } from '@core/emitter';
import { here } from '@core/place';
import { createTeller } from '@features/upload';
import { namespace } from '@shared/base/console';
import { failureText } from '@shared/base/failureText';
import { bridge } from '@shared/bridge';
import { FileNode } from '@shared/model/fileNode';
import { spaceOf, teamSpace } from '@shared/spaces';
import { showNativeNotice, tellOfFailure, zvLimit, zvToast, type OpenDialog } from '@shared/ui';
import { toErrorInfo } from '@transfer/tasks';
import { FileTask, type UploadTask } from '@transfer/upload';
import { closeWithSpace } from '../closeWithSpace';
import { editedCopies, recordOf, type EditedCopy } from './editedCopies';
import {
  findDestination,
  findRefuge,
  FolderNotFound,
  hasLostFolder,
  spaceAfter,
  type EditSpace,
} from './findDestination';
import { isSameState, stateOf, UNKNOWN_STATE, type FileState } from './fileState';
import { LocalEditDownload, type DownloadCallbacks } from './localEditDownload';
import { LocalEditUpload } from './localEditUpload';
import { localEditWatcher } from './localEditWatcher';
import { PreferredAppOpener } from './preferredAppOpener';
import { tellOfVersions } from './tellOfVersions';

/**
 * Pauses double from here: 30, 60, 120, 240 and 480 s, then 600 s, since 960 would pass the limit.
 * A locked safebox is tried again at this first pause every time.
 */
const FIRST_RETRY = 30_000;
const LONGEST_RETRY = 600_000;

/**
 * Shared by all sessions of the window, so each call brings a text for one document and another
 * for n of them.
 */
const tellOfOther = createTeller();
const tellOfRefuge = createTeller();

const logger = namespace('operator');

/** One cloud file that is edited on this computer: fetched, opened, and uploaded after each save. */
export class LocalEditSession {
  /**
   * The key of the copy in both `editedCopies` and the watcher. It is set by the finished download
   * or by `resume`.
   */
  private localPath = '';
  private readonly fileDownload: LocalEditDownload;
  /**
   * The document as this session knows it: no list that loses, moves or renames its row changes that.
   * It is found by its key.
   */
  private document: FileNode;
  /** What the cloud has of the document if nobody else has changed it: its content, or a later save. */
  private contents: string[] = [];
  /** See `EditedCopy`. */
  private beside: string | undefined;
  /** The upload of the latest save. */
  private upload: UploadTask | undefined;
  /**
   * Retries since an upload was last begun. At 0 the next failure is told to the user; later ones
   * stay quiet.
   */
  private retries = 0;
  /**
   * Ends the notice of the last upload failure. Called once the save is stored or given up, and
   * before another notice takes its place.
   */
  private takeBackTold = () => {};
  /**
   * The state whose failure `save` has told last, so that repeated calls for the same save are not
   * told again.
   */
  private reported: FileState | undefined;

  constructor(
    fileNode: FileNode,
    private space: EditSpace,
  ) {
    this.document = new FileNode(recordOf(fileNode));
    this.fileDownload = new LocalEditDownload(fileNode, space);
  }

  /** Goes on with an edit of an earlier run of the window, whose latest save may be on its way. */
  static resume(copy: EditedCopy, upload: UploadTask | undefined): void {
    const { team_uin } = copy.space.downloadContext;
    // Supplies what the record does not hold. The recorded contexts are spread last below, so they
    // win over those of the space found here.
    const space = team_uin ? teamSpace(team_uin) : spaceOf(copy.space.alias);
    const session = new LocalEditSession(new FileNode(copy.file), { ...space, ...copy.space });
    session.localPath = copy.path;
    // The same layout as in `startUploadTask`: first the content the copy started from, then the
    // saves sent since. With sha1 "a" and sent ["b"] this is ["a", "b"].
    session.contents = [copy.sha1, ...(copy.sent ?? [])];
    session.beside = copy.beside;
    const onItsWay = upload && copy.saved;
    if (onItsWay) session.follow(upload, onItsWay);
    // The watcher uploads whatever differs from this state. A save on its way or given up must not
    // be sent again; without either, a copy that differs from `stored` is sent as a new save.
    session.startWatchFile(onItsWay ?? copy.givenUp ?? copy.stored);
  }

  startOpen(callbacks: DownloadCallbacks): Promise<void> {
    return this.fileDownload.startDownload({
      ...callbacks,
      // The path comes first because `keep` and `open` read it. The copy is watched before a
      // program opens it, so even a quick first save is noticed. The caller's own callback is not
      // awaited and can't hold up the opening.
      complete: async (localPath, fileSha1) => {
        this.localPath = localPath;
        const isNew = await this.keep(fileSha1);
        void callbacks.complete(localPath, fileSha1);
        void tellOfVersions(this.document, this.space, this.fileDownload.versionsBeside);
        await this.open(isNew);
      },
    });
  }

  cancelOpen(): void {
    this.fileDownload.stopDownload();
  }

  /**
   * False means that the path is watched already: the earlier callback stays, and this session
   * hears of no saves.
   */
  startWatchFile(known: FileState): boolean {
    return localEditWatcher.addWatch(this.localPath, known, (state) => this.save(state));
  }

  stopWatchFile(): void {
    localEditWatcher.cancelWatch(this.localPath);
  }

  /** Uploads what the copy holds now. Rejects when that could not be begun. */
  async startUploadTask(state: FileState): Promise<void> {
    const { uploadContext, home } = this.space;
    // Looked up before the snapshot is taken, so a folder that can't be found leaves no snapshot
    // behind.
    const destDir = await findDestination(this.document, this.space);
    // `needDelete` is false when the path is the edited copy itself, which must outlive the
    // upload.
    const { path, needDelete } = await LocalEditUpload.takeSnapshot(this.localPath);
    // Taken from the snapshot, for the editor may have changed the copy again by now.
    const sha = await bridge().fs.calcSha1(path);
    const { upload: older, contents, beside } = this;
    const upload = new LocalEditUpload(path, destDir, {
      mod: home.alias,
      key: this.localPath,
      delete: needDelete,
      name: this.document.getName(),
      replaced: { file_id: this.document.getId(), file_sha: contents, anywhere: true, beside },
      older,
      uploadContext,
    });
    // From now on the cloud may have it, also where nobody hears of that.
    this.contents = sha ? [...contents, sha] : contents;
    // Written before the upload is queued, so that the next run knows of this save if the client
    // ends in between. The first content is left out because the record has it as `sha1`: ["a",
    // "b", "c"] is stored as sent ["b", "c"].
    await editedCopies.change(this.localPath, {
      saved: { ...state, snapshot: path },
      sent: this.contents.slice(1),
      preparing: undefined,
    });
    // What gives way to this save was not given up by the user.
    this.upload = undefined;
    // A rejection here goes through `save` to the watcher, which calls again later with whatever
    // the copy holds then.
    const task = await upload.startUpload();
    this.retries = 0;
    this.follow(task, state);
    zvToast.info(`正在上传${this.shownName()}`);
  }

  private follow(task: UploadTask, state: FileState): void {
    this.upload = task;
    const hear = () => {
      // The listener stays on the task, so a task that was replaced is recognised here and
      // ignored.
      if (this.upload !== task) return;
      if (task.isDone()) this.settle(task, state);
      else if (task.isStop()) this.giveUp(state);
      else if (task.isFail()) void this.handleFailure(task, state);
    };
    task.$on('statechange', hear);
    // The task may have ended before the listener was added, as one taken over by `resume` can
    // have.
    hear();
  }

  /** The copy is from now on that of the file that it has become: another one, if both were kept. */
  private settle(task: UploadTask, stored: FileState): void {
    this.takeBackTold();
    // The cloud's answer may name another file than the one that was edited; the document then
    // takes its record, with the folder of the upload's node.
    const made = task instanceof FileTask && task.getPreUploadInfo()?.common_upload_rsp;
    const { beside } = this;
    this.beside = undefined;
    if (made && made.file_id) {
      const node = task.getFileNode();
      const place = { pdir_key: node.getPdirKey(), ppdir_key: node.getPPdirKey() };
      this.document = new FileNode({ ...made, ...place });
    }
    // `contents` holds at least one entry here, as `keep` and `resume` both put one in, so the
    // last fallback can't be missing.
    const sha1 = (task instanceof FileTask && task.getFileSha1()?.at(-1)) || this.contents.at(-1)!;
    this.contents = [sha1];
    if (task instanceof FileTask && beside !== undefined) this.tellOfNew(task, beside === '');
    const file = recordOf(this.document);
    const change = { file, stored, sha1, sent: [], givenUp: undefined, beside: undefined };
    void editedCopies
      .change(this.localPath, change)
      .then(() => tellOfVersions(this.document, this.space));
  }

  /** The copy stays the newest version, and is offered when the document is opened again. */
  private giveUp(state: FileState): void {
    this.takeBackTold();
    // With this state remembered, `resume` does not upload the save again by itself, while `keep`
    // does once the document is reopened.
    void editedCopies.change(this.localPath, { givenUp: state });
    zvToast.info(`${this.shownName()}的修改保留在本机，再次打开时可继续上传`);
  }

  private async handleFailure(task: UploadTask, state: FileState): Promise<void> {
    const error = task.getErrorInfo();
    const moved = spaceAfter(task);
    const isElsewhere = moved || hasLostFolder(error);
    const refuge = isElsewhere && (await findRefuge(moved ?? this.space).catch(() => undefined));
    // The search for a refuge takes time, in which a newer save may have replaced the task or
    // somebody may have restarted it.
    if (this.upload !== task || !task.isFail()) return;
    const key = refuge && refuge.place.pdir_key;
    // A refuge that is the very folder that has just refused the save would lead in circles, so
    // that case is retried instead.
    const isNewPlace = moved || key !== task.getFileNode().getPdirKey();
    if (!key || !isNewPlace) return this.retry(task, state);
    if (!moved) this.beside = '';
    // A document that moved keeps its id and gets a new version. In a refuge a random id stands
    // for a file that the cloud does not have yet.
    await this.moveTo(refuge, moved ? this.document.getId() : crypto.randomUUID());
  }

  /** The watcher takes the copy for a new save, which goes there. */
  private async moveTo(
    { space, place }: Awaited<ReturnType<typeof findRefuge>>,
    file_id: string,
  ): Promise<void> {
    this.space = space;
    this.document = new FileNode({ ...place, file_id, filename: this.document.getName() });
    const { uploadContext, downloadContext, home } = space;
    // Stored before the watcher looks again: a client that ends in between resumes with the new
    // folder and space.
    await editedCopies.change(this.localPath, {
      file: recordOf(this.document),
      space: { uploadContext, downloadContext, alias: home.alias },
      beside: this.beside,
    });
    localEditWatcher.lookAgain(this.localPath, UNKNOWN_STATE);
  }

  private tellOfNew(task: FileTask, isInRefuge: boolean): void {
    // `settle` has already replaced the document, so `now` is the name in the cloud and `before`
    // the one that was sent. Equal names are told without a new name.
    const [before, now] = [task.getName(), this.document.getName()].map((each) => zvLimit(each));
    const why = '不能存入原来的文件夹，你的版本';
    void (isInRefuge
      ? tellOfRefuge(
          task,
          this.space,
          `${before}${why}${now === before ? '已另存' : `另存为${now}`}`,
          (n) => `${n}个文档${why}已另存`,
        )
      : tellOfOther(task, this.space, `另存的${now}已上传`, (n) => `${n}个另存的文档已上传`));
  }

  private retry(task: UploadTask, state: FileState): void {
    const error = task.getErrorInfo();
    if (this.retries === 0) {
      this.takeBackTold();
      this.takeBackTold = this.tell(error);
    }
    // The count rises for a locked safebox too, though its pause stays at 30 s; otherwise the user
    // would be told at every attempt.
    const pause = Math.min(FIRST_RETRY * 2 ** this.retries++, LONGEST_RETRY);
    setTimeout(() => void this.restart(task, state), isLocked(error) ? FIRST_RETRY : pause);
  }

  private async restart(task: UploadTask, state: FileState): Promise<void> {
    // Whoever takes a failed upload off the list removes its snapshot.
    const isThere = await stateOf(task.getFileNode().getRawPath()!);
    if (this.upload !== task || !task.isFail()) return;
    // The same task goes on, and its state changes reach the listener from `follow`. Without the
    // snapshot there is nothing left to send.
    if (isThere) task.goOn();
    else this.giveUp(state);
  }

  /** A copy that is watched already stays as it is. */
  private async keep(sha1: string): Promise<boolean> {
    const { localPath, document, space } = this;
    const earlier = await editedCopies.find(localPath);
    this.contents = [sha1, ...(earlier?.sent ?? [])];
    // An earlier record keeps its own state, so changes made while nobody watched still count as a
    // save. The file is asked only for a copy without a record.
    const stored = earlier?.stored ?? (await stateOf(localPath));
    if (!stored) return false;
    if (earlier) {
      await editedCopies.change(localPath, { opened: Date.now(), givenUp: undefined });
      const isNew = this.startWatchFile(stored);
      // The running watch knows the given up state and would stay silent. Set back to `stored`, it
      // finds a difference and uploads the save.
      if (!isNew && earlier.givenUp) localEditWatcher.lookAgain(localPath, stored);
      return isNew;
    }
    if (!this.startWatchFile(stored)) return false;
    const { uploadContext, downloadContext, home } = space;
    await editedCopies.keep({
      path: localPath,
      opened: Date.now(),
      file: recordOf(document),
      space: { uploadContext, downloadContext, alias: home.alias },
      stored,
      sha1,
      seesOthers: true,
    });
    return true;
  }

  private async open(isWatchNew: boolean): Promise<void> {
    try {
      await new PreferredAppOpener(this.localPath).doOpenWait();
    } catch (failure) {
      // Ends just the watch that this opening began; one from an earlier opening may still have a
      // program writing into the copy.
      if (isWatchNew) this.stopWatchFile();
      if (failure === 'cancel') return;
      logger.error('a document can not be opened', failure);
      this.offerOtherWays();
    }
  }

  private offerOtherWays(): void {
    const { document, space } = this;
    const ask = (operation: 'preview' | 'download') => () => {
      const wish = { ...here(), mod: space.home.alias };
      return space.downloadContext.team_uin
        ? emitter.emit('teamOperator:action', operation, document, wish)
        : emitter.emit('operator:action', operation, document, wish);
    };
    // "plan.odt" gives "odt"; a name without a dot gives undefined, and the message then speaks of
    // this kind of file.
    const kind = /\.([^.]+)$/.exec(document.getName())?.[1];
    const missing = `这台电脑上没有能打开${kind ? ` ${kind} ` : '这种'}文件的程序`;
    const download = { text: '下载', action: ask('download') };
    const failure = ['本地编辑', `${this.shownName()}打开失败`] as const;
    const shown = (dialog: OpenDialog<unknown>) => closeWithSpace(space, dialog);
    void (document.canPreview()
      ? showNativeNotice(
          ...failure,
          `${missing}，可以预览，或下载后在别处打开`,
          { text: '预览', action: ask('preview') },
          download,
          {},
          shown,
        )
      : showNativeNotice(...failure, `${missing}，可以下载后在别处打开`, download, {}, {}, shown));
  }

  /** A failure is told once for each save; the watcher calls again. */
  private async save(state: FileState): Promise<void> {
    try {
      await this.startUploadTask(state);
    } catch (failure) {
      logger.error('a save can not be uploaded yet', failure);
      const isKnown = this.reported && isSameState(this.reported, state);
      if (!isKnown) this.tell(failure);
      this.reported = state;
      // The watcher takes a resolved call for a save that is dealt with. Rejecting keeps the state
      // unknown to it, so it calls again after a growing pause.
      throw failure;
    }
  }

  /** Also on the desktop, for the document's program stands in front of the window. */
  private tell(failure: unknown): () => void {
    const { safebox, team_uin: teamUin } = this.space.downloadContext;
    const message = describe(failure, this.shownName());
    // The desktop may keep what it shows.
    const openly = safebox ? describe(failure, '保险箱中的文档') : message;
    if (failureText(failure)) bridge().app.notify(openly);
    // Another team may be shown by now.
    return tellOfFailure(failure, message, { teamUin });
  }

  private shownName(): string {
    return zvLimit(this.document.getName());
  }
}

function describe(failure: unknown, name: string): string {
  // Checked first, as this failure needs the user to unlock the safebox and no new save: `retry`
  // keeps trying every 30 s.
  if (isLocked(failure)) return '保险箱已锁定，打开后会继续上传本地的修改';
  if (failure instanceof FolderNotFound) return `获取文件${name}目录失败，请重新保存`;
  return `${name}上传失败，${failureText(failure)}`;
}

/**
 * Accepts both a task's error info and anything thrown, since `toErrorInfo` brings them to one
 * form.
 */
function isLocked(failure: unknown): boolean {
  return toErrorInfo(failure).ret === resultCodes.safeTokenEnded;
}
