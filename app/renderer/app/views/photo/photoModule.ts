import type { SdkError } from '@bridge';
import { report } from '@shared/base/report';
import { FileNode } from '@shared/model/fileNode';
import { defineModule } from '@core/defineModule';
import { groupActions } from './groupActions';
import { photoState, view, type PhotoState, type PicGroup } from './photoState';

declare module '@core/store' {
  interface ViewModules {
    photo: typeof photoModule;
  }
}

/** The pictures of all folders, all together or group by group. */
export const photoModule = defineModule({
  state: photoState,
  getters: {
    ...view.getters,
    failure: (state: PhotoState): SdkError | undefined =>
      state.cate === 'groupList' ? state.groupListFailure : view.getters.failure(state),
    /** The list that the cover is chosen from could not be read. */
    hasListFailed: (state: PhotoState): boolean => Boolean(view.getters.failure(state)),
  },
  mutations: {
    ...view.mutations,
    /** They come back with the next listing of the groups. */
    forgetCovers({ groupList }) {
      for (const group of groupList) group.file_item = undefined;
    },
  },
  actions: {
    ...view.actions,
    ...groupActions,
    switchTab({ state }, cate: 'all' | 'groupList'): Promise<void> {
      state.cate = cate;
      if (cate === 'groupList') return groupActions.loadGroups({ state });
      state.curCateNode = state.allRootNode;
      return view.actions.loadFiles({ state });
    },
    openGroup({ state }, group: PicGroup): Promise<void> {
      state.cate = 'group';
      return loadGroupAllFiles({ state }, group);
    },
    loadGroupAllFiles,
    /** The view comes up, or files have changed elsewhere. */
    loadFiles: ({ state }): Promise<void> =>
      state.cate === 'groupList'
        ? groupActions.loadGroups({ state })
        : view.actions.loadFiles({ state }),
    async catchUp({ state }): Promise<void> {
      if (state.cate !== 'all' && !state.isGroupListLoading) {
        await groupActions.loadGroups({ state }, false);
      }
      if (state.cate !== 'groupList') await view.actions.catchUp({ state });
    },
    retryLoad: ({ state }): Promise<void> =>
      state.cate === 'groupList'
        ? groupActions.loadGroups({ state })
        : view.actions.retryLoad({ state }),
    /** For the list that the cover is chosen from. */
    retryList: view.actions.retryLoad,
    refresh({ state }): Promise<void> {
      if (state.cate !== 'groupList') return view.actions.refresh({ state });
      report.hot('ctxmenu_refresh');
      state.groupList = [];
      return groupActions.loadGroups({ state });
    },
  },
});

/** Makes the group's pictures the current list, without showing them. */
function loadGroupAllFiles({ state }: { state: PhotoState }, group: PicGroup): Promise<void> {
  state.curGroup = group;
  state.curCateNode = state.groupRootNodes[group.group_id] ??= new FileNode({
    dir_key: '__photo_group__',
    dir_name: 'photo_group',
  });
  return view.actions.loadFiles({ state });
}
