import { Library } from '@base/fileKinds';
import type { SdkError } from '@bridge';
import type { PicGroup as ListedGroup } from '@protocol';
import { FileNode } from '@shared/model/fileNode';
import { store } from '@core/store';
import { flatView, libraryOptions, librarySource, type ViewState } from '../recipe';

export interface PicGroup extends ListedGroup {
  group_id: number;
  group_name: string;
  total_count: number;
}

export interface PhotoState extends ViewState {
  /** What is shown: all pictures, the tiles of the groups, or the pictures of `curGroup`. */
  cate: 'all' | 'groupList' | 'group';
  allRootNode: FileNode;
  groupList: PicGroup[];
  isGroupListLoading: boolean;
  /** Why there are no tiles. */
  groupListFailure: SdkError | undefined;
  /** By group id; each holds what is listed of that group. */
  groupRootNodes: Record<number, FileNode>;
  /** The group that is open, or whose cover is being chosen. */
  curGroup: PicGroup | undefined;
  /** The list that the next page goes to. */
  curCateNode: FileNode;
}

/** Holds every picture that is in no other group; it can be neither renamed nor deleted. */
export const FIXED_GROUP = 1;

export const view = flatView<PhotoState>({
  alias: 'photo',
  ...libraryOptions,
  shown: ({ curCateNode }) => curCateNode,
  source({ curCateNode, allRootNode, curGroup }, order) {
    const groupId = curCateNode === allRootNode ? 0 : curGroup?.group_id;
    return librarySource({ libId: Library.pictures, groupId }, order);
  },
  forgotten: () => store.commit('photo/forgetCovers'),
});

export function photoState(): PhotoState {
  const allRootNode = new FileNode({ dir_key: '__all_photo__', dir_name: 'all_photo' });
  return {
    ...view.state(),
    cate: 'all',
    allRootNode,
    groupList: [],
    isGroupListLoading: true,
    groupListFailure: undefined,
    groupRootNodes: {},
    curGroup: undefined,
    curCateNode: allRootNode,
  };
}

export function toPicGroup(listed: ListedGroup): PicGroup {
  return { group_id: 0, group_name: '', total_count: 0, ...listed };
}

/** Empty for a group without a cover. */
export function coverAddress({ file_item }: PicGroup, size: number): string {
  return file_item ? new FileNode(file_item).getThumbUrl(size) : '';
}
