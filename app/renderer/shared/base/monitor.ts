import { report } from './report';

/** What is measured of the start. */
export const MonitorType = {
  pageShowTime: 'pageShowTime',
  listShowTime: 'listShowTime',
  domReadyTime: 'domReadyTime',
  cssReadyTime: 'cssReadyTime',
  renderStartTime: 'renderStartTime',
  webviewStartTime: 'webviewStartTime',
  mainInitTime: 'mainInitTime',
  startupTime: 'startupTime',
} as const;

export type MonitorId = keyof typeof MonitorType;

const LONGEST_TIME = 6000;
const LONGEST_LOGIN = 3000;

/** How long the client takes to show its window and the first folder. Odd values are left out. */
export class StartMonitor {
  private mainBaseTime = Number.NaN;
  private mainStartTime = Number.NaN;
  private mainIpcTime = Number.NaN;
  private config: Record<string, unknown> = {};

  constructor(
    private readonly send: (record: Record<string, unknown>) => void,
    private readonly renderBaseTime = performance.timeOrigin ?? 0,
    private readonly isQuiet = import.meta.env?.DEV === true,
  ) {}

  /** When the login had finished. */
  setMainBaseTime(time: number): void {
    this.mainBaseTime = time;
  }
  /** When the main process began its start. */
  setMainStartTime(time: number): void {
    this.mainStartTime = time;
  }
  /** How long the login took. */
  setMainIpcTime(duration: number): void {
    this.mainIpcTime = duration;
  }
  /** Sent along with every report. */
  setConfig(config: Record<string, unknown>): void {
    this.config = { ...this.config, ...config };
  }

  /** Counted from the login's end with `main`, else from the page's own start. */
  reportTime(id: MonitorId, time: number, main = false): void {
    this.reportTimeLength(id, time - (main ? this.mainBaseTime : this.renderBaseTime));
  }
  reportCurrentTime(id: MonitorId, main = false): void {
    if (id === 'listShowTime') this.reportWholeStart();
    this.reportTime(id, Date.now(), main);
  }
  reportTimeLength(id: MonitorId, length: number): void {
    if (this.isQuiet || !(length < LONGEST_TIME)) return;
    console.log(`report id ${id} ,time ${length}`);
    this.send({ ...this.config, id, time: length });
  }

  info(message: string): void {
    if (!this.isQuiet) this.send({ ...this.config, info: message });
  }
  report(error: unknown): void {
    if (!this.isQuiet) this.send({ ...this.config, error: String(error) });
  }

  /** A user who typed a password at the login would spoil the measurement. */
  private reportWholeStart(): void {
    if (this.isQuiet) return;
    console.log(`the main ipc time is ${this.mainIpcTime}`);
    if (!(this.mainIpcTime <= LONGEST_LOGIN)) return;
    const length = Date.now() - this.mainStartTime;
    if (length < LONGEST_TIME) console.log(`the total start time is ${length}`);
    this.reportTimeLength('startupTime', length);
  }
}

export const monitor = new StartMonitor((record) => report.beacon('start', record));
