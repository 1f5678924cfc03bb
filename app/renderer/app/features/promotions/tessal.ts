/*
 * Asks the board service for items and reports what users do with them. `firstOnBoard` goes
 * through `tessal.get` to `ask`, which fetches and parses the answer within a time limit, and it
 * turns a failure on that way into undefined. Queries and reports alike get their address from
 * `addressOf`, which puts the record into the query string.
 */
import { promotionAddress } from './addresses';

type Query = Record<string, string | number | null | undefined>;

interface BoardQuery {
  board_id: number;
  uin: Query[string];
  format?: string;
}

interface BoardAnswer {
  code?: number;
  data?: { count?: number } & Record<number, { items?: BoardItem[] } | undefined>;
}

interface BoardItem {
  extdata?: string;
  tessaltrace?: string;
}

const TIME_OUT = 60_000;

/** The board service, which fills the text link and the box. */
export const tessal = {
  get: (query: BoardQuery) => ask('/fcg-bin/fcg_get_strategy', query),
  /** Several items at once. */
  getMulti: (query: BoardQuery & { need_cnt: number }) =>
    ask('/fcg-bin/fcg_get_multiple_strategy', query),

  report(record: { from: number; tessaloper: number; uin: string; tessaltrace?: string }): void {
    // With `no-cors` the page can't read the answer, so this just sends, and a failure is dropped.
    fetch(addressOf('/fcg-bin/fcg_report', record), { mode: 'no-cors' }).catch(() => undefined);
  },
};

/** The first item of a board with its own fields; nothing for an empty board and for any failure. */
export async function firstOnBoard(
  board_id: number,
  uin: Query[string],
): Promise<{ fields: Record<string, unknown>; tessaltrace?: string } | undefined> {
  try {
    const { code, data } = await tessal.get({ board_id, uin });
    if (code !== 0 || !data?.count) return undefined;
    // Items are found under the board's own number, as in `data[2769].items[0]`. If there is a
    // count but no item, the result is an object with empty `fields`, not undefined.
    const { extdata, tessaltrace } = data[board_id]?.items?.[0] ?? {};
    return { fields: { ...(JSON.parse(extdata || '{}') as object) }, tessaltrace };
  } catch {
    return undefined;
  }
}

async function ask(path: string, query: BoardQuery): Promise<BoardAnswer> {
  const all = { format: 'json', ...query, ext_env: environment(navigator.userAgent) };
  const response = await fetch(addressOf(path, all), { signal: AbortSignal.timeout(TIME_OUT) });
  return (await response.json()) as BoardAnswer;
}

/**
 * Leaves out null and undefined but keeps zero: `from: 0` is sent as `from=0`.
 */
function addressOf(path: string, query: Query): string {
  const pairs = Object.entries(query).flatMap(([key, value]) =>
    value == null ? [] : [[key, String(value)]],
  );
  return `${promotionAddress(path)}?${new URLSearchParams(pairs)}`;
}

/**
 * The first match decides, so the order counts: an agent that names both Windows Phone and iPhone
 * OS is `winphone`.
 */
const systemWords: [RegExp, string][] = [
  [/ipad.*os\s[\d_]+/i, 'ipad'],
  [/windows phone.*?\d/i, 'winphone'],
  [/(iphone|ipod).*os\s[\d_]+/i, 'ios'],
];

/** The service knows no word for desktops. */
function environment(agent: string): string {
  // A desktop agent with `zyvo/1.2.3` matches no sign and gives `os|android,appver|1.2.3`.
  const system = systemWords.find(([sign]) => sign.test(agent))?.[1] ?? 'android';
  const version = /zyvo\/([\d.]+)/i.exec(agent)?.[1];
  return version ? `os|${system},appver|${version}` : `os|${system}`;
}
