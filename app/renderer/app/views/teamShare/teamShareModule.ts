/*
 * Keeps the share links of the current team. State, getters and the shared actions come from
 * linkView, which is told how to get from a list to the services of its team. Added here is the
 * change of team, which gives the listing a new list to work on.
 */
import { ItemCollection } from '@shared/model/itemCollection';
import type { ShareLinkNode } from '@shared/model/shareLinkNode';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { defineModule } from '@core/defineModule';
import type { TeamNode } from '@features/team';
import { linkView } from '../recipe';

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

const view = linkView<TeamLinks>('teamShare', ({ team }) =>
  shareServices.ofTeam(team.getTeamUin()),
);

/** The current team's share links. */
export const teamShareModule = defineModule({
  state: view.state,
  getters: view.getters,

  mutations: {
    // The listing is stopped while it still has the old list; the new one starts empty and carries
    // its team for later requests.
    setCurTeamNode(state, team: TeamNode) {
      state.listing.stop();
      state.links = new TeamLinks(team);
    },
  },

  actions: {
    ...view.actions,
    teamSwitch({ commit }, team: TeamNode) {
      commit('setCurTeamNode', team);
    },
  },
});
