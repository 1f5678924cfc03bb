import type { App } from 'vue';
import { report } from '@shared/base/report';

/** Errors that nobody caught are written down and reported; the page goes on. */
export function reportErrors(app: App): void {
  const reportUncaught = (message: string, error?: Partial<Error>) => {
    console.error(error?.stack ?? message);
    report.log({ key: 'quelm.jserror', log: ['[Error]', message, error?.stack ?? ''] });
  };
  window.addEventListener('error', ({ message, error }) => reportUncaught(message, error));
  window.addEventListener('unhandledrejection', ({ reason }) =>
    reportUncaught(String(reason?.message ?? reason?.msg ?? reason), reason),
  );
  app.config.errorHandler = (error, _component, place) => {
    console.error(error);
    const log = ['[Component]', (error as Error | undefined)?.stack ?? String(error), place];
    report.log({ key: 'quelm.vuejserror', log });
  };
}
