import type { UploadInfo } from '@bridge';
import type { NoteUploadRsp, UploadRsp } from '@protocol';

const DefaultUploadChannel = 4;
const DefaultUploadExtChannel = 1;

/** The service's answer to a pre-upload, also in the words of the engine. */
export interface FileUploadInfo extends UploadInfo, UploadRsp {
  /** When the service gave it. */
  answered: number;
}

export function toUploadInfo(
  answer: UploadRsp | undefined,
  fileSha1: string[],
  hashedBlockSize: number,
): FileUploadInfo {
  if (!answer?.check_key && !answer?.file_exist) throw new Error('文件预上传错误');
  return {
    ...answer,
    answered: Date.now(),
    fileSha1,
    checkKey: answer.check_key ?? '',
    serverName: answer.server_name,
    serverPort: answer.server_port ?? 0,
    serverIp: answer.inside_upload_ip ?? '',
    channelCount: answer.channel_count || DefaultUploadChannel,
    extChannelCount: answer.ext_channel_count || DefaultUploadExtChannel,
    blockSize: answer.block_size || hashedBlockSize,
    uploadEx: answer.upload_ext_info,
  };
}

/** The answer for a note's picture in the form of all others. */
export function fromNoteAnswer(answer: NoteUploadRsp = {}): UploadRsp {
  return { ...answer, ...answer.fileitem, file_exist: answer.fast_flag };
}
