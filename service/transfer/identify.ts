import type { DiskFileUploadMsgReq } from '@protocol';
import { may } from '../commands/access';
import type { CommandContext } from '../commands/command';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import { newKey } from '../store/keys';
import type { AccessKeys } from './accessKeys';

export interface UploadIdentity {
  /** The unfinished upload is known by it. */
  sender: string;
  /** What a new file will have for a key. */
  key: string;
  /** What the upload has made already, though its sender may not have heard of that. */
  arrived?: DriveFile;
}

/** Tells an upload that is announced again from another one of the same name and content. */
export function identify(
  context: CommandContext,
  keys: AccessKeys,
  request: DiskFileUploadMsgReq,
  { folder, name, sha }: { folder: Folder; name: string; sha: string },
): UploadIdentity {
  const { files, uploads } = context.store;
  const { upload_id, file_id = '', pdir_key, filename, file_exist_option } = request;
  const { uin } = context.account;
  const sender = keys.ofUpload([uin, upload_id || file_id, pdir_key, filename, sha]);
  if (upload_id) return { sender, key: sender, arrived: files.byKey(sender) };
  // Pages and other clients: their marks are no ids, and without an option the file may be there by its name.
  const mayBeThere = !file_exist_option && may(context, 'read', folder);
  const known =
    files.byKey(file_id) ?? (mayBeThere ? uploads.arrived(folder, name, sha) : undefined);
  const isSame = known?.folder === folder.id && known.sha === sha;
  return { sender, key: newKey(), arrived: isSame ? known : undefined };
}
