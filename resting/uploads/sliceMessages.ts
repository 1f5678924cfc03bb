import type { UploadRsp } from '@protocol';

export const UploadState = { SEND: 1, COMPLETE: 2, CHANNEL_ENDED: 3 } as const;

/** It goes back to the service as it came. */
export interface Channel {
  id: number;
  offset: number;
}

/** Says what is to be sent next. */
export interface PieceAnswer {
  upload_state?: number;
  channel?: Channel;
  channel_list?: Channel[];
  ex?: string;
}

export interface PreUploadAnswer extends PieceAnswer {
  file_exist?: boolean;
  /** Whoever has it can write to the upload: it belongs in no log. */
  upload_key?: string;
  uploaded_data_len?: number;
  common_upload_rsp?: UploadRsp;
}

export interface UploadFailure {
  ret: number;
  msg: string;
}
