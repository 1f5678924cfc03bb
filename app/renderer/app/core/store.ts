import { createStore, type Store } from 'vuex';
import type { ServiceRecord } from '@bridge';
import type { ControlState } from './control';
import { router } from './router';
import type { UserInfoState } from './user/userInfo';

/** The modules that are there from the start, and those that views register on their first visit. */
export type RootState = ServiceRecord & { userInfo: UserInfoState; control: ControlState };

/** The window's one store, of namespaced modules only. */
export const store = createStore<RootState>({ plugins: [followModuleSwitches] });

/** Choosing another module changes the route. */
export function followModuleSwitches(watched: Store<RootState>): void {
  watched.subscribe(({ type, payload }, state) => {
    if (type !== 'nav/switchModule') return;
    const path = routePath(payload.mod?.path ?? payload.path, state.team?.curTeamNode);
    if (path) void router.push({ path });
  });
}

/** The pages of a team space lie below its uin. Without a team space there are none. */
function routePath(path: string, team?: { getTeamUin(): number }): string | undefined {
  if (!/^\/team(\/|$)/.test(path)) return path;
  return team && path.replace('/team', `/team/${team.getTeamUin()}`);
}
