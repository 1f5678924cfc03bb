// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { provideDialogs, type ToastOptions } from '@core/user/windowDialogs';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { register } from './register';

it('shows the teams of a user whose record came at the second try only', async () => {
  let isConnected = false;
  const answer = <Value>(value: Value) =>
    isConnected ? Promise.resolve(value) : Promise.reject({ ret: -101, msg: '网络连接失败' });
  const teams = [{ team_uin: 8, dir_key: 'root', team_data: { team_name: 'design' } }];
  startTestWindow({
    loginInfo: { uin: '1' },
    'relq.invoke': () => answer({ uin: 1, nick_name: 'mira' }),
    'sdk.inSpace': () => ({
      team: {
        getTeamList: () => answer({ user_team_data_list: teams }),
        fetchTeamUserAndGroupList: () => answer({}),
        fetchUnreadNoticeCount: () => answer({}),
      },
    }),
  });
  for (const name of ['control', 'userInfo'] as const) store.unregisterModule(name);
  const error = vi.fn<(message: string | ToastOptions) => void>();
  provideDialogs({ toast: { ok: () => {}, error } });

  register();
  await vi.waitFor(() => expect(error).toHaveBeenCalledOnce());
  isConnected = true;
  (error.mock.calls[0]![0] as ToastOptions).actionClick!();
  await vi.waitFor(() =>
    expect(store.state.team.teamList.map((team) => team.getName())).toEqual(['design']),
  );
});
