import { resultCodes, type DirItem, type FileItem } from '@protocol';
import type { CommandCaller } from './commandCaller';
import type { PageOrder } from './database/entryTable';
import { FOLDER, orderOf, subjectOf, type ListPage, type ListQuery } from './database/listQuery';

type Columns = Partial<Record<PageOrder['column'], number>>;

/** Numbers of the service's orders. */
const folderOrders: Columns = { names: 1, changed: 2 };
const libraryOrders: Columns = { changed: 1, names: 2, taken: 3, sizes: 4 };

const asItCame: PageOrder = { column: 'names', ascending: true };

/**
 * Asks the service for one page and nothing else. Nothing when it has no way to cut the list like
 * that, or can't answer.
 */
export async function askForPage(
  caller: CommandCaller,
  query: ListQuery,
): Promise<ListPage | undefined> {
  const { list, request, suffixes } = query;
  if (request?.count === undefined) return undefined;
  const { start = 0, count } = request;
  if (list.startsWith(FOLDER)) {
    const { column, ascending } = orderOf(query) ?? asItCame;
    const sort_field = folderOrders[column];
    if (!sort_field) return undefined;
    // Times run from the newest on where they aren't reversed, names from the first.
    const reverse_order = column === 'changed' ? ascending : !ascending;
    const wanted = { dir_key: subjectOf(list), start, count, sort_field, reverse_order };
    const { dir_list } = await caller.call('DiskDirBatchList', { dir_list: [wanted] });
    const [listing] = dir_list ?? [];
    if (listing?.retcode !== resultCodes.done) return undefined;
    const totals = { dirs: listing.total_dir_count ?? 0, files: listing.total_file_count ?? 0 };
    return { dirs: texts(listing.dir_list), files: texts(listing.file_list), totals };
  }
  const order = libraryOrderOf(query);
  if (!order.sort_type || start > 0 || suffixes?.length) return undefined;
  const wanted = { lib_id: Number(subjectOf(list)), count, ...order };
  const { FileItem_items: files, finish_flag } = await caller.call('LibNewPageListGet', wanted);
  // How many follow isn't said, only that there are some.
  const total = (files?.length ?? 0) + (finish_flag ? 0 : 1);
  return { dirs: [], files: texts(files), totals: { dirs: 0, files: total } };
}

/** The order of a library's list as the service names it. */
export function libraryOrderOf(query: ListQuery) {
  const { column, ascending } = orderOf(query) ?? asItCame;
  return { sort_type: libraryOrders[column], is_desc_order: !ascending };
}

function texts(items: (DirItem | FileItem)[] = []): string[] {
  return items.map((item) => JSON.stringify(item));
}
