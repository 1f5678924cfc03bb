import { ItemCollection } from '@shared/model/itemCollection';
import type { ShareLinkNode } from '@shared/model/shareLinkNode';
import { namespace as shareServices } from '@shared/requests/shareServices';
import type { Position } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import type { TeamNode } from '@features/team';
import { activatedAs, linkListing, showAreaMenu, tellOutcome } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    teamShare: typeof teamShareModule;
  }
}

/** The links over items of one team. */
class TeamLinks extends ItemCollection<ShareLinkNode> {
  constructor(readonly team: TeamNode) {
    super();
  }
}

const ENOUGH_LINKS = 50;
const serviceOf = ({ team }: TeamLinks) => shareServices.ofTeam(team.getTeamUin());

/** The current team's share links. */
export const teamShareModule = defineModule({
  state: () => ({
    modAlias: 'teamShare',
    links: undefined as TeamLinks | undefined,
    listing: linkListing<TeamLinks>(serviceOf),
    menuItems: [{ name: '刷新', method: 'refresh' }],
  }),

  getters: {
    activated: activatedAs('teamShare'),
  },

  mutations: {
    setCurTeamNode(state, team: TeamNode) {
      state.listing.stop();
      state.links = new TeamLinks(team);
    },
    remove({ links }, nodes: ShareLinkNode[]) {
      links?.removeNodes(nodes);
    },
  },

  actions: {
    async teamSwitch({ commit }, team: TeamNode) {
      commit('setCurTeamNode', team);
      await this.dispatch('loadShares');
    },

    async loadShares({ state: { listing, links } }) {
      if (links) await listing.load(links);
    },
    loadMoreShares: ({ state }) => state.listing.loadMore(),
    retryLoad: ({ state }) => state.listing.retry(),
    async refresh({ state: { listing, links } }) {
      if (links) await listing.reload(links);
    },

    async cancelShare({ state }, nodes: ShareLinkNode[]): Promise<void> {
      const links = state.links!;
      const shareKeyList = nodes.map((node) => node.getId());
      const request = serviceOf(links).cancelShare({ shareKeyList });
      if (!(await tellOutcome(request, '已取消分享'))) return;
      links.removeNodes(nodes);
      const isShort = links.getKidNodes().length < ENOUGH_LINKS;
      if (isShort && state.links === links) await state.listing.loadMore();
    },

    showEmptyContextMenu({ state }, position: Position): void {
      showAreaMenu(state.modAlias, state.menuItems, position);
    },
  },
});
