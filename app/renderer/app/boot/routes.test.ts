// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { createStore } from 'vuex';
import { router } from '@core/router';
import { addViewRoutes } from './routes';
import { followModuleSwitches, type RootState } from '@core/store';

// The router is shared by the whole file, so the routes are added once. An empty frame will do, as
// no view is rendered.
addViewRoutes({ template: '' });

it.each([
  ['/disk', 'disk'],
  ['/disk/folder/k', 'disk'],
  ['/disk/recent', 'recent'],
  ['/disk/note', 'note'],
  ['/disk/sharedir', 'sharedir'],
  ['/disk/sharedir/k', 'sharedir'],
  ['/team', 'teamFile'],
  ['/team/42', 'teamFile'],
  ['/team/42/folder/k', 'teamFile'],
  ['/team/42/member', 'teamMember'],
  ['/disk/nowhere', undefined],
])('shows at %s the view %s', (path, name) => {
  expect(router.resolve(path).name).toBe(name);
});

// The team's number goes in after a leading /team only. The path /disk/steam contains the same
// letters and has to stay as it is.
it.each([
  ['/disk/recent', '/disk/recent'],
  ['/team', '/team/42'],
  ['/team/share', '/team/42/share'],
  ['/disk/steam', '/disk/steam'],
])('goes for the module at %s to %s', (path, pushed) => {
  const push = vi.spyOn(router, 'push').mockResolvedValue();
  // Builds a small store of its own with just the state and the mutation that the plugin follows.
  const switchTo = (curTeamNode?: object) => {
    push.mockClear();
    const nav = { namespaced: true, mutations: { switchModule: () => {} } };
    const team = { state: { curTeamNode } };
    const store = createStore<RootState>({
      modules: { nav, team },
      plugins: [followModuleSwitches],
    });
    store.commit('nav/switchModule', { mod: { path } });
    return push.mock.calls;
  };
  expect(switchTo({ getTeamUin: () => 42 })).toEqual([[{ path: pushed }]]);
  // Without a current team there is no number to put in, so a team path leads nowhere.
  if (path.startsWith('/team')) expect(switchTo()).toEqual([]);
});
