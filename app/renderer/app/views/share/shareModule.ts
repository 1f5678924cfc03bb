import { ItemCollection } from '@shared/model/itemCollection';
import type { ShareLinkNode } from '@shared/model/shareLinkNode';
import { namespace as shareServices } from '@shared/requests/shareServices';
import type { Position } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { store } from '@core/store';
import { activatedAs, linkListing, showAreaMenu, tellOutcome } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    share: typeof shareModule;
  }
}

type Links = ItemCollection<ShareLinkNode>;

interface PasswordChange {
  shareNode: ShareLinkNode;
  password: string;
}

const ENOUGH_LINKS = 50;
const service = () => shareServices('PERSON');

/** The user's share links. The actions on passwords answer whether the service took the change. */
export const shareModule = defineModule({
  state: () => ({
    modAlias: 'share',
    links: new ItemCollection<ShareLinkNode>(),
    listing: linkListing<Links>(service),
    menuItems: [{ name: '刷新', method: 'refresh' }],
  }),

  getters: {
    activated: activatedAs('share'),
  },

  mutations: {
    /** A link that this window has just made. */
    unshift({ links }, node: ShareLinkNode) {
      links.unshiftNode(node);
    },
    remove({ links }, nodes: ShareLinkNode[]) {
      links.removeNodes(nodes);
    },
  },

  actions: {
    loadShares: ({ state }) => state.listing.load(state.links),
    loadMoreShares: ({ state }) => state.listing.loadMore(),
    retryLoad: ({ state }) => state.listing.retry(),
    refresh: ({ state }) => state.listing.reload(state.links),

    async cancelShare({ state, commit }, nodes: ShareLinkNode[]): Promise<void> {
      const request = service().cancelShare({ shareKeyList: nodes.map((node) => node.getId()) });
      if (!(await tellOutcome(request, '已取消分享'))) return;
      commit('remove', nodes);
      store.commit('control/setRecentNeedUpdate', true);
      if (state.links.getKidNodes().length < ENOUGH_LINKS) await state.listing.loadMore();
    },

    createPwd: (_context, change: PasswordChange) =>
      changePassword('createSharePassword', change, '创建分享密码成功'),
    modifyPwd: (_context, change: PasswordChange) =>
      changePassword('modifySharePassword', change, '修改分享密码成功'),
    deletePassword: (_context, { shareNode }: Pick<PasswordChange, 'shareNode'>) =>
      changePassword('removeSharePassword', { shareNode, password: '' }, '已取消加密'),

    showEmptyContextMenu({ state }, position: Position): void {
      showAreaMenu(state.modAlias, state.menuItems, position);
    },
  },
});

async function changePassword(
  method: `${'create' | 'modify' | 'remove'}SharePassword`,
  { shareNode, password }: PasswordChange,
  success: string,
): Promise<boolean> {
  const request = service()[method]({ shareKey: shareNode.getShareKey(), password });
  const isTaken = await tellOutcome(request, success);
  if (isTaken) shareNode.setSharePwd(password);
  return isTaken;
}
