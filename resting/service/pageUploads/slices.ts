/*
 * Takes in a page's files, whole with the announcement or piece by piece after it. `preUpload`
 * announces the file and, unless it exists or is complete already, hands out channels with their
 * first offsets, an upload key and a name for the round. The page sends both strings back with
 * each piece, and `uploadPiece` works out from them where the channel goes on. Bytes from either
 * way pass through `take`, which turns the road's codes into refusals.
 */
import { hash } from 'node:crypto';
import { resultCodes, type ExtReqHead } from '@protocol';
import { Refusal } from '@service/refusal';
import type { Store } from '@service/store';
import { newKey } from '@service/store/keys';
import type { UploadRoad } from '@service/transfer/uploadRoad';
import { announce, announcedFile, type PreUploadRequest, type RunCommand } from './announce';

const PIECE = 512 * 1024;
/**
 * `uploadPiece` accepts just the digits 1 to 4 in `ex`, so the two must change together.
 */
const MOST_CHANNELS = 4;
const [SEND, COMPLETE, CHANNEL_ENDED] = [1, 2, 3];

export interface PieceRequest {
  /** The user's number and the key of the upload road. */
  upload_key?: string;
  channel?: { id?: number; offset?: number };
  /** The number of channels, and a name for this round of them. */
  ex?: string;
}

/** Files that come in pieces. The channels take turns: each sends every n-th piece. */
export class Slices {
  /** By round: the one channel that is told of the file's end, also when it asks again. */
  private readonly lastChannels = new Map<string, { id: unknown; checkKey: string; uin: number }>();

  constructor(
    private readonly store: Store,
    private readonly road: UploadRoad,
  ) {}

  async preUpload(
    { uin, run, head }: { uin: number; run: RunCommand; head?: ExtReqHead },
    request: PreUploadRequest,
    content: Buffer,
  ): Promise<object> {
    const { file_size, file_sha } = announcedFile(request);
    const size = Number(file_size ?? 0);
    // The announcement carries either no bytes or the whole file; an empty file counts as whole at
    // once.
    if (content.length > 0 && content.length !== size) {
      throw new Refusal(resultCodes.uploadMismatch);
    }
    const isWhole = content.length === size;
    const blocks = Array.isArray(request.block_info_list) ? request.block_info_list : [];
    const sha = isWhole ? hash('sha1', content) : (blocks.at(-1)?.sha ?? file_sha);
    const { check_key: checkKey = '', ...common_upload_rsp } = await announce(
      run,
      request,
      sha,
      head,
    );
    if (common_upload_rsp.file_exist) {
      return { file_exist: true, upload_state: COMPLETE, common_upload_rsp };
    }
    const processed = await this.take(checkKey, uin, 0, content);
    if (processed === size) return { file_exist: false, upload_state: COMPLETE, common_upload_rsp };
    // Goes back to the start of a piece: 1,300,000 bytes processed give 1,048,576. Of a file of
    // 2,000,000 bytes two pieces are then left, so four wanted channels become two, at 1,048,576
    // and 1,572,864.
    const start = processed - (processed % PIECE);
    // A missing or unreadable count is NaN here and ends as 1.
    const wanted = Math.max(1, Math.trunc(Number(request.channel_count)) || 1);
    const length = Math.min(wanted, MOST_CHANNELS, Math.ceil((size - start) / PIECE));
    return {
      file_exist: false,
      upload_state: SEND,
      channel_list: Array.from({ length }, (_, id) => ({ id, offset: start + id * PIECE })),
      upload_key: `${uin}.${checkKey}`,
      ex: `${length}.${newKey()}`,
      uploaded_data_len: start,
      common_upload_rsp,
    };
  }

  /** The key is all the proof that a piece needs. */
  async uploadPiece({ upload_key, channel, ex }: PieceRequest, piece: Buffer): Promise<object> {
    const [user, checkKey = ''] = String(upload_key).split('.');
    // `round` is the whole of `ex` and `channels` its leading digit; without a match both are
    // undefined and the piece is refused.
    const [round, channels] = /^([1-4])\.[\w-]{1,64}$/.exec(String(ex)) ?? [];
    const { id, offset = 0 } = channel ?? {};
    if (!round || !Number.isSafeInteger(offset) || offset < 0 || piece.length > PIECE) {
      throw new Refusal(resultCodes.badRequest);
    }
    const uin = Number(user);
    // An upload that isn't found has size 0, so the count from `take` isn't below it and the call
    // goes on to the end-of-file answer.
    const size = this.store.uploads.find(checkKey)?.size ?? 0;
    if ((await this.take(checkKey, uin, offset, piece)) < size) {
      // With three channels the one at 0 goes on at 1,572,864, past the pieces of the other two.
      // It may end here while others still send.
      const next = offset + Number(channels) * PIECE;
      if (next >= size) return { upload_state: CHANNEL_ENDED, ex };
      return { upload_state: SEND, channel: { id, offset: next }, ex };
    }
    // No await stands between look-up and entry, so of channels that finish together just the
    // first is told `COMPLETE`.
    const last = this.lastChannels.get(round) ?? { id: Number(id), checkKey, uin };
    this.lastChannels.set(round, last);
    return { upload_state: last.id === Number(id) ? COMPLETE : CHANNEL_ENDED, ex };
  }

  tidy(): void {
    // An entry stays as long as the store knows the finished upload; without this the map would
    // keep one for each finished round.
    for (const [round, { checkKey, uin }] of this.lastChannels) {
      const isForgotten = this.store.uploads.finished(checkKey, uin) === undefined;
      if (isForgotten) this.lastChannels.delete(round);
    }
  }

  private async take(checkKey: string, uin: number, offset: number, bytes: Buffer) {
    const { processed, retcode } = await this.road.take(checkKey, uin, offset, bytes);
    if (retcode === resultCodes.uploadGone) throw new Refusal(resultCodes.pageUploadGone);
    if (retcode !== resultCodes.done) throw Refusal.again({ retcode });
    return processed;
  }
}
