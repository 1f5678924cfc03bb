/** When a dead browser last made the client start itself anew; a new start inherits it. */
export const REOPENED = 'ZYVO_REOPENED';

/**
 * For programs that the client opens and that aren't its own: what only this start was told would come
 * back with a link that is followed there.
 */
export function othersEnvironment(): NodeJS.ProcessEnv {
  const others = { ...process.env };
  delete others.ZYVO_SERVICE;
  delete others[REOPENED];
  return others;
}
