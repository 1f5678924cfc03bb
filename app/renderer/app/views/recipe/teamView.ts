import { watch } from 'vue';
import type { Store } from 'vuex';
import { emitter } from '@core/emitter';
import { store, type ViewModules } from '@core/store';
import type { ModuleShape } from '@core/storeTypes';
import type { TeamNode } from '@features/team';
import { whenLoaded } from './whenLoaded';

/** What the store module of a team page has. */
type TeamViewModule = ModuleShape<
  object,
  object,
  { setCurTeamNode: (state: never, team: TeamNode) => void },
  { teamSwitch: (context: never, team: TeamNode) => unknown }
>;

type TeamViewAlias = {
  [Alias in keyof ViewModules]: ViewModules[Alias] extends TeamViewModule ? Alias : never;
}[keyof ViewModules];

/**
 * Adds the store module of a team page. It gets the current team by `setCurTeamNode`, and each
 * later one by `teamSwitch`.
 */
export function registerTeamView<Alias extends TeamViewAlias>(
  alias: Alias,
  module: ViewModules[Alias],
): void {
  const modules = store as unknown as Store<unknown>;
  modules.registerModule(alias, module as object);

  const begin = (team: TeamNode) => modules.commit(`${alias}/setCurTeamNode`, team);
  const { curTeamNode } = store.state.team;
  if (curTeamNode) begin(curTeamNode);
  else emitter.once('team:ready', begin);
  emitter.on('team:switch', (team) => void modules.dispatch(`${alias}/teamSwitch`, team));
}

/** Loads a team page, and again each time it is shown: other members work meanwhile. */
export function loadTeamPage(alias: TeamViewAlias, load: () => unknown): void {
  whenLoaded(load, () => store.state.team.loaded);
  watch(
    () => store.getters[`${alias}/activated`],
    (isShown) => isShown && load(),
  );
}
