// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { TeamNode } from '@features/team';
import { zvConfirm, zvToast } from '@shared/ui';
import ZvTeamSwitch from './ZvTeamSwitch.vue';

it('cancels no transfers for a team that the user has been put out of meanwhile', async () => {
  startTestWindow();
  const team = new TeamNode({
    team_uin: 5,
    dir_key: 'top',
    team_name: 'design',
    zyvo_team_dir_info: { auth_level: 3 },
  });
  // What the service would say of the membership. The list in the store learns of it only through
  // `catchUp`.
  let isMember = true;
  // Keeps the order of the actions, because the transfers have to be cleared before the team is
  // switched.
  const done: string[] = [];
  // Just enough of three modules for the control: the unfinished transfers make it ask before it
  // switches.
  const modules = {
    nav: { state: { curModAlias: 'disk' }, mutations: { switchModule() {} } },
    team: {
      state: { teamList: [team] },
      actions: {
        catchUp: ({ state }: { state: { teamList: TeamNode[] } }) =>
          void (state.teamList = isMember ? [team] : []),
        switchTeam: () => void done.push('switch'),
      },
    },
    manager: {
      state: { isRestored: true },
      getters: { hasUnfinishedTasks: () => true, managerState: () => 'pause' },
      actions: { clearAll: () => void done.push('clear') },
    },
  };
  for (const [name, module] of Object.entries(modules)) {
    store.registerModule(name as 'nav', { namespaced: true, ...module } as never);
  }
  // No dialog opens. `goToTeam` takes the `ok` handler from the latest call and runs it as the
  // user's consent.
  const ask = vi.spyOn(zvConfirm, 'alert').mockReturnValue();
  const warn = vi.spyOn(zvToast, 'warn').mockReturnValue();
  const control = mount(ZvTeamSwitch, { global: { plugins: [store] } });
  const goToTeam = async () => {
    await control.get('button').trigger('click');
    await control.findAll('[role=menuitemradio]')[1]!.trigger('click');
    await ask.mock.lastCall![0].ok!();
    await flushPromises();
  };
  // The menu still lists the team, so it can be chosen; the loss is noticed only after that, and
  // neither action may run.
  isMember = false;
  await goToTeam();
  expect([done, warn.mock.lastCall]).toEqual([[], ['你已不在团队“design”中']]);
  isMember = true;
  // The first round has emptied the list. Without this the menu would have no second entry to
  // click.
  await store.dispatch('team/catchUp');
  await goToTeam();
  expect(done).toEqual(['clear', 'switch']);
});
