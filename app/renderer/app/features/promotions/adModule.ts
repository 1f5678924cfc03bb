import { defineModule } from '@core/defineModule';

declare module '@core/store' {
  interface StoreModules {
    ad: typeof adModule;
  }
}

/** The promotion slots. None is filled yet. */
export const adModule = defineModule({
  state: () => ({ extdata: {}, promlydata: {} }),
});
