import type { SdkError } from '@bridge';
import { namespace } from '@shared/base/console';
import { failureText } from '@shared/base/failureText';
import { report } from '@shared/base/report';
import type { FileNode } from '@shared/model/fileNode';
import { RecycleNode } from '@shared/model/recycleNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { zvConfirm, zvToast, type Position } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { Listing } from '@core/listing';
import { store } from '@core/store';
import { DONE_OR_GONE, type ItemResult } from '@operations/batchRunner';
import { activatedAs, showAreaMenu } from '../recipe';
import { restoreNodes } from './restoreNodes';

declare module '@core/store' {
  interface ViewModules {
    recycle: typeof recycleModule;
  }
}

const logger = namespace('recycle');
const BY_NAME = 2;
const loadParams = { count: 100, sortField: BY_NAME, sortReverse: false };

/** What was deleted from the drive and is still kept. */
export const recycleModule = defineModule({
  state: () => ({
    modAlias: 'recycle',
    rootNode: new RecycleNode({ dir_key: '_recycle_', dir_name: '回收站' }),
    listing: binListing(),
    menuItems: [{ name: '刷新', method: 'refresh' }],
  }),

  getters: {
    activated: activatedAs('recycle'),
    /** Days for which the service keeps an item. */
    validPeriod(_state, _getters, { userInfo }): number {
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
    loadMoreFiles: ({ state }) => state.listing.loadMore(),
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
      logger.log('realRmove start');
      const answer = await diskServices('PERSON')
        .removeRecycleDirFile({ fileNodes: nodes })
        .catch((error: unknown) => tellOfFailure('realRmove', error));
      if (!answer) return false;
      const { dir_list = [], file_list = [] } = answer;
      const refused: ItemResult[] = [...dir_list, ...file_list].filter(
        ({ retcode = 0 }) => !DONE_OR_GONE.includes(retcode),
      );
      const kept = new Set(refused.map(({ dir_key, file_id }) => dir_key || file_id));
      commit(
        'remove',
        nodes.filter((node) => !kept.has(node.getId())),
      );
      followFreedSpace();
      if (refused[0])
        tellOfFailure('realRmove', { ret: refused[0].retcode, msg: refused[0].retmsg });
      else zvToast.ok(`已永久删除${nodes.length}个文件`);
      return refused.length === 0;
    },

    clearAll(): void {
      logger.log('clearAll start');
      const cleared = () => {
        zvToast.ok('已清空回收站');
        followFreedSpace();
        return this.dispatch('refresh');
      };
      zvConfirm.alert({
        title: '清空回收站',
        msg: '确定清空回收站吗',
        desc: '清空后将无法找回删除的文件',
        isSevere: true,
        ok: () =>
          diskServices('PERSON')
            .clearRecycle()
            .then(cleared, (error) => tellOfFailure('clearAll', error)),
      });
    },

    showEmptyContextMenu({ state }, position: Position): void {
      showAreaMenu(state.modAlias, state.menuItems, position);
    },
  },
});

function binListing(): Listing<FileNode, FileNode> {
  return new Listing<FileNode, FileNode>({
    async request(_root, { start }) {
      const page = await diskServices('PERSON').fetchRecycleList({
        loadParams: { ...loadParams, start },
      });
      const items = [...(page.dir_list ?? []), ...(page.file_list ?? [])];
      const finished = Boolean(page.finish_flag);
      return {
        nodes: items.map((item) => new RecycleNode(item)),
        // A short page that is not the last leaves out what the service still counts.
        hidden: finished ? 0 : loadParams.count - items.length,
        finished,
      };
    },
    failed: (error) => zvToast.error(failureText(error)),
  });
}

function followFreedSpace(): void {
  void store.dispatch('userInfo/loadSpaceFlowInfo');
  void store.dispatch('userInfo/updateCleanInfo');
}

function tellOfFailure(action: string, error: unknown): void {
  const { ret, msg } = error as SdkError;
  logger.error(`${action} fail ret: ${ret} msg: ${msg}`);
  zvToast.error(failureText(error));
}
