import { errorWrap, loggerService } from '../common';

const log = loggerService.getLogger('report');

/** Keeps what a reporter is told in the log folder. */
export class Reporter {
  onError: (error: unknown) => void = () => {};

  constructor(
    private readonly name_: string,
    private configuration_: Record<string, string>,
  ) {}

  setConfig(configuration: Record<string, string>): void {
    this.configuration_ = { ...this.configuration_, ...configuration };
  }

  error(error: unknown): void {
    const { message, stack } = errorWrap(error);
    log.error('%s %j %s', this.name_, this.configuration_, stack ?? message);
    this.onError(error);
  }
}
