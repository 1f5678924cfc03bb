import { defineModule } from '@core/defineModule';
import { namespace } from '@shared/base/console';
import { shortcutKeys } from '@shared/base/shortcutKeys';
import { personMenu, teamMenu, type ModuleRecord } from './moduleMenus';

declare module '@core/store' {
  interface StoreModules {
    nav: typeof navModule;
  }
}

export interface NavState {
  /** The alias of the shown view. */
  curModAlias: string;
  navGroups: ModuleRecord[][];
  teamNavGroups: ModuleRecord[][];
}

const PRODUCT_NAME = 'MorvaneZyvo';
const logger = namespace('nav');

/** Knows which view is shown and switches between them; the router follows `switchModule`. */
export const navModule = defineModule({
  state: (): NavState => ({
    curModAlias: 'disk',
    navGroups: personMenu(),
    teamNavGroups: teamMenu(),
  }),
  mutations: {
    switchModule(
      state,
      { mod }: { mod: Pick<ModuleRecord, 'alias' | 'path'> & Partial<ModuleRecord> },
    ) {
      if (mod.alias !== state.curModAlias) {
        state.curModAlias = mod.alias;
        logger.log(`switchModule to: ${mod.alias}`);
        document.title = windowTitle(mod);
      }
      this.commit('control/invoke');
    },
    setCurModAlias(state, alias: string) {
      // No switch has led here: the page was loaded anew.
      if (alias !== state.curModAlias) {
        const entries = [...state.navGroups, ...state.teamNavGroups].flat();
        document.title = windowTitle(entries.find((each) => each.alias === alias) ?? { alias });
      }
      state.curModAlias = alias;
      shortcutKeys.enter(alias);
    },
    modVisited(state, alias: string) {
      const entry = state.navGroups.flat().find((each) => each.alias === alias);
      if (entry) entry.visit = true;
    },
  },
});

function windowTitle({ alias, name }: { alias: string; name?: string }): string {
  if (alias === 'disk') return PRODUCT_NAME;
  if (alias === 'teamFile') return `${PRODUCT_NAME}团队版`;
  if (!name) return PRODUCT_NAME;
  return `${name}－${PRODUCT_NAME}${alias.includes('team') ? '团队版' : ''}`;
}
