import type { Dialogs } from '@shell';
import { enviroment, errorWrap, isNetDomainError, logger } from '../common';

export interface CrashParts {
  dialogs: Dialogs;
  report(error: Error): void;
  /** For the failure that ends the client. */
  reportCrash(error: Error): void;
  quit(): void;
}

/** A failure of the network is reported; any other that nobody caught ends the client in order. */
export function installCrashHandlers({ dialogs, report, reportCrash, quit }: CrashParts): void {
  const tellDeveloper = (text: string): void => {
    if (enviroment.devMode) void dialogs.showErrorBox('ERROR', text);
  };
  const crash = (reason: unknown): void => {
    reportCrash(errorWrap(reason));
    quit();
  };
  process.on('uncaughtException', (error) => {
    const text = `[global] uncaught error:${String(error)}, stack:${error?.stack}`;
    logger.error(text);
    tellDeveloper(text);
    if (isNetDomainError(error)) report(errorWrap(error));
    else crash(error);
  });
  process.on('unhandledRejection', (reason) => {
    const { message, stack } = errorWrap(reason);
    const text = `[global] unhandled reject:${stack ?? message}`;
    logger.error(text);
    tellDeveloper(text);
    crash(reason);
  });
}
