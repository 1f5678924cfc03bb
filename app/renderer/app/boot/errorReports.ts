import type { App } from 'vue';
import { report } from '../core/report';

/** Errors that nobody caught are reported; the page goes on. */
export function reportErrors(app: App): void {
  window.addEventListener('error', ({ error, message }) => {
    const log = ['[Error]', message, (error as Error | undefined)?.stack ?? ''];
    report.log({ key: 'quelm.jserror', log });
  });
  app.config.errorHandler = (error, _component, place) => {
    console.error(error);
    const log = ['[Component]', (error as Error | undefined)?.stack ?? String(error), place];
    report.log({ key: 'quelm.vuejserror', log });
  };
}
