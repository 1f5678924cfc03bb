import type { ItemHolder, ListItem } from '@shared/model/listItem';
import type { Listing } from '@core/listing';

/**
 * The next page for whoever goes through a list that lies below. Answers false when nothing comes for now: after a
 * failure, and for what is no longer listed.
 */
export async function loadMoreOf<Item extends ListItem, Holder extends ItemHolder<Item>>(
  listing: Listing<Item, Holder>,
  holder: Holder,
): Promise<boolean> {
  // Somebody else may have asked for it.
  await listing.settled();
  if (!listing.lists(holder)) return false;
  await listing.loadMore();
  return !listing.hasFailed;
}
