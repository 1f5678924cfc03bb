// @vitest-environment happy-dom
import { flushPromises, shallowMount } from '@vue/test-utils';
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { Store } from 'vuex';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { TeamNode, teamModule } from '@features/team';
import { teamNoticeModule } from './teamNoticeModule';
import TeamNoticePage from './TeamNoticePage.vue';

/**
 * The same store under a looser type, so that the tests can register modules by name and set
 * curModAlias by hand.
 */
const modules = store as unknown as Store<{ nav: { curModAlias: string } }>;
/**
 * What the faked server holds, notices and members alike. The tests change both to play what
 * others do; the fakes answer with copies, so a later change does not reach into an answer already
 * given.
 */
let notices: { notice_id: number; notice_desc: string; to_be_processed?: boolean }[];
let members: { member_uin: number }[];
/** The notices come once this has settled. */
let list: Promise<void> | undefined;

beforeEach(async () => {
  notices = [{ notice_id: 1, notice_desc: 'first', to_be_processed: true }];
  members = [{ member_uin: 1 }];
  list = undefined;
  startTestWindow({
    'sdk.inSpace': () => ({
      team: {
        // With list undefined the answer comes at once; a promise put there holds it back.
        fetchNoticeList: async () => {
          await list;
          return { notice_list: [...notices], finish_flag: true };
        },
        fetchUnreadNoticeCount: () => Promise.resolve({}),
        fetchTeamUserAndGroupList: () => Promise.resolve({ team_member_info_list: [...members] }),
        // Plays the newcomer being let in: member 2 is there from now on, for the next fetch of
        // the members to find.
        processNoticeItem: () => {
          members.push({ member_uin: 2 });
          return Promise.resolve({});
        },
      },
    }),
  });
  modules.registerModule('nav', { state: { curModAlias: 'teamNotice' } });
  modules.registerModule('team', teamModule as object);
  modules.registerModule('teamNotice', teamNoticeModule as object);
  // The list has to exist before it can be loaded, so this commit comes first. Each test then
  // starts with notice 1 listed.
  store.commit('teamNotice/setCurTeamNode', new TeamNode({ team_uin: 7 }));
  await store.dispatch('teamNotice/loadNoticeList');
});

// The tests share one store, so the names must be free again before the next beforeEach registers
// them.
afterEach(() => {
  for (const name of ['nav', 'team', 'teamNotice']) modules.unregisterModule(name);
});

it('counts whoever was let in among the members at once', async () => {
  const team = new TeamNode({ team_uin: 7 });
  team.formatMemberGroupInfo({ team_member_info_list: members });
  // The team begins with member 1 alone and has to be the current one, since processNotice names
  // no team when it dispatches catchUpMembers.
  store.state.team.curTeamNode = team;
  const [notice] = store.state.teamNotice!.noticeList!.getKidNodes();
  await store.dispatch('teamNotice/processNotice', { notice: notice!, argee: true });
  // processNotice does not wait for the loads it starts at its end, so they get their time here.
  await flushPromises();
  expect(team.getMembers().map((member) => member.getUin())).toEqual([1, 2]);
});

it('offers no second decision while the list still comes that tells of the first', async () => {
  const [notice] = store.state.teamNotice!.noticeList!.getKidNodes();
  expect(notice!.getOriData().to_be_processed).toBe(true);
  // This never settles, so the load that follows the decision stays open. The false expected below
  // can then come from the notice itself alone, as the server's record still says true.
  list = new Promise(() => {});
  await store.dispatch('teamNotice/processNotice', { notice: notice!, argee: true });
  await flushPromises();
  expect(notice!.getOriData().to_be_processed).toBe(false);
});

it('lists what comes while the page is open, and leaves it unread on any other', async () => {
  const page = shallowMount(TeamNoticePage, { global: { plugins: [store] } });
  // Puts a new notice on the server, reports one unread, and answers with how many are listed and
  // how many are still unread.
  const comes = async (notice_desc: string) => {
    notices.unshift({ notice_id: notices.length + 1, notice_desc });
    store.commit('team/setUnreadInfo', { unread_notice_count: 1 });
    await flushPromises();
    const listed = store.state.teamNotice!.noticeList!.getKidNodes().length;
    return [listed, store.state.team.unreadInfo.unread_notice_count];
  };

  expect(await comes('a request to join')).toEqual([2, 0]);
  // From here another view is the active one, though the page is still mounted. The third notice
  // is therefore not fetched: two stay listed and one stays unread.
  modules.state.nav.curModAlias = 'teamFile';
  expect(await comes('another')).toEqual([2, 1]);
  page.unmount();
});
