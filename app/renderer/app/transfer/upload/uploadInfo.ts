import type { UploadInfo } from '@bridge';
import type { NoteUploadRsp, UploadRsp } from '@protocol';

const DefaultUploadChannel = 4;
const DefaultUploadExtChannel = 1;

/** The service's answer to a pre-upload, as the engine takes it. */
export interface FileUploadInfo extends UploadInfo {
  filename?: string;
  fileId?: string;
  fileCtime?: number;
  fileMtime?: number;
  fileVersion?: number;
  /** The folder in which it lies or will lie. */
  folderKey?: string;
  /** The service holds the content already. */
  fileExist: boolean;
  /** When the service gave this answer. */
  answered: number;
}

export function toUploadInfo(
  answer: UploadRsp | undefined,
  fileSha1: string[],
  hashedBlockSize: number,
): FileUploadInfo {
  if (!answer?.check_key && !answer?.file_exist) throw new Error('文件预上传错误');
  return {
    ...fileFacts(answer),
    fileExist: Boolean(answer.file_exist),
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

/** What the service says of the file itself. */
export function fileFacts(answer: UploadRsp) {
  return {
    filename: answer.filename,
    fileId: answer.file_id,
    fileCtime: answer.file_ctime,
    fileMtime: answer.file_mtime,
    fileVersion: answer.file_version,
    folderKey: answer.pdir_key,
  };
}

/** The answer for a note's picture in the form of all others. */
export function fromNoteAnswer(answer: NoteUploadRsp = {}): UploadRsp {
  return { ...answer, ...answer.fileitem, file_exist: answer.fast_flag };
}
