/*
 * Answers requests for lists of folders, libraries, the safebox, shares and search results. Folder
 * and library lists go through `lists.read`, whose callback passes on each page with its source; a
 * page from SERVER is marked as the end. Group pictures, the safebox and shares are asked of the
 * service directly, and name searches go to the local database. The recursive fetches visit
 * folders through `walk` and give one closing answer without entries.
 */
import type { DirListing } from '@protocol';
import { CommandFailure } from '../coreCodes';
import { SERVER } from '../driveLists';
import type { ListPage, PageRequest } from '../database/listQuery';
import { DirItem, FileItem, messages, wrap, type PlainRecord } from '../records';
import { libraryOrderOf } from '../pageAlone';
import type { CoreContext } from './coreContext';
import { once, several, type Operations } from './operation';

const PICTURES = 2;

/** Lists answer several times; the last values are whether this is the end, and the source. */
export function listOperations({ caller, lists }: CoreContext): Operations {
  const dirsOf = (page: ListPage) => wrap(DirItem, page.dirs);
  const filesOf = (page: ListPage) => wrap(FileItem, page.files);

  // Asks for a single folder and unpacks its listing from the batch answer. The token and state of
  // the answer are handed on next to it.
  const listSafeBox = async (dirKey: string, safeToken: string) => {
    const answer = await caller.call('SafeBoxDirBatchList', {
      safe_req: { dir_list: [{ dir_key: dirKey, get_type: 0 }] },
      safe_token: safeToken,
    });
    const { safe_rsp, safe_token: token, change_mark: state } = answer;
    return { listing: succeeded(safe_rsp?.dir_list?.[0]), token, state };
  };

  return {
    fetchDirFileList: several(async (answer, dirKey: string) => {
      await lists.read({ list: lists.folder(dirKey) }, (page, source) =>
        answer(dirsOf(page), filesOf(page), source === SERVER, source),
      );
    }),

    fetchDirFilePage: several(async (answer, dirKey: string, request: PageRequest) => {
      await lists.read({ list: lists.folder(dirKey), request }, (page, source) =>
        answer(dirsOf(page), filesOf(page), page.totals, source === SERVER, source, page.state),
      );
    }),

    fetchFileListRecursively: several(async (answer, libId: number, isFirstPage: boolean) => {
      const query = { list: lists.library(libId) };
      await lists.read(
        query,
        (page, source) => answer(filesOf(page), source === SERVER, source),
        isFirstPage,
      );
    }),

    fetchLibraryPage: several(
      async (answer, libId: number, suffixes: string[], request: PageRequest) => {
        await lists.read({ list: lists.library(libId), request, suffixes }, (page, source) =>
          answer(filesOf(page), page.totals.files, source === SERVER, source, page.state),
        );
      },
    ),

    fetchGroupImage: once(async (groupId: number) => {
      const request = { lib_id: PICTURES, group_id: groupId };
      return [wrap(FileItem, (await caller.call('LibNewPageListGet', request)).FileItem_items)];
    }),

    /** `version`: that of the page before; none for the first. */
    fetchGroupPage: once(async (groupId: number, request: PageRequest, version: string) => {
      // The order is spread in as `sort_type` and `is_desc_order`. When the query yields no order,
      // `libraryOrderOf` falls back to names ascending, which gives 2 and false.
      const answer = await caller.call('LibNewPageListGet', {
        lib_id: PICTURES,
        group_id: groupId,
        count: request.count,
        local_version: version,
        change_mark: '',
        ...libraryOrderOf({ list: lists.library(PICTURES), request }),
      });
      const { FileItem_items: files, server_version, finish_flag, change_mark } = answer;
      return [wrap(FileItem, files), server_version, finish_flag, change_mark];
    }),

    fetchDir: once(async (dirKey: string) => {
      const folder = await lists.knownFolder(dirKey);
      // A folder that isn't known is answered with code 0 and an empty value; wrapping it
      // regardless would yield a record without fields that looks like a folder.
      return [folder && new DirItem(folder)];
    }),

    /** Brings the whole tree below a folder into the local database. */
    fetchDirFileListRecursively: several(async (answer, dirKey: string) => {
      await walk(dirKey, async (key) => {
        const { dirs } = await lists.refresh({ list: lists.folder(key) });
        // `refresh` gives folders as JSON text, so each is parsed to get the key that `walk` goes
        // on with.
        return dirs.map((dir) => (JSON.parse(dir) as PlainRecord).dir_key as string);
      });
      // The entries themselves are not handed over; the fifth value, true, says that the whole
      // tree has been visited. If a folder fails, the walk stops and the callback gets the failure
      // instead.
      answer(undefined, undefined, undefined, undefined, true);
    }),

    /** Nothing of the safebox is kept on this machine. */
    fetchSafeBoxList: several(async (answer, dirKey: string, safeToken: string) => {
      const { listing, token, state } = await listSafeBox(dirKey, safeToken);
      const [dirs, files] = [wrap(DirItem, listing.dir_list), wrap(FileItem, listing.file_list)];
      answer(dirs, files, true, SERVER, token, state);
    }),

    fetchSafeBoxListRecursively: several(async (answer, dirKey: string, safeToken: string) => {
      await walk(dirKey, async (key) => {
        const { listing } = await listSafeBox(key, safeToken);
        // A folder without subfolders may come without `dir_list`; the empty array ends that
        // branch.
        return (listing.dir_list ?? []).map((dir) => dir.dir_key!);
      });
      answer(undefined, undefined, undefined, undefined, true);
    }),

    fetchRecentShareList: several(async (answer) => {
      const { item } = await caller.call('ZyvoShareList', { order: 0 });
      answer(wrap(messages.ShareItem, item), false, true, SERVER);
    }),

    /** At most `count` records of the local database whose names hold the text. */
    searchFileFromDB: once(async (text: string, count = 100) => [
      wrap(FileItem, await lists.search('files', text, count)),
    ]),

    searchDirFromDB: once(async (text: string, count = 100) => [
      wrap(DirItem, await lists.search('dirs', text, count)),
    ]),
  };
}

/**
 * A batch command can succeed while the folder in it was refused, so the folder's own code is
 * checked here. A code of 0 or none passes, and a missing listing reads as an empty one.
 */
function succeeded(listing: DirListing | undefined): DirListing {
  if (listing?.retcode) throw new CommandFailure(listing.retcode);
  return listing ?? {};
}

/**
 * Visits `top` and all folders below it, one request at a time.
 */
async function walk(top: string, foldersIn: (key: string) => Promise<string[]>): Promise<void> {
  const seen = new Set([top]);
  // A Set's iteration also reaches keys added while it runs, so `seen` is both the queue and the
  // record of what was visited. If A holds B and C, and B holds D, the order is A, B, C, D. A key
  // that turns up again is not added twice, so even a circle of folders comes to an end.
  for (const key of seen) {
    for (const folder of await foldersIn(key)) seen.add(folder);
  }
}
