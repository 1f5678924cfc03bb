/*
 * Makes a group of request methods around the service it is given, which `createDiskService`
 * merges into one object with the other groups. Each method puts its options under the service's
 * field names and returns the promise of `service.send`. No head is passed, so a request goes out
 * for the space that the service has at the moment of the call.
 */
import type { DirItem, UploadFileItem } from '@protocol';
import type { BaseService } from './baseService';

/** Pictures of notes, online documents, and folders that collect files. */
export function documentRequests(service: BaseService) {
  return {
    notePreUpload(fileItem: UploadFileItem) {
      return service.send('NotePreUpload', { file: fileItem });
    },

    createDoc(options: { type: number; ppdirKey: string; pdirKey: string; fileName: string }) {
      return service.send('ZyvoDocNewEx', {
        type: options.type,
        ppdir_key: options.ppdirKey,
        pdir_key: options.pdirKey,
        filename: options.fileName,
      });
    },

    fetchDocKey(options: { pdirKey: string; fileId: string; shareType?: number }) {
      // `||` also replaces a `shareType` of 0, so both 0 and a missing one go out as 2.
      return service.send('ZyvoDocGetDocKey', {
        pdir_key: options.pdirKey,
        file_id: options.fileId,
        share_type: options.shareType || 2,
      });
    },

    addInbox({ dirItem }: { dirItem: DirItem }) {
      return service.send('ZyvoInboxAdd', { dir_item: dirItem });
    },

    fetchInboxInfo({ dirItem }: { dirItem: DirItem }) {
      return service.send('ZyvoInboxInfoGet', { dir_item: dirItem });
    },

    // Sends the same command as `modifyInboxCloseTime`, but without `expired_time`.
    modifyInboxAccessPolicy(options: { inboxKey: string; isCloseInbox: boolean }) {
      return service.send('ZyvoInboxAccessPolicySet', {
        inbox_key: options.inboxKey,
        is_close_inbox: options.isCloseInbox,
      });
    },

    /** `expired_time` in Unix seconds. */
    modifyInboxCloseTime(options: { inboxKey: string; expired_time: number }) {
      return service.send('ZyvoInboxAccessPolicySet', {
        inbox_key: options.inboxKey,
        expired_time: options.expired_time,
      });
    },
  };
}
