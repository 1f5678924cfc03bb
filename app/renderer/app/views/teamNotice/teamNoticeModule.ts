/*
 * Keeps the notices of the current team and carries out what the user decides about them.
 * setCurTeamNode puts an empty list in place, which the listing then fills page by page through
 * request. Removing, deciding and clearing hold on to the list they began with, since the team may
 * change before the answer, and have the team module count the unread notices anew.
 */
import { ItemCollection } from '@shared/model/itemCollection';
import { tellFailure, zvConfirm, type Position } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { Listing } from '@core/listing';
import { requestsFor, type TeamNode } from '@features/team';
import { activatedAs, showAreaMenu, tellOutcome } from '../recipe';
import { NoticeNode } from './noticeNode';

declare module '@core/store' {
  interface ViewModules {
    teamNotice: typeof teamNoticeModule;
  }
}

/** The notices of one team. */
class TeamNotices extends ItemCollection<NoticeNode> {
  /**
   * The team stays with its list, so a request goes to the team whose notices these are, even
   * after a switch.
   */
  constructor(readonly team: TeamNode) {
    super();
  }
}

const PAGE_SIZE = 50;
const AGREE = 3;
const REFUSE = 4;

/** What the user is told about the current team. */
export const teamNoticeModule = defineModule({
  state: () => ({
    modAlias: 'teamNotice',
    menuItems: [{ name: '刷新', method: 'refresh' }],
    noticeList: undefined as TeamNotices | undefined,
    listing: new Listing<NoticeNode, TeamNotices>({
      byCursor: true,
      // The cursor goes out as localVersion and comes back as server_version for the next page. An
      // answer without notice_list counts as an empty page.
      async request({ team }, { cursor: localVersion }) {
        const page = await requestsFor(team).fetchNoticeList({ localVersion, count: PAGE_SIZE });
        return {
          nodes: (page.notice_list ?? []).map((notice) => new NoticeNode(notice)),
          finished: Boolean(page.finish_flag),
          cursor: page.server_version,
        };
      },
      failed: tellFailure,
    }),
  }),

  getters: {
    activated: activatedAs('teamNotice'),
  },

  mutations: {
    // A new list, not the old one emptied: the actions below compare the object to learn whether
    // it was replaced while they waited.
    setCurTeamNode(state, team: TeamNode) {
      state.listing.stop();
      state.noticeList = new TeamNotices(team);
    },
  },

  actions: {
    teamSwitch({ commit }, team: TeamNode) {
      commit('setCurTeamNode', team);
    },

    async loadNoticeList({ state: { listing, noticeList } }) {
      if (noticeList) await listing.load(noticeList);
    },
    async catchUp({ state: { listing, noticeList } }) {
      if (noticeList && !listing.loading) {
        await listing.load(noticeList, !listing.lists(noticeList));
      }
    },
    loadMoreNotices: ({ state }) => state.listing.loadMore(),
    retryLoad: ({ state }) => state.listing.retry(),

    // The list is read before the question is asked, as the answer may come after a switch. If the
    // request fails, the notice stays listed and nothing is counted.
    removeNotice({ state }, notice: NoticeNode) {
      const notices = state.noticeList!;
      ask('删除', '确定要删除该条通知？', async () => {
        const noticeIdList = [Number(notice.getId())];
        const request = requestsFor(notices.team).removeNotice({ noticeIdList });
        if (!(await tellOutcome(request, '删除成功'))) return;
        notices.removeNodes([notice]);
        void this.root.dispatch('team/loadUreadNoticeCount');
      });
    },

    // For notice 12, argee true sends readFlag 3 and false sends 4. The notice is marked as
    // decided before the list is loaded again, so it offers no second decision however long that
    // load takes.
    async processNotice({ state }, { notice, argee }: { notice: NoticeNode; argee: boolean }) {
      const notices = state.noticeList!;
      const decision = { noticeId: Number(notice.getId()), readFlag: argee ? AGREE : REFUSE };
      const request = requestsFor(notices.team).processNotice(decision);
      if (await tellOutcome(request, '审批成功')) notice.decide();
      // After a refusal too: another manager may have been faster.
      if (state.noticeList === notices) void this.dispatch('loadNoticeList');
      void this.root.dispatch('team/loadUreadNoticeCount');
      // Whoever was let in can be given folders now.
      void this.root.dispatch('team/catchUpMembers');
    },

    /** What has come since the list was shown stays: somebody may be waiting for a decision. */
    clearAll({ state }) {
      // The highest id is taken before the question: with 4, 9 and 7 listed it is 9, and a notice
      // that comes while the dialog is open does not raise it.
      const notices = state.noticeList!;
      const latest = Math.max(...notices.getKidNodes().map((notice) => Number(notice.getId())));
      ask('清空', '确定要清空通知？', async () => {
        const request = requestsFor(notices.team).removeNotice({ removeAll: true, latest });
        if (!(await tellOutcome(request, '清空成功'))) return;
        // After a switch the listing works for another list, whose load must not be stopped from
        // here.
        if (state.noticeList === notices) state.listing.stop();
        notices.removeAll();
        notices.setLoadDone(true);
        void this.root.dispatch('team/loadUreadNoticeCount');
      });
    },

    showEmptyContextMenu({ state }, position: Position) {
      showAreaMenu(state.modAlias, state.menuItems, position);
    },

    async refresh({ state: { listing, noticeList } }) {
      if (noticeList) await listing.reload(noticeList);
    },
  },
});

function ask(title: string, msg: string, ok: () => Promise<void>): void {
  zvConfirm.alert({ title, msg, desc: '', ok });
}
