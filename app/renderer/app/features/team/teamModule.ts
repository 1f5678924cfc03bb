import type { Module } from 'vuex';
import type { RootState } from '@core/store';

/** The user's team spaces, as the frame reads them. None are offered yet. */
export const teamModule: Module<object, RootState> = {
  namespaced: true,
  state: () => ({
    curModAlias: 'team',
    teamList: [],
    loaded: false,
    curTeamNode: undefined,
    memberLoadDone: false,
    unreadInfo: { unread_notice_count: 0, unprocessed_notice_count: 0 },
  }),
  actions: {
    loadUserTeamList() {},
  },
};
