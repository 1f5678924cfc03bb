/*
 * Turns the page requests of a listing into calls for a library's files, and the answers into file
 * nodes. The order is asked for at each request, so a change of it counts from the next page on. A
 * group differs from a whole library in how it pages and in what its sort flag means.
 */
import { FileNode } from '@shared/model/fileNode';
import type { SuffixGroup } from '@shared/requests/diskService';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { mapAnswers } from '@shared/requests/answers';
import { tellFailure } from '@shared/ui';
import { pageLength, type ListingSource } from '@core/listing';
import { sortReverseFor } from './sortDirection';
import type { Order } from './viewParts';

/** Lists a library, or one group of it. */
export function librarySource(
  library: { libId: number; suffixList?: SuffixGroup; groupId?: number },
  order: () => Order,
): ListingSource<FileNode, FileNode> {
  // A group of documents has a command of its own: it pages by version, and its flag means descending.
  const isGroup = Boolean(library.suffixList?.groupId);
  return {
    byCursor: isGroup,
    request(_category, place) {
      const { start, cursor } = place;
      const wished = order();
      const count = pageLength(wished.count, place);
      // `start` and `count` come after the spread, so they win over those of the order. The object
      // is new, so changing its flag below leaves the order untouched.
      const loadParams = { ...wished, start, count, localVersion: cursor };
      // True when the wished flag equals what `sortReverseFor` gives for this field with false.
      // Only a group sends this; a whole library sends the flag as wished.
      const isDescending = loadParams.sortReverse === sortReverseFor(loadParams.sortField, false);
      if (isGroup) loadParams.sortReverse = isDescending;
      const pages = diskServices('PERSON').fetchLibNewPageList({ ...library, loadParams });
      return mapAnswers(pages, (page) => ({
        nodes: (page.FileItem_items ?? []).map((item) => new FileNode(item)),
        finished: Boolean(page.finish_flag),
        isEarly: 'notComplete' in page,
        cursor: page.server_version,
        state: page.change_mark,
      }));
    },
    failed: tellFailure,
  };
}
