import { nextTick } from 'vue';
import type { Store } from 'vuex';
import { emitter } from '@core/emitter';
import { isShown } from '@core/place';
import { store, type ViewModules } from '@core/store';
import type { ModuleShape } from '@core/storeTypes';
import type { TeamNode } from '@features/team';

/** What the store module of a team page has. */
type TeamViewModule = ModuleShape<
  object,
  object,
  { setCurTeamNode: (state: never, team: TeamNode) => void },
  { teamSwitch: (context: never, team: TeamNode) => void; catchUp: (context: never) => unknown }
>;

type TeamViewAlias = {
  [Alias in keyof ViewModules]: ViewModules[Alias] extends TeamViewModule ? Alias : never;
}[keyof ViewModules];

/**
 * Adds the store module of a team page. It gets the current team by `setCurTeamNode`, and each
 * later one by `teamSwitch`. Only the shown page then asks for anything.
 */
export function registerTeamView<Alias extends TeamViewAlias>(
  alias: Alias,
  module: ViewModules[Alias],
): void {
  const modules = store as unknown as Store<unknown>;
  modules.registerModule(alias, module as object);

  function take(team: TeamNode): void {
    void modules.dispatch(`${alias}/teamSwitch`, team);
    // By then the user is where the switch has led them.
    void nextTick(() => isShown(alias) && modules.dispatch(`${alias}/catchUp`));
  }
  const { curTeamNode } = store.state.team;
  if (curTeamNode) modules.commit(`${alias}/setCurTeamNode`, curTeamNode);
  else emitter.once('team:ready', take);
  emitter.on('team:switch', take);
}
