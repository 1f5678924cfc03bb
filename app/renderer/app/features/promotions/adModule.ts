import type { Module } from 'vuex';
import type { RootState } from '@core/store';

/** The promotion slots. None is filled yet. */
export const adModule: Module<object, RootState> = {
  namespaced: true,
  state: () => ({ extdata: {}, promlydata: {} }),
};
