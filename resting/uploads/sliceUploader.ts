/*
 * Drives one upload as a loop of instructions: the announcement's answer is the first, and each
 * piece's answer says what its channel does next. `uploadPiece` carries an instruction out, sends
 * the pieces and comes back through `takePiece` or `retryPiece`. `channel_count` tells whether
 * anything is still active; decisions that concern the whole upload, such as a retry delay or a
 * new key, wait until it is 0. Whatever returns while the task isn't running goes to `holding`,
 * from where the next `upload` takes it up.
 */
import { TransportError } from './envelope';
import { engineCodes, retMsgs } from './retMsgs';
import { SliceLine } from './sliceLine';
import {
  UploadState,
  type Channel,
  type PieceAnswer,
  type PreUploadAnswer,
  type UploadFailure,
} from './sliceMessages';
import { uploadConfig, type Uploader } from './uploadConfig';
import type { WebFileTask } from './webFileTask';

/**
 * Announces one file and sends its pieces on the channels that the service assigns. A channel is
 * always in one place: active (in flight, or before its retry), waiting, held, or ended.
 */
export class SliceUploader implements Uploader {
  /**
   * Kept for the whole upload, so that a switch to the backup address outlasts retries and new
   * keys.
   */
  private readonly line = new SliceLine();
  /**
   * Retry rounds since the last success, shared by the announcement and the channels.
   */
  private _error_retry = 0;
  private _pre_upload_info: PreUploadAnswer = {};
  private _is_announcing = false;
  private _retry_timer: ReturnType<typeof setTimeout> | undefined;
  /**
   * Set by the first channel that reports it, and kept until the last one is back.
   */
  private _is_key_expired = false;
  /** New keys in a row under which the service had no more of the file than before. */
  private _fruitless_keys = 0;
  /**
   * Bytes the service has: its own figure at the announcement, then raised with each piece.
   */
  private _acknowledged = 0;
  /** By channel: the bytes of its piece that have left. */
  private readonly loaded_map = new Map<number, number>();
  /** Failed pieces, until a channel is free or all have failed. */
  private readonly waiting: PieceAnswer[] = [];
  /** What was to be done while the task was not running. */
  private readonly holding: PieceAnswer[] = [];
  /**
   * Active channels. An instruction is counted before it reaches `uploadPiece`, which takes it off
   * again and adds the channels it names: an announcement with four channels goes from 1 to 0 to
   * 4.
   */
  private channel_count = 0;

  constructor(private readonly task: WebFileTask) {}

  /**
   * Starts, resumes and retries alike. Held instructions come first; a new announcement is made
   * only when no channel is active and none is under way, so a repeated call does no harm.
   */
  upload(): void {
    clearTimeout(this._retry_timer);
    if (this.holding.length > 0) {
      this.task.log('start holding');
      // The list is emptied before the work begins, because `uploadPiece` may put instructions
      // back into it.
      this.activate(this.holding.splice(0));
    } else if (this.channel_count === 0 && !this._is_announcing) {
      this._is_announcing = true;
      this.preUpload().then(
        (answer) => this.takePreUpload(answer),
        (failure: UploadFailure) => this.retryPreUpload(failure),
      );
    }
  }

  private async preUpload(): Promise<PreUploadAnswer> {
    try {
      const { req, blob: file } = this.task.beforePreUpload();
      const blob = file && (await blobFile(file, 0, this.task.getSize()));
      const command = { cmd: 247120, name: 'PreUpload', extReqHead: req.extReqHead };
      return await this.line.uploadRequest({ ...command, data: { req: req.reqData, blob } });
    } finally {
      // This runs before the handlers of the result, so a retry finds the way free.
      this._is_announcing = false;
    }
  }

  private takePreUpload(answer: PreUploadAnswer): void {
    this._error_retry = 0;
    // The answer is dropped. With no channel active and nothing held, the next `upload` announces
    // the file anew.
    if (!this.isRunning()) return this.task.log(`preUpload: but task has ${this.task.getState()}`);
    this._acknowledged = answer.uploaded_data_len ?? 0;
    // Compared with the previous announcement: more bytes at the service mean that the last key
    // was of use.
    if (this._acknowledged > (this._pre_upload_info.uploaded_data_len ?? 0)) {
      this._fruitless_keys = 0;
    }
    this._pre_upload_info = answer;
    this.loaded_map.clear();
    this.task.handlePreUploadDone(answer);
    // Otherwise the answer itself serves as the first instruction, since it has the same fields.
    if (answer.file_exist) this.task.changeState('done');
    else this.activate([answer]);
  }

  private retryPreUpload(failure: UploadFailure): void {
    if (!this.isRunning()) return;
    if (this._error_retry >= uploadConfig.retryCount || isFinal(failure)) {
      return this.fail('preUpload', failure);
    }
    this._retry_timer = this.retryLater(' preUpload', () => this.isRunning() && this.upload());
  }

  private activate(instructions: PieceAnswer[]): void {
    // All are counted before the first is carried out. Otherwise one that ends its channel could
    // find a count of 0 and fail the upload while others are still to come.
    this.channel_count += instructions.length;
    for (const instruction of instructions) this.uploadPiece(instruction);
  }

  /** Carries out the instruction of an active channel. */
  private uploadPiece(instruction: PieceAnswer): void {
    const { upload_state: state, channel, channel_list, ex } = instruction;
    this.channel_count -= 1;
    if (!this.isRunning()) return void this.holding.push(instruction);
    if (state === UploadState.COMPLETE) return this.task.changeState('done');
    if (state === UploadState.CHANNEL_ENDED) return this.endChannel();
    if (state !== UploadState.SEND) {
      return this.fail('UploadPiece', unexpected(engineCodes.unknownUploadState, state));
    }
    // A list wins over a single channel, and an empty list counts as none.
    const channels = channel_list ?? (channel ? [channel] : []);
    if (channels.length === 0) {
      const msg = '上传通道中断，没有上传的通道信息';
      return this.fail('UploadPiece', { ret: engineCodes.noChannel, msg });
    }
    // Counted before sending, so that a channel coming back early doesn't look like the last one.
    this.channel_count += channels.length;
    for (const each of channels) {
      this.doUploadPiece(each, ex).then(
        (answer) => this.takePiece(answer),
        (failure: UploadFailure) =>
          this.retryPiece({ upload_state: UploadState.SEND, channel: each, ex }, failure),
      );
    }
  }

  private async doUploadPiece(channel: Channel, ex: string | undefined): Promise<PieceAnswer> {
    // The last piece may be short: in a file of 1,200,000 bytes, offset 1,048,576 gives a piece of
    // 151,424 bytes.
    const end = Math.min(channel.offset + uploadConfig.fragmentSize, this.task.getSize());
    const blob = await blobFile(this.task.getFileNode().getRawFile()!, channel.offset, end);
    const answer = await this.line.uploadRequest({
      cmd: 247121,
      name: 'UploadPiece',
      data: { req: { upload_key: this._pre_upload_info.upload_key, channel, ex }, blob },
      // Capped at the piece's size, so that anything else the request carries isn't taken for
      // bytes of the file.
      uploadProgress: (sent) => this.count(channel, Math.min(sent, blob.size)),
    });
    // The piece moves from the bytes in flight to the acknowledged ones. Both changes come before
    // the progress is worked out, or it would be counted twice.
    this._acknowledged += blob.size;
    this.count(channel, 0);
    return answer;
  }

  /** Only the task's end brings the count to the file's size. */
  private count(channel: Channel, loaded: number): void {
    this.loaded_map.set(channel.id, loaded);
    // A piece that was in flight when the task was paused runs on, so its progress still counts.
    if (this.task.getState() !== 'process' && this.task.getState() !== 'pause') return;
    const sent = [...this.loaded_map.values()].reduce((sum, bytes) => sum + bytes);
    this.task.setProcessed(Math.min(this._acknowledged + sent, this.task.getSize() - 1));
  }

  private takePiece(answer: PieceAnswer): void {
    // Asked beforehand, because carrying out the answer can end the task.
    const wasRunning = this.isRunning();
    this._error_retry = 0;
    this.uploadPiece(answer);
    if (wasRunning) this.task.handleUploadPieceDone(answer);
    else this.task.log(`hodding:${JSON.stringify(answer)}`);
  }

  private retryPiece(piece: PieceAnswer, failure: UploadFailure): void {
    this.channel_count -= 1;
    // Kept without counting as an error, as the stop itself may have caused the failure.
    if (!this.isRunning()) return void this.holding.push(piece);
    if (failure.ret === engineCodes.keyExpired) {
      this.task.log(`error by 5min out of time, task.channel_count: ${this.channel_count}`);
      this._is_key_expired = true;
    }
    // Once the key has expired, a failed piece is dropped whatever its own failure was. The new
    // announcement tells where to go on.
    if (this._is_key_expired) return this.renewKey();
    this.waiting.push(piece);
    if (isFinal(failure) || this._error_retry >= uploadConfig.retryCount) {
      // Held, so that a later `upload` can send these pieces again without a new announcement.
      this.holding.push(...this.waiting.splice(0));
      return this.fail('UploadPiece', failure);
    }
    this.task.log(
      `go wait when request error:${failure.ret} , channel: ${this.channel_count}` +
        ` uploadData: ${JSON.stringify(piece, null, '\t')}`,
    );
    // While other channels are active the piece just waits: either one of them ends and takes it
    // over, or they fail too. With four channels, the fourth failure in a row starts a single
    // delay for all four.
    if (this.channel_count > 0) return;
    const pieces = this.waiting.splice(0).reverse();
    // Counted from now on and not from the end of the delay, so that an `upload` in between
    // doesn't announce the file again.
    this.channel_count = pieces.length;
    this.retryLater('UploadPiece', () => pieces.forEach((each) => this.uploadPiece(each)));
  }

  private endChannel(): void {
    if (this._is_key_expired) return this.renewKey();
    if (this.waiting.length > 0) {
      this.task.log(
        `upload next waiting channel, waiting count:${this.waiting.length}` +
          ` channel_count:${this.channel_count}`,
      );
      // Takes the piece that failed last; the ended channel's place goes to it.
      this.activate(this.waiting.splice(-1));
    } else if (this.channel_count === 0) {
      // Nothing is active or waiting, yet the service hasn't called the file complete.
      this.fail('UploadPiece', unexpected(engineCodes.channelsEnded, UploadState.CHANNEL_ENDED));
    }
  }

  /** Once the last channel of the old key is back; none of them is of any use to the new one. */
  private renewKey(): void {
    if (this.channel_count > 0) return;
    this._is_key_expired = false;
    this.waiting.length = 0;
    // Both lists belong to the old key. A held instruction left here would also make `upload`
    // resume it instead of announcing the file.
    this.holding.length = 0;
    // The count is compared before it is raised: with a `retryCount` of 3, three fruitless
    // renewals pass and the fourth fails.
    if (this._fruitless_keys++ >= uploadConfig.retryCount) {
      return this.fail('UploadPiece', { ret: engineCodes.keyExpired, msg: '' });
    }
    this.task.log('error by 5min out of time, retry check file');
    this.task.setProcessed(0);
    this.upload();
  }

  private retryLater(step: string, retry: () => unknown): ReturnType<typeof setTimeout> {
    this._error_retry += 1;
    this.task.log(`${step} retry: ${this._error_retry}`);
    this.task.setHasDoAuthTry(true);
    // The counter has already been raised, so the delays are 6, 12 and 24 seconds.
    return setTimeout(retry, 3000 * 2 ** this._error_retry);
  }

  private fail(step: string, failure: UploadFailure): void {
    this.task.log(`${step} error: ${failure.ret} ${failure.msg}`);
    this.task.setErrorInfo({ ...failure });
    this.task.changeState('error');
  }

  private isRunning(): boolean {
    return this.task.getState() === 'process';
  }
}

function unexpected(ret: number, state: number | undefined): UploadFailure {
  return { ret, msg: `分片上传失败，uploadState:${state}` };
}

/** The page never gets to read a file that was changed after it was chosen. */
function isFinal({ ret }: UploadFailure): boolean {
  return ret === engineCodes.scanReadFailed || !retMsgs.canRetry(ret);
}

/**
 * Names of the browser's read errors. The codes given here end the upload at once, while the one
 * for other names leaves room for a retry.
 */
const readErrors: Record<string, number | undefined> = {
  NotFoundError: engineCodes.pieceEmpty,
  NotReadableError: engineCodes.scanReadFailed,
};

/** Read before it is sent: a request with an unreadable file would look like a network failure. */
async function blobFile(file: File, start: number, end: number): Promise<Blob> {
  const bytes = await file
    .slice(start, end)
    .arrayBuffer()
    .catch(({ name }: Error) => {
      throw new TransportError(readErrors[name] ?? engineCodes.pieceUnreadable, '');
    });
  // The file has become shorter since it was chosen, and the slice was cut without an error.
  if (bytes.byteLength < end - start) throw new TransportError(engineCodes.pieceEmpty, '');
  return new Blob([bytes]);
}
