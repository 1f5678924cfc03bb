import { emitter } from '@core/emitter';
import { store } from '@core/store';

/** Brings a view to the front, also from behind a search, and goes on once its store is there. */
export function showView(view: { alias: string; path: string }, shown: () => void): void {
  if (store.state.nav.curModAlias === view.alias) {
    shown();
  } else {
    emitter.once(`module:${view.alias}:active`, shown);
    store.commit('nav/switchModule', { mod: view });
  }
  if (store.state.control.searching) store.commit('control/triggerSearching', { searching: false });
}
