/*
 * Builds the calls for category libraries and picture groups on top of a given service. Pages come
 * from the SDK's disk part, except for a document group other than 0, which is asked of the
 * service; hence the two shapes in `LibraryPage`. The calls for picture groups only rename their
 * options and send one command each.
 */
import type { LibraryRecord, LoadParams, SdkReadbale } from '@bridge';
import type { FileItem, LibNewPageListGetMsgRsp } from '@protocol';
import { unwrapped } from './answers';
import type { BaseService } from './baseService';

/** A document group with the extensions that belong to it; group 0 is all documents. */
export interface SuffixGroup {
  /**
   * Also picks the source of a document page: 0 leads to the SDK, any other number to the service.
   */
  groupId: number;
  suffixList?: string[];
}

/** Cut by the local database or by the service. */
export type LibraryPage = LibraryRecord | LibNewPageListGetMsgRsp;

const DOCUMENTS = 1;

/** The category libraries and the picture groups. */
export function libraryRequests(service: BaseService) {
  return {
    /** One page of a library: 1 documents, 2 pictures, 3 music, 4 videos. May answer twice. */
    fetchLibNewPageList(options: {
      libId: number;
      suffixList?: SuffixGroup;
      groupId?: number;
      loadParams: LoadParams;
    }): SdkReadbale<LibraryPage> {
      const { libId, suffixList: group, loadParams } = options;
      // Library 1 with group 3 goes to the service; library 1 with group 0 or no group, and every
      // other library, goes on to the SDK. The command gets `localVersion` and `count` but neither
      // `start` nor the extensions.
      if (libId === DOCUMENTS && group?.groupId) {
        return service.send('LibNewPageListGet', {
          lib_id: libId,
          local_version: loadParams.localVersion,
          change_mark: '',
          count: loadParams.count,
          group_id: group.groupId,
          sort_type: loadParams.sortField,
          is_desc_order: loadParams.sortReverse,
        });
      }
      // The group's own id wins over `options.groupId`: 3 and 5 give 3, 0 and 5 give 5, and with
      // neither it is 0.
      const groupId = group?.groupId || options.groupId || 0;
      return unwrapped(service.disk().fetchLibFileList(libId, groupId, group ?? {}, loadParams));
    },

    // Takes no extensions, so even a document group is read through the SDK here.
    fetchLibPageList(options: {
      libId: number;
      groupId?: number;
      loadParams: LoadParams;
    }): SdkReadbale<LibraryPage> {
      const { libId, groupId, loadParams } = options;
      return unwrapped(service.disk().fetchLibFileList(libId, groupId || 0, {}, loadParams));
    },

    fetchPhotoGroups() {
      return service.send('LibGetPicGroup');
    },

    createPhotoGroup({ groupName }: { groupName: string }) {
      return service.send('LibCreatePicGroup', { group_name: groupName });
    },

    // The old name goes along with the id, so the caller has to know both.
    renamePhotoGroup(options: { groupId: number; srcGroupName: string; dstGroupName: string }) {
      return service.send('LibModPicGroup', {
        group_id: options.groupId,
        src_group_name: options.srcGroupName,
        dst_group_name: options.dstGroupName,
      });
    },

    deletePhotoGroup({ groupId, groupName }: { groupId: number; groupName: string }) {
      return service.send('LibDeletePicGroup', {
        group_id: groupId,
        group_name: groupName,
      });
    },

    setPhotoGroupCover(options: { groupId: number; pdirKey: string; fileId: string }) {
      return service.send('LibSetGroupCover', {
        group_id: options.groupId,
        pdir_key: options.pdirKey,
        file_id: options.fileId,
      });
    },

    // `items` are sent as given, so they must already be records of the protocol and not nodes.
    movePhotoToGroup(options: { srcGroupId: number; dstGroupId: number; items: FileItem[] }) {
      return service.send('LibBatchMovePicToGroup', {
        src_group_id: options.srcGroupId,
        dst_group_id: options.dstGroupId,
        items: options.items,
      });
    },
  };
}
