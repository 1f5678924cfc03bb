import type { SdkError } from '@bridge';
import type { FileItem } from '@protocol';
import type { FileNode } from '@shared/model/fileNode';
import { unasked } from '@shared/requests/asked';
import { choose } from '@shared/requests/choose';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { tellFailure, zvToast } from '@shared/ui';
import { FIXED_GROUP, toPicGroup, view, type PhotoState, type PicGroup } from './photoState';

type Context = { state: PhotoState };

const service = () => diskServices('PERSON');
let latestListing = 0;

/** The list of the picture groups and its changes. A change answers whether it was made. */
export const groupActions = {
  loadGroups,

  submitGroup: ({ state }: Context, groupName: string) =>
    change(state, '添加成功', async () => {
      const group = toPicGroup(await service().createPhotoGroup({ groupName }));
      forgetGroup(state, group.group_id);
      state.groupList.unshift(group);
    }),

  renameGroup: ({ state }: Context, wish: { group: PicGroup; dst_group_name: string }) =>
    change(state, '分组重命名成功', async () => {
      const { group_id: groupId, group_name: srcGroupName } = wish.group;
      await service().renamePhotoGroup({
        groupId,
        srcGroupName,
        dstGroupName: wish.dst_group_name,
      });
      listed(state, wish.group).group_name = wish.dst_group_name;
    }),

  removeGroup: ({ state }: Context, { group_id, group_name }: PicGroup) =>
    change(state, '删除分组成功', async () => {
      await service().deletePhotoGroup({ groupId: group_id, groupName: group_name });
      forgetGroup(state, group_id);
      // The fixed group has taken its pictures.
      forgetPictures(state, FIXED_GROUP);
      void loadGroups({ state });
    }),

  setCover: ({ state }: Context, picture: FileNode) =>
    change(state, '设置封面成功', async () => {
      const group = state.curGroup!;
      const [pdirKey, fileId] = [picture.getPdirKey(), picture.getId()];
      await choose<string | undefined>({
        of: `cover ${group.group_id}`,
        from: undefined,
        to: fileId,
        show() {},
        send: () => service().setPhotoGroupCover({ groupId: group.group_id, pdirKey, fileId }),
      });
      listed(state, group).file_item = coverOf(picture);
    }),

  async changeGroup(
    { state }: Context,
    { selectedList, selectedGroup }: { selectedList: FileNode[]; selectedGroup: PicGroup },
  ): Promise<boolean> {
    const source = state.curCateNode;
    const [srcGroupId, dstGroupId] = [state.curGroup!.group_id, selectedGroup.group_id];
    if (srcGroupId === dstGroupId) {
      zvToast.error('选择了相同的分组');
      return false;
    }
    return change(state, '更改分组成功', async () => {
      await service().movePhotoToGroup({ srcGroupId, dstGroupId, items: selectedList.map(itemOf) });
      source.removeNodes(selectedList);
      forgetPictures(state, dstGroupId);
      listed(state, selectedGroup).file_item ??= coverOf(selectedList.at(-1)!);
    });
  },
};

/** Only the latest listing counts. */
async function loadGroups({ state }: Context, isAsked = true): Promise<void> {
  const listing = ++latestListing;
  state.isGroupListLoading = true;
  state.groupListFailure = undefined;
  try {
    const { groups = [] } = await unasked(() => service().fetchPhotoGroups());
    if (listing !== latestListing) return;
    state.groupList = groups.map(toPicGroup);
    state.isGroupListLoading = false;
    const open = state.groupList.find(({ group_id }) => group_id === state.curGroup?.group_id);
    if (open) state.curGroup = open;
    // Deleted elsewhere; the fixed group has taken its pictures.
    else if (state.cate === 'group') state.cate = 'groupList';
  } catch (error) {
    if (listing !== latestListing) return;
    // The tiles that are there stay.
    state.isGroupListLoading = false;
    if (state.groupList.length === 0) state.groupListFailure = error as SdkError;
    if (isAsked) tellFailure(error);
  }
}

async function change(
  state: PhotoState,
  success: string,
  make: () => Promise<void>,
): Promise<boolean> {
  const listingBefore = state.isGroupListLoading ? latestListing : undefined;
  try {
    await make();
  } catch (error) {
    tellFailure(error);
    // Another machine may have made, renamed or deleted groups.
    void loadGroups({ state }, false);
    void view.actions.catchUp({ state });
    return false;
  }
  // A listing that left before the change would undo it on the tiles.
  const isOutdated = state.isGroupListLoading && listingBefore === latestListing;
  if (isOutdated) void loadGroups({ state });
  zvToast.ok(success);
  return true;
}

/** The group's record in the list, which a listing may have replaced meanwhile. */
function listed(state: PhotoState, group: PicGroup): PicGroup {
  return state.groupList.find(({ group_id }) => group_id === group.group_id) ?? group;
}

/** A deleted one, or a new one that a listing has brought before the answer to its maker. */
function forgetGroup(state: PhotoState, groupId: number): void {
  state.groupList = state.groupList.filter(({ group_id }) => group_id !== groupId);
  forgetPictures(state, groupId);
}

/** They are listed anew, at once when the group is open. */
function forgetPictures(state: PhotoState, groupId: number): void {
  const pictures = state.groupRootNodes[groupId];
  if (!pictures) return;
  view.forget(pictures);
  if (state.cate === 'group' && pictures === state.curCateNode)
    void view.actions.loadFiles({ state });
}

function itemOf(picture: FileNode): FileItem {
  return { pdir_key: picture.getPdirKey(), file_id: picture.getId(), filename: picture.getName() };
}

function coverOf(picture: FileNode): FileItem {
  return { ...itemOf(picture), ext_info: picture.getExtInfo() };
}
