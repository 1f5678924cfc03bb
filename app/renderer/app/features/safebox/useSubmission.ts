import { oneAtATime, tellFailure } from '@shared/ui';

/** Sends one thing at a time, since a second press would cost a second try, and tells of a failure. */
export function useSubmission(): (work: () => Promise<unknown>) => Promise<void> {
  return oneAtATime((work) => work().catch(tellFailure));
}
