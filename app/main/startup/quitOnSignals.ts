import type { Application } from '@shell/api';
import { mainGlobals } from './mainGlobals';

/** A quit in order is over well before. A box that nobody answers must not hold up the system. */
const LONGEST_QUIT = 25_000;

/** Ctrl+C in the terminal that the client was started from, or the end of the user's session. */
export function quitOnSignals(application: Application): void {
  const quit = async (): Promise<void> => {
    const limit = setTimeout(() => application.exit(1), LONGEST_QUIT).unref();
    // Whoever starts the client again is there to answer.
    application.once('second-instance', () => {
      if (mainGlobals.zyvoApp?.isQuitting === false) clearTimeout(limit);
    });
    if (!(await quitInOrder(application))) clearTimeout(limit);
  };
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => void quit());
}

/** A start that names another service opens its client in place of this one. */
export function quitForOtherService(application: Application): void {
  application.on('other-service', (stay) => {
    void quitInOrder(application).then((isQuitting) => isQuitting || stay());
  });
}

/** Answers whether the client ends: its user may choose to stay, but not once another quit goes on. */
async function quitInOrder(application: Application): Promise<boolean> {
  const { zyvoApp } = mainGlobals;
  if (zyvoApp) return (await zyvoApp.quit()) || zyvoApp.isQuitting;
  application.quit();
  return true;
}
