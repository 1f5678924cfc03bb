import { failureText } from '@shared/base/failureText';
import { zvToast } from '@shared/ui';

/** Sends one thing at a time, since a second press would cost a second try, and tells of a failure. */
export function useSubmission(): (work: () => Promise<unknown>) => Promise<void> {
  let isBusy = false;
  return async (work) => {
    if (isBusy) return;
    isBusy = true;
    try {
      await work();
    } catch (failure) {
      zvToast.error(failureText(failure));
    } finally {
      isBusy = false;
    }
  };
}
