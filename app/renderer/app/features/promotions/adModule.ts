/*
 * Keeps two things in the store: the fields of a board item, and the promotion for the card. Each
 * load replaces its part of the state only after a usable answer. A loaded promotion starts with
 * `needShow` set and is reported as exposed at once. A click report takes its trace data from the
 * same state, so it belongs to the promotion that was loaded last.
 */
import { defineModule } from '@core/defineModule';
import { logger, promly } from './promly';
import { firstOnBoard } from './tessal';

declare module '@core/store' {
  interface StoreModules {
    ad: typeof adModule;
  }
}

/** The promotion that is held for the card. */
export interface PromlyData {
  pic?: string;
  url?: string;
  traceinfo?: string;
  iAdId?: number;
  /** Milliseconds until the next query; 0: there is none. */
  nextInterval?: number;
  needShow?: boolean;
}

const BOARD_ID = 2424;
const POS_ID = 409;
const POP_TIME_SAMP = 6 * 60 * 60 * 1000;
const EXPOSURE = 101;
const CLICK = 102;

/** The text link and the promotion card. A query that fails or brings nothing changes nothing. */
export const adModule = defineModule({
  state: (): { extdata: Record<string, unknown>; promlydata: PromlyData } => ({
    extdata: {},
    promlydata: {},
  }),
  actions: {
    async loadAdConfig({ state, rootState }): Promise<void> {
      const item = await firstOnBoard(BOARD_ID, rootState.userInfo.uin);
      if (item) state.extdata = item.fields;
    },
    async loadPromlyConfig({ state, rootState }): Promise<void> {
      const { uin } = rootState.userInfo;
      const answer = await promly.get({ lUin: uin, posId: POS_ID }).catch(() => undefined);
      if (!answer) return;
      if (answer.code !== 0) {
        logger.log('receive the promly data,code err', answer.code);
        return;
      }
      const position = answer.mapAds?.[POS_ID];
      const { argList, traceinfo, iAdId } = position?.lst?.[0] ?? {};
      if (!argList) return;
      // Turns the service's point in time into a wait. 5.9 hours ahead is under the floor of six
      // and gives 0, exactly six passes. A missing time makes `lead` negative, which gives 0 too.
      const lead = (position?.next_query_ts ?? 0) - Date.now();
      const nextInterval = lead >= POP_TIME_SAMP ? lead : 0;
      // A new object, because a shallow watcher of `promlydata` sees a replacement but not the
      // later change of `needShow` inside it.
      state.promlydata = { ...argList, traceinfo, iAdId, nextInterval, needShow: true };
      promly.report({ uin, action_id: EXPOSURE, action_value: 1, traceinfo, iAdId });
    },
    reportPromlyClick({ state, rootState }): void {
      const { traceinfo, iAdId } = state.promlydata;
      const { uin } = rootState.userInfo;
      promly.report({ uin, action_id: CLICK, action_value: 1, traceinfo, iAdId });
    },
    resetNeedShow({ state }) {
      state.promlydata.needShow = false;
    },
  },
});
