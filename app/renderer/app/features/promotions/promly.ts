/*
 * Talks to the promotion service by POST requests that go through the main process. `get` asks for
 * one ad of a position and parses the answer, while `report` sends what the user did and waits for
 * nothing. Both use `post`, whose failures `get` passes on to its caller and `report` swallows.
 */
import { namespace } from '@shared/base/console';
import { promotionAddress } from './addresses';

export interface PromlyAd {
  argList?: { pic?: string; url?: string };
  traceinfo?: string;
  iAdId?: number;
}

interface AdsAnswer {
  code?: number;
  mapAds?: Record<number, { lst?: PromlyAd[]; next_query_ts?: number } | undefined>;
}

type Uin = number | string | null;

export const logger = namespace('promly');
const PAGE = 'pellix.58';

/** The delivery system that fills the promotion card. */
export const promly = {
  async get({ lUin, posId }: { lUin: Uin; posId: number }): Promise<AdsAnswer> {
    const request = { lstPos: [{ posId, nNeedCnt: 1 }], stComminfo: { lUin } };
    // Rejects for a failed request and for a body that isn't JSON. The cast checks nothing, so a
    // caller must test `code` and the optional members itself.
    return JSON.parse(await post('/promly/GetAds', lUin, request)) as AdsAnswer;
  },

  report(action: { uin: Uin; action_id: number; action_value: number } & PromlyAd): void {
    const { uin, action_id, action_value, traceinfo, iAdId } = action;
    const now = Date.now();
    // Not awaited: the second handler below takes a failure, so a lost report can't surface as an
    // unhandled rejection.
    post('/promly/UserActionReport', uin, {
      appid: PAGE,
      page_id: PAGE,
      uid: String(uin),
      trace_id: `${uin}_${now}`,
      trace_num: 1,
      item_id: String(iAdId),
      oper_time: now,
      action_id,
      action_value,
      trigger_info: traceinfo,
    }).then(
      (answer) => logger.log('the response string is ', answer),
      () => undefined,
    );
  },
};

/** By the main process, for a page can't name its own cookie. */
async function post(path: string, uin: Uin, record: object): Promise<string> {
  const { body } = await window.remoteRequire('net').request({
    url: promotionAddress(path),
    method: 'POST',
    headers: { Cookie: `uin=${uin}`, 'Content-Type': 'application/json;charset=UTF-8' },
    body: JSON.stringify(record),
  });
  return body;
}
