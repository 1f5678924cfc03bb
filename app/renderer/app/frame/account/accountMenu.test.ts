// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import type { Component } from 'vue';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { TeamMember, teamModule } from '@features/team';
import ZvAccount from './ZvAccount.vue';
import ZvTeamAccount from './ZvTeamAccount.vue';

const lin = new TeamMember({ member_uin: 1, record_name: 'lin' });

// The third row has no member, so `curMember` gives `undefined`, and the menu must offer both
// entries all the same.
it.each<[string, Component, TeamMember?]>([
  ['personal', ZvAccount],
  ['team', ZvTeamAccount, lin],
  ['team without its members', ZvTeamAccount],
])('%s: the menu looks for updates and quits where there is no tray', async (_, menu, member) => {
  // With `hasWayBack` false there is no tray, which is what makes `useTray` give the entry for
  // updates.
  const main = startTestWindow({
    'app.hasWayBack': () => Promise.resolve(false),
    'app.checkForUpdate': () => Promise.resolve(),
    'env.version': '5.2',
    'sdk.user.fetchUserConfig': () => Promise.resolve({}),
  });
  const curMember = () => member;
  // The getter holds on to the member of its own row, so the module of the row before has to go.
  if (store.hasModule('team')) store.unregisterModule('team');
  store.registerModule('team', { ...teamModule, getters: { ...teamModule.getters, curMember } });
  store.state.userInfo.nick_name = 'lin';
  const account = mount(menu, {
    global: { plugins: [store], stubs: { ZvAd: true } },
    attachTo: document.body,
  });
  await account.get('button').trigger('click');
  // Until `hasWayBack` has answered, `useTray` takes the tray to be there and gives no entry for
  // updates.
  await flushPromises();
  const entry = (name: string) =>
    account.findAll('[role=menuitem]').find((each) => each.text().includes(name));
  expect(entry('退出')).toBeDefined();
  await entry('检查更新（当前版本 5.2）')!.trigger('click');
  expect(main.calls.map(([member]) => member)).toContain('app.checkForUpdate');
});

it('lets who has cleaned up in the browser upload again as soon as they are back', async () => {
  // Read anew at each request, so that the account can change between loading and coming back.
  let status = 1;
  startTestWindow({
    'relq.invoke': async () => ({ uin: 1, space_clean_info: { user_status: status } }),
    'sdk.user.fetchUserConfig': () => Promise.resolve({}),
  });
  // Loaded before the menu is mounted, so its jobs start at once and already listen for the
  // return.
  await store.dispatch('userInfo/loadUserInfo');
  mount(ZvAccount, { global: { plugins: [store], stubs: { ZvAd: true } } });
  store.commit('userInfo/set', { isShowSpaceCleanToast: true });
  const told = () => {
    const { space_clean_info: cleaning, isShowSpaceCleanToast } = store.state.userInfo;
    return [cleaning?.user_status, isShowSpaceCleanToast];
  };
  // Nothing changes until the user returns; this shows that the later values come from the focus
  // event.
  expect(told()).toEqual([1, true]);
  status = 0;
  window.dispatchEvent(new Event('focus'));
  // The request takes its time, so the result is polled. A status of 0 also has to take the toast
  // away.
  await vi.waitFor(() => expect(told()).toEqual([0, false]));
});
