/*
 * Binds the requests of one shared group to an `owner` fixed when the space is made. Lists and
 * changes go through the share service, while the current path comes from the disk service by the
 * folder's key alone. `path`, `listFolders`, `move` and `copy` are left out, so callers must check
 * for them.
 */
import { mapAnswers } from '../requests/answers';
import { namespace as diskServices } from '../requests/diskServices';
import type { GroupOwner } from '../requests/shareService';
import { namespace as shareServices } from '../requests/shareServices';
import { renaming } from './renaming';
import type { Space } from './space';

/** One shared group. The service doesn't move its items. */
export function groupSpace(owner: GroupOwner): Space {
  const groups = shareServices('PERSON');
  return {
    home: { alias: 'sharedir', path: '/disk/sharedir', name: '共享组' },
    hasRecycleBin: false,
    showsInRecent: true,
    uploadContext: { category: 'sharedir', extraInfo: { owner } },
    downloadContext: { sharedir: true, owner },
    addressContext: () => ({ sharedir: true, owner }),

    // The owner travels inside `loadParams` here; the changes below carry it beside their other
    // fields.
    list: (folder, loadParams) =>
      mapAnswers(
        groups.fetchShareDirFileList({ ...folder, loadParams: { ...loadParams, owner } }),
        ({ disk_dir_batch_list_msg_rsp: batch, server_version }) => ({
          ...batch!.dir_list![0]!,
          // An older service gives an empty one.
          state: server_version || undefined,
        }),
      ),
    currentPath: async (dirKey) =>
      (await diskServices('PERSON').fetchCurrentDirPath({ dirKey })).items ?? [],
    createDir({ dirKey, pdirKey }, dirName, merge) {
      const place = { pdirKey: dirKey, ppdirKey: pdirKey };
      return groups.createShareDirSubDir({ ...place, dirName, owner, isNew: !merge });
    },
    // Folders go out in the `file` form too: a folder `d` has `d` as both `fileId` and `dirKey`,
    // with `modifyType` 1.
    rename: (node, from, to) =>
      groups.renameShareDirFile({
        ...renaming(node, from, to).file,
        dirKey: node.getId(),
        modifyType: node.isDir() ? 1 : 0,
        owner,
      }),
    remove: (fileNodes) => groups.removeShareDirFile({ fileNodes, owner }),
  };
}
