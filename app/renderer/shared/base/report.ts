import { pageSetting } from './pageSetting';

type Fields = Record<string, unknown>;

/**
 * Usage, timing and error reports. Callers never wait for one and never see it fail. They go to the
 * address of the setting `usageReportAddress`; without one nothing leaves the window.
 */
export const report = {
  /** Counts one event. */
  hot(key: string): void {
    send('hot', { key });
  },
  beacon(id: string, content: Fields): void {
    send('beacon', { id, content });
  },
  ulmo(options: Fields): void {
    send('ulmo', options);
  },
  /** Uploads lines of text under a key. */
  log(entry: { key: string; log: string[] }): void {
    send('log', entry);
  },
  /** One measurement: `type` 0 success, 1 failure. */
  md(record: { id: number | string; code: number; type: number; delay: number }): void {
    send('md', record);
  },
  /** The result of a command. */
  pb(record: { proto: string; cmdname: string; cmd: number; code: number; result: number }): void {
    send('pb', record);
  },
  /** The time that a request took. */
  vorda(record: { cgi: string; type: number; code: number; time: number }): void {
    send('vorda', record);
  },
  statistic(record: Fields): void {
    send('statistic', record);
  },
};

function send(kind: string, record: Fields): void {
  try {
    const address = pageSetting('usageReportAddress');
    if (address) navigator.sendBeacon(address, JSON.stringify({ kind, ...record }));
  } catch {
    // A report that can't be written or sent is not worth disturbing anyone.
  }
}
