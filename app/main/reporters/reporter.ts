import { errorWrap, loggerService, webClient, withoutSecrets } from '../common';

type Fields = Record<string, string>;

const log = loggerService.getLogger('report');
const PATIENCE = 5000;
const LONGEST_TEXT = 8000;
/** An error in a loop must fill neither the network nor the log. */
const limit = { reports: 30, within: 60_000 };

/** Keeps errors in the log folder, and posts them as JSON to its address when it has one. */
export class Reporter {
  onError: (error: unknown) => void = () => {};
  private readonly sending_ = new Set<Promise<unknown>>();
  private times_: number[] = [];

  constructor(
    private readonly name_: string,
    private readonly address_: string,
    private configuration_: Fields,
  ) {}

  setConfig(configuration: Fields): void {
    this.configuration_ = { ...this.configuration_, ...configuration };
  }

  /** `fields` hold for this report only. Never throws. */
  error(error: unknown, fields: Fields = {}): void {
    if (!this.hasRoom_()) return;
    const wrapped = errorWrap(error);
    const [message, stack] = withoutSecrets([wrapped.message, wrapped.stack ?? '']).map((text) =>
      text.slice(0, LONGEST_TEXT),
    );
    const report = { reporter: this.name_, ...this.configuration_, ...fields, message, stack };
    log.error('%j', report);
    if (this.address_) this.send_(JSON.stringify(report));
    this.onError(error);
  }

  /** Resolves when the reports on their way have arrived or were given up. */
  async flush(): Promise<void> {
    await Promise.all(this.sending_);
  }

  private hasRoom_(): boolean {
    const now = performance.now();
    this.times_ = this.times_.filter((time) => now - time < limit.within);
    return this.times_.length < limit.reports && this.times_.push(now) > 0;
  }

  private send_(body: string): void {
    const headers = { 'content-type': 'application/json' };
    const sent = webClient
      .request(this.address_, {
        method: 'POST',
        headers,
        body,
        signal: AbortSignal.timeout(PATIENCE),
      })
      .then(
        (answer) => answer.destroy(),
        (error: unknown) => log.warn(`${this.name_} can't send: ${String(error)}`),
      )
      .finally(() => this.sending_.delete(sent));
    this.sending_.add(sent);
  }
}
