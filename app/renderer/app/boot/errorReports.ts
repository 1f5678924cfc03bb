/*
 * Sends uncaught errors of the window, of promises and of Vue components to the console, to the
 * bridge as `zv:error`, and to the report log. Component errors have a key of their own there.
 */
import type { App } from 'vue';
import { failureText } from '@shared/base/failureText';
import { bridge } from '@shared/bridge';
import { report } from '@shared/base/report';

declare global {
  interface Window {
    /** This window's crash monitor and error reporter. */
    Ostrum: { error(message: string, stack?: string): void };
  }
}

/** Errors that nobody caught are written down and reported; the page goes on. */
export function reportErrors(app: App): void {
  window.Ostrum = { error: (message, stack = '') => bridge().emit('zv:error', message, stack) };
  // What was thrown need not be an Error, so message and stack each have a fallback.
  const reportUncaught = (message: string, error?: Partial<Error>) => {
    console.error(error?.stack ?? message);
    window.Ostrum.error(error?.message ?? message, error?.stack);
    report.log({ key: 'quelm.jserror', log: ['[Error]', message, error?.stack ?? ''] });
  };
  window.addEventListener('error', ({ message, error }) => reportUncaught(message, error));
  // A reason without a failure text is passed over in silence.
  window.addEventListener('unhandledrejection', ({ reason }) => {
    if (failureText(reason))
      reportUncaught(String(reason?.message ?? reason?.msg ?? reason), reason);
  });
  // With this handler set, Vue hands component errors here instead of logging or throwing them
  // itself, hence the console line.
  app.config.errorHandler = (error, _component, place) => {
    console.error(error);
    window.Ostrum.error(String(error), (error as Error | undefined)?.stack);
    const log = ['[Component]', (error as Error | undefined)?.stack ?? String(error), place];
    report.log({ key: 'quelm.vuejserror', log });
  };
}
