/*
 * Takes the calls of the upload interface and hands the work on: hashing and small files to
 * FileDigests, sending to TransferTasks, questions about videos to VideoInfos. Results come back
 * through the functions given to setCallBack, which are picked by position, so it has to be called
 * before a hash or a task starts. What a finished hash leaves in `hashed` is looked up when a task
 * is created, and lets the upload notice that the file has changed since.
 */
import { LARGEST_ENCLOSED_CONTENT, type SmallFileFacts } from '@protocol/enclosedContent';
import { compileSooner } from '@base/compileSooner';
import { FileDigests, type DigestError, type DigestJob, type FileDigest } from '@base/digest';
import { beginsLikeFilm, FILM_HEAD } from '@base/film';
import { callFor, ServerAwayError } from '@base/mounts';
import type { UploadEngine, UploadTask, VideoInfo } from '../api/upload';
import { smallContents, TransferTasks } from '../transfer';
import { uploadFailures } from './codes';
import type { UploadOrder, UploadProgress } from './messages';
import { VideoInfos } from './videoInfo';

type Callbacks = Parameters<UploadEngine['setCallBack']>;

/** Files hashed lately whose state is remembered, to notice a change before the upload. */
const MOST_REMEMBERED = 10_000;

/** The upload engine: it reads, hashes and sends in worker threads. */
export class xpUploadSDKJS implements UploadEngine {
  private callbacks!: Callbacks;
  private isSpedUp = false;
  private readonly videos = new VideoInfos();
  private readonly digests = new FileDigests(undefined, true);
  /**
   * The current job of each handle. A job that is no longer found here has been stopped or
   * replaced, and its reports are dropped.
   */
  private readonly hashing = new Map<string, DigestJob<FileDigest>>();
  /**
   * By path, the one hashed longest ago first; `remember` keeps this order.
   */
  private readonly hashed = new Map<string, FileDigest>();
  private readonly tasks = new TransferTasks<UploadOrder, UploadProgress>(
    'upload',
    {
      // The order given back here is the object that createXpUploadTask returned, so the receiver
      // can tell its tasks apart by identity.
      progress: (order, { processed, speed, extraSpeed, isCutOff }) => {
        const [, , progress] = this.callbacks;
        const accelerated = this.isSpedUp ? extraSpeed : 0;
        progress(order, 0, processed, speed, extraSpeed, accelerated, Number(isCutOff));
      },
      finished: (order, code, message) => this.callbacks[0](code, order, message),
      trace: (text) => this.callbacks[3](text),
    },
    uploadFailures.unexpected,
  );

  init(): void {
    // Folder and versions mean nothing to this engine.
  }

  setTestUploadEnv(): void {
    // The server of every upload comes with its order.
  }

  setCallBack(...callbacks: Callbacks): void {
    this.callbacks = callbacks;
  }

  setNetType(): void {
    // Every kind of net is used alike.
  }

  /**
   * Extra channels are fixed when a task is created, so this gives them to later tasks and not to
   * those already made.
   */
  vipSpeedup(): void {
    this.isSpedUp = true;
  }

  getVideoInfo(path: string): Promise<VideoInfo> {
    return callFor(path, () => this.videos.get(path));
  }

  startCalcSHA(handle: string, blockSize: number): void {
    const path = pathOf(handle);
    const job = this.digests.digestFile(path, blockSize, (processed) => {
      // A second start with the same handle replaces the job, and late progress of the first must
      // not be shown as that of the second.
      if (this.hashing.get(handle) === job) this.callbacks[4](handle, 0, processed);
    });
    this.hashing.get(handle)?.stop();
    this.hashing.set(handle, job);
    const finish = (digests: string[], code: number, size: number) => {
      // After stopCalcSHA the handle is gone from the map, so a stopped job calls nothing back,
      // neither digests nor a failure.
      if (this.hashing.get(handle) !== job) return;
      this.hashing.delete(handle);
      this.callbacks[5](handle, digests, code, size);
    };
    job.result.then(
      (digest) => {
        this.remember(path, digest);
        // The digest of the whole file goes last, after those of the blocks: three blocks make
        // four entries. createXpUploadTask relies on this when it compares the last entry.
        finish([...digest.blocks, digest.sha1], 0, digest.size);
      },
      (error: DigestError) => {
        if (error.cause) this.callbacks[3](`hashing ${path}: ${String(error.cause)}`);
        finish([], failureOf(error).code, 0);
      },
    );
  }

  stopCalcSHA(handle: string): void {
    this.hashing.get(handle)?.stop();
    this.hashing.delete(handle);
  }

  async readSmallFiles(paths: string[]) {
    compileSooner();
    const reading = paths.map((path) => this.readSmallFile(path));
    // Each failure becomes undefined on its own, so one unreadable file doesn't reject the rest,
    // and the answers stay in the order of the paths.
    const files = await Promise.all(reading.map((file) => file.catch(() => undefined)));
    smallContents.sendAhead(paths);
    return files;
  }

  withdrawSmallFile(path: string): void {
    smallContents.withdraw(path);
  }

  /**
   * Builds the order for a task without starting it. The fingerprint is passed along only if the
   * last entry of `fileSha1` equals the remembered digest of that path; otherwise it stays
   * undefined, and FileUpload takes the one that the file has when it is opened.
   */
  createXpUploadTask(
    uin: number,
    handle: string,
    checkKey: string,
    fileSha1: string[],
    serverName: string,
    serverIp: string,
    serverPort: number,
    channelCount: number,
    extraChannelCount: number,
    blockSize: number,
  ): UploadTask {
    const path = pathOf(handle);
    const hashed = this.hashed.get(path);
    const order: UploadOrder = {
      uin,
      path,
      checkKey,
      server: {
        isSecure: serverPort === 443,
        host: serverName || serverIp,
        port: serverPort,
        address: serverIp || undefined,
      },
      channels: channelCount,
      extraChannels: this.isSpedUp ? extraChannelCount : 0,
      blockSize,
      fingerprint: hashed?.sha1 === fileSha1?.at(-1) ? hashed?.fingerprint : undefined,
    };
    return order;
  }

  startTask(task: UploadTask): void {
    const order = task as UploadOrder;
    this.tasks.start(order, order.path);
  }

  stopTask(task: UploadTask): void {
    // The callback runs only when `stop` answers that it did something.
    if (this.tasks.stop(task as UploadOrder)) this.callbacks[1]();
  }

  setHTTPProxy(address: string, port: number, user: string, password: string): void {
    this.tasks.setProxy(address, port, user, password);
  }

  fini(): void {
    this.tasks.close();
    void this.digests.close();
    void this.videos.close();
  }

  private async readSmallFile(path: string): Promise<SmallFileFacts | undefined> {
    const file = await this.digests.readSmall(path, LARGEST_ENCLOSED_CONTENT);
    if (!file) return undefined;
    const { sha1, md5, size, modified, fingerprint, content } = file;
    // A small file counts as hashed too, so a later task for it gets its fingerprint.
    this.remember(path, { sha1, blocks: [], size, fingerprint });
    smallContents.keep(path, file);
    const head = Buffer.from(content.subarray(0, FILM_HEAD)).toString('latin1');
    return { sha1, md5, size, modified, isVideo: beginsLikeFilm(head) };
  }

  private remember(path: string, digest: FileDigest): void {
    // Setting a key that a Map already has leaves it at its old place. Deleting it first moves it
    // to the end, so the first key is the one to drop when there are too many.
    this.hashed.delete(path);
    this.hashed.set(path, { ...digest, blocks: [] });
    if (this.hashed.size > MOST_REMEMBERED) this.hashed.delete(this.hashed.keys().next().value!);
  }
}

function pathOf(handle: string): string {
  return (JSON.parse(handle) as { fileID: string }).fileID;
}

function failureOf({ reason, cause }: DigestError) {
  // This error brings its own code, which must not be covered by the general one for files that
  // can't be read.
  if (cause instanceof ServerAwayError) return cause;
  return reason === 'changed' ? uploadFailures.fileChanged() : uploadFailures.cannotRead();
}
