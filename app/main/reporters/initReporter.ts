import { enviroment, errorWrap, logger } from '../common';
import { Reporter } from './reporter';

export interface Reporters {
  /** Front-end monitor. */
  ostrum: Reporter;
  /** Crash reporter. */
  faultra_ostrum: Reporter;
  /** Error events. */
  events: Reporter;
  sentryVer: string;
}

/** Starts the reporters for this release. */
export function InitReporter(platform: NodeJS.Platform = process.platform): Reporters {
  const sentryVer = `ZyvoApp${enviroment.version_}-${platform === 'darwin' ? 'mac' : 'win'}`;
  logger.info(`InitReporter version ${sentryVer}`);
  const ostrum = new Reporter('monitor', { version: sentryVer });
  const events = new Reporter('events', { release: sentryVer });
  events.onError = (error) => {
    if (isWorthMonitoring(error)) ostrum.error(error);
  };
  return { ostrum, faultra_ostrum: new Reporter('crash', { env: 'debug' }), events, sentryVer };
}

function isWorthMonitoring(value: unknown): boolean {
  const { message, stack } = errorWrap(value);
  if (!message && !stack) return false;
  return !message.includes('Network Error') && !message.includes('Non-Error promise rejection');
}
