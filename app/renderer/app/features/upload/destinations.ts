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

/** In a team only those who may add to a folder, and nobody to the top; nor does the list of groups. */
export function takesItems(folder: FileNode, { mod }: Place): boolean {
  if (mod === 'sharedir') return Boolean(groupOf(folder));
  return !folder.isBelongTeam() || (!folder.isRoot() && folder.hasTeamAuth('UPLOAD'));
}
