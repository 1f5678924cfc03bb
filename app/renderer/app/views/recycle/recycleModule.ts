/*
 * Holds the store module of the recycle bin: one root node whose children are the listed items,
 * and the listing that fills it page by page. Restoring and deleting for ever first ask the
 * service and then take off the list only the nodes that it reports as done, so whatever failed
 * stays visible. Clearing the whole bin goes by the state of the last listing and lists the bin
 * anew afterwards. Deleting and clearing also have the user's space figures loaded again.
 */
import type { SdkError } from '@bridge';
import { namespace } from '@shared/base/console';
import { report } from '@shared/base/report';
import type { FileNode } from '@shared/model/fileNode';
import { RecycleNode } from '@shared/model/recycleNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { tellFailure, zvConfirm, zvToast, type Position } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { catchUp } from '@core/listing';
import { store } from '@core/store';
import { countText } from '@operations/remove/removalQuestion';
import { tellOfRestore } from '@operations/runBatch';
import { activatedAs, binListing, deleteForEver, showAreaMenu } from '../recipe';
import { restoreNodes } from './restoreNodes';

/**
 * Gives `store.state.recycle` its type; the module itself is added to the store elsewhere, when
 * the view is imported.
 */
declare module '@core/store' {
  interface ViewModules {
    recycle: typeof recycleModule;
  }
}

const logger = namespace('recycle');

/** What was deleted from the drive and is still kept. */
export const recycleModule = defineModule({
  // A function, so that each registration gets a root node and a listing of its own.
  state: () => ({
    modAlias: 'recycle',
    rootNode: new RecycleNode({ dir_key: '_recycle_', dir_name: '回收站' }),
    listing: binListing<RecycleNode>(() => diskServices('PERSON')),
    menuItems: [{ name: '刷新', method: 'refresh' }],
  }),

  getters: {
    activated: activatedAs('recycle'),
    /** Days for which the service keeps an item. */
    validPeriod(_state, _getters, { userInfo }): number {
      // `||` lets a period of 0 fall back as well as a missing one: to 40 days for a VIP, to 7 for
      // others.
      return store.getters['userInfo/vip']
        ? userInfo.vip_terminal_info?.recycle_valid_period || 40
        : userInfo.terminal_info?.recycle_valid_period || 7;
    },
  },

  mutations: {
    remove({ rootNode }, nodes: FileNode[]) {
      rootNode.removeNodes(nodes);
    },
  },

  actions: {
    loadFiles: ({ state }) => state.listing.load(state.rootNode),
    catchUp: ({ state, rootState }) =>
      catchUp(state.listing, state.rootNode, rootState.userInfo.main_dir_key),
    loadMoreFiles: ({ state }) => state.listing.loadMore(),
    loadAll: ({ state }) => state.listing.loadAll(),
    retryLoad: ({ state }) => state.listing.retry(),
    refresh(): Promise<void> {
      report.hot('ctxmenu_refresh');
      return this.dispatch('loadFiles');
    },

    async restore({ commit }, nodes: FileNode[]): Promise<void> {
      commit('remove', await restoreNodes(nodes));
    },

    /** Answers whether they are gone. */
    async realRemove({ commit }, nodes: FileNode[]): Promise<boolean> {
      const gone = await deleteForEver('recycle', diskServices('PERSON'), nodes);
      commit('remove', gone);
      if (gone.length > 0) followFreedSpace();
      // True only if every node went. One kept item out of three gives false, although the other
      // two have left the list.
      return gone.length === nodes.length;
    },

    /** What was deleted since the bin was listed stays in it. */
    async clearAll({ state: { rootNode, listing } }): Promise<void> {
      logger.log('clearAll start');
      // Waits for a listing under way, so that the time limit and the count are read from the same
      // finished state. Both are read before the question and do not change while it is open.
      await listing.settled();
      const latestRemoval = rootNode.getLatestRemoval();
      const count = rootNode.getTotal();
      const cleared = () => {
        zvToast.ok('已清空回收站');
        followFreedSpace();
        return this.dispatch('refresh');
      };
      zvConfirm.alert({
        title: '清空回收站',
        msg: '确定清空回收站吗',
        item: count === undefined ? undefined : countText(count),
        desc: '清空后将无法找回删除的文件',
        isSevere: true,
        // The check for a running restore is made on confirming, since one may have started while
        // the question was open; `ok` then gives false and nothing is sent. `cleared` and
        // `tellOfFailure` go into one `then`, so a refresh that fails after the clearing is not
        // told as a failure to clear.
        ok: () =>
          !tellOfRestore() &&
          diskServices('PERSON').clearRecycle({ latestRemoval }).then(cleared, tellOfFailure),
      });
    },

    showEmptyContextMenu({ state }, position: Position): void {
      showAreaMenu(state.modAlias, state.menuItems, position);
    },
  },
});

function followFreedSpace(): void {
  void store.dispatch('userInfo/loadSpaceFlowInfo');
  void store.dispatch('userInfo/updateCleanInfo');
}

function tellOfFailure(error: unknown): void {
  const { ret, msg } = error as SdkError;
  logger.error(`clearAll fail ret: ${ret} msg: ${msg}`);
  tellFailure(error);
}
