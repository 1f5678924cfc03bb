import type { ServiceRecord } from '@bridge';
import { FileNode } from '@shared/model/fileNode';
import { Listing } from '@core/listing';
import { namespace as diskServices } from '@shared/requests/diskServices';
import type { SuffixGroup } from '@shared/requests/diskService';
import { untypedStore as store } from '@core/store';
import { zvToast } from '@shared/ui';

/** The service's collections of files from all folders. */
export const Library = { documents: 1, pictures: 2, music: 3, videos: 4 } as const;

export interface LibraryListingOptions {
  /** The view whose order and page size count. */
  alias: string;
  libId: number;
  suffixList?: SuffixGroup;
  groupId?: number;
}

/** Lists a library, or one group of it, into the node that stands for it. */
export function createLibraryListing(options: LibraryListingOptions): Listing {
  const { alias, ...library } = options;
  // A group of documents is listed by a command of its own, whose flag means descending.
  const isGroup = Boolean(library.suffixList?.groupId);
  const sortReverse = (): boolean =>
    isGroup
      ? !store.getters[`${alias}/curSortItem`].reverse
      : store.getters[`${alias}/sortReverse`];

  return new Listing({
    request: (category, start) =>
      diskServices('PERSON').fetchLibNewPageList({
        ...library,
        loadParams: {
          start,
          ...store.state[alias].loadParams,
          sortReverse: sortReverse(),
          localVersion: start === 0 ? '' : category.getLocalVersion(),
        },
      }),
    read(answer, category) {
      category.setLocalVersion(answer.server_version);
      const items: ServiceRecord[] = answer.FileItem_items ?? [];
      return {
        nodes: items.map((item) => new FileNode(item)),
        finished: Boolean(answer.finish_flag),
      };
    },
    failed: ({ msg }) => zvToast.error(msg),
  });
}

/** Loads the first page of a category, or the next one. */
export async function loadPage(listing: Listing, category: FileNode): Promise<void> {
  if (listing.loading || category.isLoadDone()) return;
  if (category.getKidCount() === 0) await listing.load(category);
  else await listing.loadMore();
}
