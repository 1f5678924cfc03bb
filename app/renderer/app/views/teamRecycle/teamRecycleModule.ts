/*
 * Lists the recycle bin of the current team and deletes items from it. setCurTeamNode replaces the
 * bin; the loading actions all work through one listing, whose requests reach the right team
 * because the bin carries it. realRemove waits for the server, then takes out just the nodes that
 * deleteForEver gave back, and has the used space loaded anew.
 */
import { report } from '@shared/base/report';
import type { FileNode } from '@shared/model/fileNode';
import { RecycleNode } from '@shared/model/recycleNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import type { Position } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { catchUp } from '@core/listing';
import type { TeamNode } from '@features/team';
import { activatedAs, binListing, deleteForEver, showAreaMenu } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    teamRecycle: typeof teamRecycleModule;
  }
}

/** The recycle bin of one team. */
class TeamBin extends RecycleNode {
  constructor(readonly team: TeamNode) {
    super({ dir_key: '_recycle_', dir_name: '回收站' });
  }
}

/**
 * Goes by the bin and not by the current team, so a request belongs to the bin it was made for.
 */
const serviceOf = ({ team }: TeamBin) => diskServices.ofTeam(team.getTeamUin());

/** What was deleted from the current team's folders and is still kept. */
export const teamRecycleModule = defineModule({
  state: () => ({
    modAlias: 'teamRecycle',
    rootNode: undefined as TeamBin | undefined,
    listing: binListing<TeamBin>(serviceOf),
    menuItems: [{ name: '刷新', method: 'refresh' }],
  }),

  getters: {
    activated: activatedAs('teamRecycle'),
  },

  mutations: {
    setCurTeamNode(state, team: TeamNode) {
      state.listing.stop();
      state.rootNode = new TeamBin(team);
    },
    /** Items know their bin, which may be another team's by now. */
    remove(_state, nodes: FileNode[]) {
      // Taken out one by one, since each node is asked for its own parent. A node without one is
      // passed over.
      for (const node of nodes) node.getParent()?.removeNodes([node]);
    },
  },

  actions: {
    teamSwitch({ commit }, team: TeamNode) {
      commit('setCurTeamNode', team);
    },

    async loadFiles({ state: { listing, rootNode } }) {
      if (rootNode) await listing.load(rootNode);
    },
    // Before the first team there is no bin, and catchUp gets undefined for both the bin and the
    // id.
    catchUp: ({ state: { listing, rootNode } }) =>
      catchUp(listing, rootNode, rootNode?.team.getId()),
    loadMoreFiles: ({ state }) => state.listing.loadMore(),
    loadAll: ({ state }) => state.listing.loadAll(),
    retryLoad: ({ state }) => state.listing.retry(),
    refresh(): Promise<void> {
      report.hot('ctxmenu_refresh');
      return this.dispatch('loadFiles');
    },

    /** Answers whether they are gone. */
    async realRemove({ state, commit }, nodes: FileNode[]): Promise<boolean> {
      // A team must have been set before. With three nodes chosen and two given back, those two
      // leave the bin and the answer is false.
      const gone = await deleteForEver('teamRecycle', serviceOf(state.rootNode!), nodes);
      commit('remove', gone);
      void this.root.dispatch('team/loadUsedSpace');
      return gone.length === nodes.length;
    },

    showEmptyContextMenu({ state }, position: Position): void {
      showAreaMenu(state.modAlias, state.menuItems, position);
    },
  },
});
