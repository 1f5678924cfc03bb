// @vitest-environment happy-dom
import { flushPromises, shallowMount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import type { Store } from 'vuex';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { TeamNode, teamModule } from '@features/team';
import { teamNoticeModule } from './teamNoticeModule';
import TeamNoticePage from './TeamNoticePage.vue';

it('lists what comes while the page is open, and leaves it unread on any other', async () => {
  const notices = [{ notice_id: 1, notice_desc: 'first' }];
  startTestWindow({
    'sdk.inSpace': () => ({
      team: {
        fetchNoticeList: () => Promise.resolve({ notice_list: [...notices], finish_flag: true }),
      },
    }),
  });
  const modules = store as unknown as Store<{ nav: { curModAlias: string } }>;
  modules.registerModule('nav', { state: { curModAlias: 'teamNotice' } });
  modules.registerModule('team', teamModule as object);
  modules.registerModule('teamNotice', teamNoticeModule as object);
  store.commit('teamNotice/setCurTeamNode', new TeamNode({ team_uin: 7 }));
  await store.dispatch('teamNotice/loadNoticeList');
  const page = shallowMount(TeamNoticePage, { global: { plugins: [store] } });
  const comes = async (notice_desc: string) => {
    notices.unshift({ notice_id: notices.length + 1, notice_desc });
    store.commit('team/setUnreadInfo', { unread_notice_count: 1 });
    await flushPromises();
    const listed = store.state.teamNotice!.noticeList!.getKidNodes().length;
    return [listed, store.state.team.unreadInfo.unread_notice_count];
  };

  expect(await comes('a request to join')).toEqual([2, 0]);
  modules.state.nav.curModAlias = 'teamFile';
  expect(await comes('another')).toEqual([2, 1]);
  page.unmount();
});
