// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { TeamNode, teamModule } from '@features/team';
import { zvToast } from '@shared/ui';
import { teamInfoModule } from './teamInfoModule';
import ZvTeamInfoStorage from './ZvTeamInfoStorage.vue';

/**
 * The directory key differs per team, so the two nodes can't be mistaken for each other.
 */
const teamOf = (team_uin: number) => new TeamNode({ team_uin, dir_key: `top ${team_uin}` });

it('keeps the answer of a team that was left out of the next one, and so its changes', async () => {
  // Holds the resolver of a team's newest fetch; a second fetch for the same team replaces the
  // first.
  const answers = new Map<number, (name: string) => void>();
  const changes: (() => void)[] = [];
  startTestWindow({
    'sdk.inSpace': ({ teamUin }: { teamUin: number }) => ({
      team: {
        fetchTeamData: () =>
          new Promise((resolve) =>
            answers.set(teamUin, (team_name) => resolve({ team_data: { team_name } })),
          ),
        modifyTeam: () => new Promise<void>((resolve) => changes.push(resolve)),
      },
    }),
  });
  vi.spyOn(zvToast, 'ok').mockImplementation(() => {});
  store.registerModule('team', teamModule);
  store.registerModule('teamInfo', teamInfoModule);
  const shown = () => store.state.teamInfo!.teamInfo?.team_name;
  const [first, second] = [teamOf(1), teamOf(2)];

  // Neither dispatch is awaited, so the first team's request is still open when the second team is
  // shown.
  const show = (team: TeamNode) => {
    void store.dispatch('teamInfo/teamSwitch', team);
    void store.dispatch('teamInfo/catchUp');
  };
  show(first);
  show(second);
  answers.get(2)!('第二');
  // The first team answers last, but it has been left by then, so its record must not replace 第二.
  answers.get(1)!('第一');
  await flushPromises();
  expect(shown()).toBe('第二');

  // The change is asked for the second team and answered after the switch back: the second node
  // gets 新名, while the shown record stays 第一.
  void store.dispatch('teamInfo/modifyTeamName', '新名');
  show(first);
  answers.get(1)!('第一');
  await flushPromises();
  changes[0]!();
  await flushPromises();
  expect([shown(), first.getName(), second.getName()]).toEqual(['第一', '第一', '新名']);

  // The record comes anew, from before a change that is on its way.
  void store.dispatch('teamInfo/catchUp');
  void store.dispatch('teamInfo/modifyTeamName', '更新');
  // The record read before the change arrives first and still says 第一; the change's own answer
  // must then be written onto that new record.
  answers.get(1)!('第一');
  await flushPromises();
  changes[1]!();
  await flushPromises();
  expect(shown()).toBe('更新');
});

it.each([
  [0, 0, '0%'],
  [1.5 * 1024 ** 3, 10 * 1024 ** 3, '15%'],
])('fills the bar of %i used bytes out of %i to %s', (used_space, total_space, width) => {
  // 1.5 of 10 GiB is 15%; a total of 0 must give 0%, not the NaN of 0 / 0.
  const page = mount(ZvTeamInfoStorage, { props: { info: { used_space, total_space } } });
  expect(page.get<HTMLElement>('[role=progressbar] span').element.style.width).toBe(width);
});
