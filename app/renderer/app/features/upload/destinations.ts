import { store } from '@core/store';
import { FileNode } from '@shared/model/fileNode';

const VIEWS_WITH_FOLDERS = ['disk', 'safebox', 'sharedir', 'teamFile'];

/** The open folder of a view that takes uploads itself. */
export function openFolderOf(mod: string): FileNode | undefined {
  if (!VIEWS_WITH_FOLDERS.includes(mod)) return undefined;
  return store.view(mod).openFolder();
}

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
export function mayUpload(mod = ''): boolean {
  if (mod.startsWith('team')) return true;
  if (store.state.userInfo.space_clean_info?.user_status !== 1) return true;
  void store.dispatch('userInfo/showSpaceDialog', { isShow: true, isFromActionForbidden: true });
  return false;
}
