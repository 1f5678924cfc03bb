import { defineModule } from '@core/defineModule';

declare module '@core/store' {
  interface StoreModules {
    team: typeof teamModule;
  }
}

/** A team space as far as the frame shows it. */
export interface TeamSpace {
  getId(): string;
  getName(): string;
  getTeamUin(): number;
  hasTeamAuth(right: string): boolean;
  /** Days until its plan ends when few are left, else 0. */
  getNearExpiredDay(): number;
}

/** The user's team spaces, as the frame reads them. None are offered yet. */
export const teamModule = defineModule({
  state: () => ({
    curModAlias: 'team',
    teamList: [] as TeamSpace[],
    loaded: false,
    curTeamNode: undefined as TeamSpace | undefined,
    memberLoadDone: false,
    unreadInfo: { unread_notice_count: 0, unprocessed_notice_count: 0 },
  }),
  mutations: {
    setUnreadInfo(
      state,
      counts: { unread_notice_count?: number; unprocessed_notice_count?: number },
    ) {
      Object.assign(state.unreadInfo, counts);
    },
  },
  actions: {
    loadUserTeamList() {},
    switchTeam({ state }, team?: TeamSpace) {
      state.curTeamNode = team;
    },
  },
});
