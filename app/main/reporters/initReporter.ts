/*
 * Builds three Reporters from the settings and links them: an error that events reports is passed
 * on to ostrum when it is worth monitoring. Errors from windows enter through reportWindowError,
 * which hands them to events and faultra_ostrum, so they can reach ostrum by the same link.
 */
import { readSettings } from '@base/settings';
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
  // Any platform but darwin counts as win: version 1.2.3 on linux gives ZyvoApp1.2.3-win.
  const sentryVer = `ZyvoApp${enviroment.version_}-${platform === 'darwin' ? 'mac' : 'win'}`;
  logger.info(`InitReporter version ${sentryVer}`);
  const settings = readSettings();
  const ostrum = new Reporter('monitor', settings.monitorAddress, {
    id: settings.monitorProjectId,
    version: sentryVer,
  });
  const faultra_ostrum = new Reporter('crash', settings.crashAddress, {
    productId: settings.crashProductId,
    appKey: settings.crashAppKey,
    faultraType: 'oa',
    env: 'debug',
    process: 'main',
  });
  const events = new Reporter('events', settings.errorReportAddress, {
    appName: 'Zyvo',
    release: sentryVer,
  });
  events.onError = (error) => {
    if (isWorthMonitoring(error)) ostrum.error(error);
  };
  return { ostrum, faultra_ostrum, events, sentryVer };
}

/** A window's reporters send by the main process, which knows their addresses and the proxy. */
export function reportWindowError(
  { events, faultra_ostrum }: Partial<Reporters>,
  message: unknown,
  stack: unknown,
): void {
  if (typeof message !== 'string' || typeof stack !== 'string') return;
  // The stack made here would point at this function, so the window's own replaces it.
  const error = Object.assign(new Error(message), { stack });
  events?.error(error, { process: 'renderer' });
  // These fields go over the reporter's own for this report: 'debug' becomes 'production' and
  // 'main' becomes 'renderer'.
  faultra_ostrum?.error(error, { process: 'renderer', env: 'production' });
}

function isWorthMonitoring(value: unknown): boolean {
  const { message, stack } = errorWrap(value);
  if (!message && !stack) return false;
  return !message.includes('Network Error') && !message.includes('Non-Error promise rejection');
}
