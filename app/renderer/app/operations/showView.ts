import { emitter } from '@core/emitter';
import { store } from '@core/store';

/** The view that was brought to the front and whose store isn't there yet. */
let awaited: { alias: string; giveUp: () => void } | undefined;

/**
 * Brings a view to the front, also from behind a search, and goes on once its store is there; not if
 * the user has left it again by then.
 */
export function showView(view: { alias: string; path: string }, shown: () => void): void {
  const { nav, control } = store.state;
  // The pages of a team have a frame of their own.
  const isOfTeam = view.path.startsWith('/team');
  if (control.diskMode === 'team' && !isOfTeam) void store.dispatch('team/switchTeam');
  const isThere = nav.curModAlias === view.alias && awaited?.alias !== view.alias;
  awaited?.giveUp();
  if (isThere) shown();
  else {
    const event = `module:${view.alias}:active` as const;
    const goOn = () => {
      awaited?.giveUp();
      shown();
    };
    if (nav.curModAlias !== view.alias) store.commit('nav/switchModule', { mod: view });
    const stopWatching = store.watch(
      () => nav.curModAlias === view.alias,
      () => awaited?.giveUp(),
    );
    emitter.on(event, goOn);
    const giveUp = () => {
      awaited = undefined;
      emitter.off(event, goOn);
      stopWatching();
    };
    awaited = { alias: view.alias, giveUp };
  }
  if (control.searching) store.commit('control/triggerSearching', { searching: false });
}
