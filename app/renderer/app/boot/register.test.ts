// @vitest-environment happy-dom
import { setTimeout } from 'node:timers/promises';
import { expect, it, vi } from 'vitest';
import { provideDialogs, type ToastOptions } from '@core/user/windowDialogs';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { register } from './register';

it('shows the teams of a user as soon as they are in, and none before', async () => {
  // While this is false every command fails as it would without a network.
  let isConnected = false;
  const teams = [{ team_uin: 8, dir_key: 'root', team_data: { team_name: 'design' } }];
  startTestWindow({
    loginInfo: { uin: '1' },
    'relq.invoke': async () => {
      if (!isConnected) throw { ret: -101, msg: '网络连接失败' };
      return { uin: 1, nick_name: 'mira' };
    },
    'sdk.inSpace': () => ({
      team: {
        getTeamList: async () => ({ user_team_data_list: teams }),
        fetchTeamUserAndGroupList: async () => ({}),
        fetchUnreadNoticeCount: async () => ({}),
      },
    }),
  });
  // register() brings these two modules itself, so the ones already in the store have to go first.
  for (const name of ['control', 'userInfo'] as const) store.unregisterModule(name);
  const error = vi.fn<(message: string | ToastOptions) => void>();
  provideDialogs({ toast: { ok: () => {}, error } });

  register();
  await vi.waitFor(() => expect(error).toHaveBeenCalledOnce());
  // Gives a team request that was wrongly started the time to fill the list before it is checked.
  await setTimeout(0);
  expect(store.state.team.teamList).toEqual([]);
  isConnected = true;
  // The button of the failure message loads the user again. This time it succeeds, which opens the
  // gate, and only then are the teams asked for.
  (error.mock.calls[0]![0] as ToastOptions).actionClick!();
  await vi.waitFor(() =>
    expect(store.state.team.teamList.map((team) => team.getName())).toEqual(['design']),
  );
});

it('leaves a field as it is that a new sign-in covers, and gives it the keyboard again', async () => {
  // The first test has let its user in, and that state lives in the modules. Fresh copies start
  // locked, and everything must then be imported anew to share the same store.
  vi.resetModules();
  const window = await import('@core/testWindow');
  const { store: own } = await import('@core/store');
  window.startTestWindow({ loginInfo: { uin: '1' }, 'relq.invoke': () => new Promise(() => {}) });
  for (const name of ['control', 'userInfo'] as const) own.unregisterModule(name);
  (await import('./register')).register();
  const field = document.body.appendChild(document.createElement('input'));
  const leave = vi.fn();
  field.addEventListener('blur', leave);
  field.focus();
  own.commit('userInfo/showLogin');
  // The watcher runs after the commit, not within it. It has to note the focused field before the
  // blur below takes the focus away.
  await setTimeout(0);
  field.blur();
  // The field did lose the focus, but the window stopped the event on its way down.
  expect(leave).not.toHaveBeenCalled();
  own.commit('userInfo/set', { noLogin: false });
  await setTimeout(0);
  expect(document.activeElement).toBe(field);
  field.blur();
  expect(leave).toHaveBeenCalledOnce();
});
