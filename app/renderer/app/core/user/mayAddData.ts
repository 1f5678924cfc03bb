import { AccountStatus } from '@protocol/accountStatus';
import type { Place } from '../place';
import { store } from '../store';

const isCleaning = () =>
  store.state.userInfo.space_clean_info?.user_status === AccountStatus.cleanup;

/** False, with a notice, while the user's full drive must be cleaned up first. Teams have their own space. */
export function mayAddData(place?: Place): boolean {
  if (place?.team || !isCleaning()) return true;
  // Another machine may have cleaned it up: then that is told, and the next try works.
  const refusal = { isShow: true, isFromActionForbidden: true, isRefresh: true };
  void store.dispatch('userInfo/showSpaceDialog', refusal);
  return false;
}

/**
 * The same for the own drive, which may have been cleaned up in the browser right before. Where nobody can tell,
 * the service decides when the data comes.
 */
export async function mayAddDataByNow(): Promise<boolean> {
  if (!isCleaning()) return true;
  const told = store.dispatch('userInfo/showRestriction');
  return told.then(
    () => !isCleaning(),
    () => true,
  );
}
