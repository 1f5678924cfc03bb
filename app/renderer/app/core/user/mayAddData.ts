import { AccountStatus } from '@protocol/accountStatus';
import type { Place } from '../place';
import { store } from '../store';

/** False, with a notice, while the user's full drive must be cleaned up first. Teams have their own space. */
export async function mayAddData(place?: Place): Promise<boolean> {
  const isFull = () => store.state.userInfo.space_clean_info?.user_status === AccountStatus.cleanup;
  if (place?.team || !isFull()) return true;
  const refusal = { isShow: true, isFromActionForbidden: true, isRefresh: true };
  await store.dispatch('userInfo/showSpaceDialog', refusal);
  return !isFull();
}
