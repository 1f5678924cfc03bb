/*
 * Answers clients' requests for promotions from the store and counts the clicks that they report.
 * The id of a promotion goes out with a board's item or a card's ad and comes back in a click
 * report, which is how the count finds its promotion. Pictures are not part of those answers: they
 * carry an address that leads back to the picture road here.
 */
import { answer, answerJson, HttpError, parseJson } from '../http/bodies';
import type { ServiceCore, ServicePart } from '../part';
import { acknowledge, pageRoads, type Visit } from '../site/visit';
import type { Promotion, PromotionSlot } from '../store/promotions';
import { contentTypeOf } from '../transfer/contentTypes';

const slotsOfBoards = new Map<string, PromotionSlot>([
  ['2424', 'link'],
  ['2769', 'box'],
]);
const POSITION_OF_CARD = 409;
/**
 * Text, since it comes from the query; the card's report is JSON, so its action is compared as a
 * number.
 */
const CLICK_ON_BOARD = '2';
const CLICK_ON_CARD = 102;
const DAY = 24 * 60 * 60 * 1000;

/** The roads by which clients ask for promotions and tell of clicks on them. */
export function startPromotions(core: ServiceCore): ServicePart {
  const { promotions } = core.store;
  const pictureOf = ({ id }: Promotion) => `${core.address()}/promotion/${id}`;

  function answerBoard({ url, response }: Visit): void {
    const board = url.searchParams.get('board_id') ?? '';
    const slot = slotsOfBoards.get(board);
    const promotion = slot && promotions.inSlot(slot);
    response.setHeader('access-control-allow-origin', '*');
    // A board without a slot and a slot without a promotion get the same answer, a count of 0 and
    // no error.
    if (!promotion) return answerJson(response, 200, { code: 0, data: { count: 0 } });
    const { id, link, text } = promotion;
    // Board 2424 gets words and board 2769 a picture. The fields travel as JSON text inside the
    // JSON answer.
    const fields = slot === 'link' ? { link, text } : { link, img: pictureOf(promotion) };
    const items = [{ extdata: JSON.stringify(fields), tessaltrace: String(id) }];
    answerJson(response, 200, { code: 0, data: { count: 1, [board]: { items } } });
  }

  const roads = pageRoads(core, {
    'GET /fcg-bin/fcg_get_strategy': answerBoard,
    'GET /fcg-bin/fcg_get_multiple_strategy': answerBoard,

    'GET /fcg-bin/fcg_report'(visit) {
      const { tessaloper, tessaltrace } = Object.fromEntries(visit.url.searchParams);
      if (tessaloper === CLICK_ON_BOARD) promotions.countClick(Number(tessaltrace));
      acknowledge(visit);
    },

    'POST /promly/GetAds'({ response }) {
      const card = promotions.inSlot('card');
      const ad = card && {
        argList: { pic: pictureOf(card), url: card.link },
        traceinfo: String(card.id),
        iAdId: card.id,
      };
      const position = { lst: ad ? [ad] : [], next_query_ts: core.now() + DAY };
      answerJson(response, 200, { code: 0, mapAds: { [POSITION_OF_CARD]: position } });
    },

    'POST /promly/UserActionReport'({ body, response }) {
      const { action_id, item_id } = readReport(body);
      if (action_id === CLICK_ON_CARD) promotions.countClick(Number(item_id));
      answerJson(response, 200, { code: 0 });
    },

    'GET /promotion/*'({ key, response }) {
      const picture = promotions.picture(Number(key));
      if (!picture) throw new HttpError(410, 'This promotion has ended');
      // If the picture is opened as a page of its own, such as an SVG, it can run no script and
      // load nothing from elsewhere.
      answer(response, 200, contentTypeOf(picture.name), picture.bytes, {
        'content-security-policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'",
      });
    },
  });
  return { roads };
}

function readReport(body: string): Record<string, unknown> {
  try {
    // The spread makes an object even of a parsed null, so the caller can take fields from it.
    return { ...(parseJson(body) as object) };
  } catch {
    throw new HttpError(400, 'The report cannot be read');
  }
}
