import type { SdkError } from '@bridge';
import { store } from '@core/store';
import { resultCodes } from '@protocol/resultCodes';

/** Lists anew what the calling view shows. Hits are not searched again unless something has changed. */
export function refreshView(mod?: string): void {
  store.view(mod).dispatch(mod === 'search' ? 'catchUp' : 'refresh');
}

const { folderGone, fileGone, inboxGone } = resultCodes;
const { folderNameTaken, fileNameTaken, folderIntoItself, notInGroup } = resultCodes;
const gone = new Set<number | undefined>([folderGone, fileGone, inboxGone]);
const outdated = new Set<number | undefined>([
  folderNameTaken,
  fileNameTaken,
  folderIntoItself,
  notInGroup,
]);
const codeOf = (failure: unknown) => (Object(failure) as Partial<SdkError>).ret;

/** The item was deleted elsewhere. */
export function saysGone(failure: unknown): boolean {
  return gone.has(codeOf(failure));
}

/**
 * What an operation found to be gone was deleted elsewhere, what has the wanted name may be new, and the
 * target may have come into the moved folder since. A group that is lost shows its items no longer.
 */
export function refreshIfOutdated(failure: unknown, mod?: string): void {
  if (saysGone(failure) || outdated.has(codeOf(failure))) refreshView(mod);
}
