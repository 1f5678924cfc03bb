/*
 * Gives the listing code one pair of requests, whichever place the archive lies in. Without a
 * share key they go through the preview service; with one they go out as share requests whose
 * answers are unwrapped to the same shape. The caller first asks for the list, then passes the
 * task's id to `progress`.
 */
import type { ArchiveListRsp, ArchiveProgressRsp } from '@protocol';
import { bussType } from '@shared/base/businessTypes';
import { cookie } from '@shared/base/cookie';
import type { FileNode } from '@shared/model/fileNode';
import { namespace } from '@shared/requests/filePreviewService';
import { request } from '@shared/requests/request';

export interface ListingRequests {
  list(): Promise<ArchiveListRsp>;
  progress(taskId?: string): Promise<ArchiveProgressRsp>;
}

/** For an archive of the own drive or, with its key, of a share link. */
export function listingRequests(archive: FileNode, shareKey?: string): ListingRequests {
  if (shareKey) return sharedListingRequests(archive, shareKey);
  const service = namespace('PERSON');
  const file = { pdirKey: archive.getPdirKey(), fileId: archive.getId() };
  return {
    list: () => service.fetchCompressPreviewInfo(file),
    progress: (taskId) => service.queryCompressProgress({ ...file, taskId }),
  };
}

function sharedListingRequests(archive: FileNode, share_key: string): ListingRequests {
  // The link's password is read once, when the pair is made, and goes with both requests.
  const share = { share_key, pwd: cookie.get('sharepwd') ?? '' };
  const file = { pdir_key: archive.getPdirKey(), file_id: archive.getId() };
  return {
    async list() {
      const answer = await request.webapp({
        name: 'ZyvoShareCompressedFileListGet',
        extReqHead: { buss_type: bussType.PERSON },
        data: {
          ...share,
          file_preview_compressed_file_list_get_msgreq: { ...file, file_owner: 0 },
        },
      });
      // An answer without the inner record becomes an empty one, which `useArchiveListing` takes
      // as no list yet and starts polling.
      return answer.file_preview_compressed_file_list_get_msgrsp ?? {};
    },
    async progress(task_id) {
      const answer = await request.webapp({
        name: 'ZyvoShareCompressedFileProgressQuery',
        data: {
          ...share,
          file_preview_compressed_file_progress_query_msgreq: { ...file, task_id },
        },
      });
      // Empty here means progress 0 and no entries, so the caller keeps asking.
      return answer.file_preview_compressed_file_progress_query_msgrsp ?? {};
    },
  };
}
