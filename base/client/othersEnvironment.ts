/**
 * For programs that the client opens and that aren't its own: what only this start was told would come
 * back with a link that is followed there.
 */
export function othersEnvironment(): NodeJS.ProcessEnv {
  const others = { ...process.env };
  delete others.ZYVO_SERVICE;
  return others;
}
