import type { Application } from '@shell/api';
import { mainGlobals } from './mainGlobals';

/** A quit in order is over well before. A box that nobody answers must not hold up the system. */
const LONGEST_QUIT = 25_000;

/** Ctrl+C in the terminal that the client was started from, or the end of the user's session. */
export function quitOnSignals(application: Application): void {
  const quit = async (): Promise<void> => {
    const limit = setTimeout(() => application.exit(1), LONGEST_QUIT).unref();
    const { zyvoApp } = mainGlobals;
    if (!zyvoApp) return application.quit();
    // Whoever starts the client again is there to answer.
    application.once('second-instance', () => void (zyvoApp.isQuitting || clearTimeout(limit)));
    const isFirst = await zyvoApp.quit();
    // The user may choose to stay, but not once another quit goes on.
    if (!isFirst && !zyvoApp.isQuitting) clearTimeout(limit);
  };
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => void quit());
}
