import type { Place } from '@core/place';
import { store } from '@core/store';
import { FileNode } from '@shared/model/fileNode';
import { groupOf } from '@shared/model/shareDirNode';

/** The top of the drive, as a tree of its own. */
export function newDriveRoot(): FileNode {
  const { main_dir_key, root_dir_key } = store.state.userInfo;
  return new FileNode({
    dir_key: main_dir_key ?? '',
    pdir_key: root_dir_key ?? '',
    dir_name: '全部',
  });
}

/** False, with a notice, while the user's full drive must be cleaned up first. Teams have their own space. */
export function mayUpload(place?: Place): boolean {
  if (place?.team) return true;
  if (store.state.userInfo.space_clean_info?.user_status !== 1) return true;
  void store.dispatch('userInfo/showSpaceDialog', { isShow: true, isFromActionForbidden: true });
  return false;
}

/** In a team only those who may add to a folder, and nobody to the top; nor does the list of groups. */
export function takesItems(folder: FileNode, { mod }: Place): boolean {
  if (mod === 'sharedir') return Boolean(groupOf(folder));
  return !folder.isBelongTeam() || (!folder.isRoot() && folder.hasTeamAuth('UPLOAD'));
}
