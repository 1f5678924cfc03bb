/*
 * Turns a page's upload request into the ordinary command for its destination, run through the
 * `RunCommand` it is given. `announcedFile` picks the record that names the file, and `announce`
 * encodes the command, runs it and decodes the answer.
 */
import {
  decodeAnswer,
  encodeRequest,
  resultCodes,
  type CommandMessages,
  type CommandName,
  type ExtReqHead,
  type UploadFileItem,
  type UploadRsp,
} from '@protocol';
import { Refusal } from '@service/refusal';

/** It has exactly one of the records that name the file and its place. */
export interface PreUploadRequest {
  channel_count?: number;
  block_info_list?: { sha?: string }[];
  common_upload_req?: UploadFileItem;
  safe_box_upload_req?: UploadFileItem;
  share_dir_upload_req?: UploadFileItem;
  note_pre_upload_req?: UploadFileItem;
}

export type RunCommand = (name: CommandName, body: Uint8Array) => Promise<Uint8Array[]>;

export function announcedFile(request: PreUploadRequest): UploadFileItem {
  const file =
    request.note_pre_upload_req ??
    request.share_dir_upload_req ??
    request.safe_box_upload_req ??
    request.common_upload_req;
  if (!file) throw new Refusal(resultCodes.badRequest);
  return file;
}

/** Announces the file by its destination's ordinary command, and so under all of its rules. */
export async function announce(
  run: RunCommand,
  request: PreUploadRequest,
  file_sha: string | undefined,
  head: ExtReqHead | undefined,
): Promise<UploadRsp> {
  async function ask<Name extends CommandName>(name: Name, body: CommandMessages[Name]['request']) {
    let bytes: Uint8Array;
    try {
      // A page can send any JSON here, such as an object for `file_size`. What can't be encoded is
      // refused as a bad request and doesn't surface as a fault.
      bytes = encodeRequest(name, body, head);
    } catch {
      throw new Refusal(resultCodes.badRequest);
    }
    return decodeAnswer(name, Buffer.concat(await run(name, bytes)));
  }
  // The caller's `file_sha` replaces the one in the record, even when it is undefined.
  const file = { ...announcedFile(request), file_sha };
  // The note's command wraps the file and its answer in `file`; the other two take and give it
  // bare.
  if (request.note_pre_upload_req) return (await ask('NotePreUpload', { file })).file ?? {};
  return ask(request.share_dir_upload_req ? 'ShareDirFileUpload' : 'DiskFileUpload', file);
}
