/*
 * Asks the native SDK for the drive's lists and turns its answers into the pages and envelopes
 * that callers receive. Most requests can be answered several times; a selector made by
 * answerSelection decides which answers are passed on and whether they are early or final. Methods
 * returning SdkReadbale hand on each selected answer, while those returning a promise settle once.
 * Folder and library pages arrive already cut, whereas safebox and share pages are sorted and cut
 * here. Picture groups are collected page by page in the one state that requests share,
 * shownGroup_.
 */
import type {
  BatchRecord,
  FolderLoadParams,
  JsonEnvelope,
  LibraryRecord,
  ListingRecord,
  LoadParams,
  RecentShareRecord,
  SafeBoxRecord,
  SdkError,
} from '@bridge';
import type { DirItem } from '@protocol';
import type { NativeRecord } from '@native/api/core';
import { Invoker } from './build';
import { answerSelection, type Selected, type SelectionOptions } from './answerSelection';
import { isListName } from './listNames';
import { safeBoxOrder, shareOrder, type Comparator } from './listOrder';
import {
  envelope,
  listingEnvelope,
  listingRecord,
  plain,
  type NativeListing,
} from './listingRecords';
import { pageOfBoth, selectFirst } from './paging';
import { SdkReadbale } from './sdkReadbale';

const PICTURES = 2;

/**
 * The beginning of a picture group as far as it has been fetched, without gaps. Further pages are
 * appended, so a position in files is also the position in the group.
 */
interface ShownGroup {
  /**
   * Group, sort field and direction joined by commas, as in "1,2,true". Another order is another
   * run and cannot be continued.
   */
  key: string;
  files: NativeRecord[];
  /** Tells the service where the next page begins. */
  version: string;
  /**
   * Once this is set, a page beyond the end is answered from files without asking the service.
   */
  isWhole: boolean;
  /** The service's mark for all of them; none where they were answered in different states. */
  state: string | undefined;
}

/**
 * The start of each fresh run. It is shared, so its files must not be changed in place;
 * groupUntil_ builds a new array instead.
 */
const nothingShown = { key: '', files: [], version: '', isWhole: false, state: undefined };

/**
 * The safebox answer while its folders and files are still native records, before a page of them
 * is made plain.
 */
type NativeSafeBox = SafeBoxRecord<NativeRecord, NativeRecord>;

/**
 * The lists of the drive: folders, libraries, safebox and shares. Multi-shot lists answer first
 * from the local database and then with what the server says; folders always come before files.
 */
export class DriveListings extends Invoker {
  /** The picture group that was listed last, in the order that was asked for. */
  private shownGroup_?: ShownGroup;

  /** Asks for a list and listens to it in one call, for which a page need not wait. */
  followList(
    name: string,
    args: unknown[],
    received: (value: unknown) => void,
    failed?: (error: SdkError) => void,
  ): void {
    // The name is used to pick a method of this object, so the check keeps the other methods out
    // of reach. It throws at once and does not go through failed.
    if (!isListName(name)) throw new TypeError(`"${name}" is not a list`);
    // A method taken by its name loses its object, so it is bound again.
    const list = this[name].bind(this) as (...args: unknown[]) => SdkReadbale<unknown>;
    list(...args).then(received, failed);
  }

  /** One sorted page of a folder. */
  fetchDirFileList(dirKey: string, params: FolderLoadParams): SdkReadbale<ListingRecord> {
    const result = new SdkReadbale<ListingRecord>();
    // One selector serves all answers to this request, so it is made outside the callback.
    const select = answerSelection();
    this.sdk_.invokeCallback('fetchDirFilePage', dirKey, params, (error, answer) => {
      if (!answer) return result.error(error!);
      const [dirs, files, totals, finished, source, state] = answer;
      // Emptiness is judged by the whole folder. A page from 8 on in a folder of 8 has no items,
      // yet the folder is not empty.
      const length = totals.dirs + totals.files;
      const selected = select({ finished, source, isEmpty: length === 0 });
      // An answer that is not selected is passed over in silence; a later one may still come.
      if (!selected) return;
      result.setValue({
        ...listingRecord(dirKey, plain(dirs), plain(files), reachesEnd(params, length), totals),
        // The service has cut a page without a state while the whole list is on its way.
        ...((selected === 'early' || state === undefined) && { notComplete: true }),
        state,
      });
    });
    return result;
  }

  fetchDirFileBatchList(
    dirKey: string,
    params: FolderLoadParams,
  ): SdkReadbale<JsonEnvelope<BatchRecord>> {
    // Each answer of the page gives an envelope of its own. Params without a count leave the
    // finish flag false.
    return map(this.fetchDirFileList(dirKey, params), (page) =>
      envelope<BatchRecord>({ pdir_key: dirKey, dir_list: [page] }),
    );
  }

  /** All folders of a folder. */
  fetchDirList(dirKey: string): SdkReadbale<JsonEnvelope<ListingRecord>> {
    // The files are taken out before the envelope is built, so that it carries folders alone.
    return map(this.fetchDirFileListGreedy(dirKey, true, true), (listing) =>
      listingEnvelope({ ...listing, file_list: [] }),
    );
  }

  /** All files of a folder. */
  fetchFileList(dirKey: string): SdkReadbale<ListingRecord> {
    // The greedy listing holds native records, so the files are made plain before they are handed
    // out.
    return map(this.fetchDirFileListGreedy(dirKey, true, true), (listing) => ({
      ...listing,
      dir_list: [],
      file_list: plain(listing.file_list),
    }));
  }

  /** Everything in a folder, as the server knows it. */
  async fetchDirFileListAll(dirKey: string): Promise<JsonEnvelope<ListingRecord>> {
    // An early answer from the local database is skipped. If the service then fails, the promise
    // rejects although kept data was there.
    return listingEnvelope(await this.firstAnswer_(dirKey, (selected) => selected === 'final'));
  }

  /**
   * Leaves folders and files as native records; callers that need plain ones convert them. Both
   * flags go to the selector unchanged.
   */
  fetchDirFileListGreedy(dirKey: string, greedy = true, every = false): SdkReadbale<NativeListing> {
    const result = new SdkReadbale<NativeListing>();
    this.listDir_(dirKey, { greedy, every }, (error, listing) => {
      if (listing) result.setValue(listing);
      else result.error(error!);
    });
    return result;
  }

  fetchDirFileListGreedyPromise(dirKey: string, greedy = true): Promise<NativeListing> {
    // Accepts whichever selected answer comes first, be it early or final.
    return this.firstAnswer_(dirKey, () => true, greedy);
  }

  async fetchDir(dirKey: string): Promise<{ dir_item: DirItem | undefined }> {
    const [dir] = await this.sdk_.invoke('fetchDir', dirKey);
    // An unknown folder gives an undefined dir_item and no error, which fetchDirPath relies on to
    // stop.
    return { dir_item: dir?.toJsObject() };
  }

  /** The folders from the top down to this one; empty when the local database doesn't hold it. */
  async fetchDirPath(dirKey: string): Promise<{ items: DirItem[] }> {
    const items: DirItem[] = [];
    const seen = new Set<string>();
    // Climbs from the folder to its parents until one has no parent key. The seen keys end the
    // walk if parents form a circle: with A in B and B in A it stops after two steps.
    for (let key = dirKey; key && !seen.has(key);) {
      seen.add(key);
      const { dir_item } = await this.fetchDir(key);
      // If a folder further up is missing, the path found so far is returned and begins below the
      // gap.
      if (!dir_item) break;
      // Parents are found last but belong first: child, parent, main becomes main, parent, child.
      items.unshift(dir_item);
      key = dir_item.pdir_key ?? '';
    }
    return { items };
  }

  /** One sorted page of a library: 1 documents, 2 pictures, 3 music, 4 videos. */
  fetchLibFileList(
    libId: number,
    groupId: number,
    options: { suffixList?: string[] } | undefined,
    params: LoadParams,
  ): SdkReadbale<JsonEnvelope<LibraryRecord>> {
    // Group 0 means no group, so such pictures are paged like any other library.
    if (libId === PICTURES && groupId) return this.pictureGroupPage_(groupId, params);
    const result = new SdkReadbale<JsonEnvelope<LibraryRecord>>();
    const select = answerSelection();
    const suffixes = options?.suffixList ?? [];
    this.sdk_.invokeCallback('fetchLibraryPage', libId, suffixes, params, (error, answer) => {
      if (!answer) return result.error(error!);
      const [files, total, finished, source, state] = answer;
      // As with folders, the total decides about emptiness, since a page behind the end has no
      // files either.
      const selected = select({ finished, source, isEmpty: total === 0 });
      if (!selected) return;
      // Marked as not complete under the same two conditions as a folder page.
      const isEarly = selected === 'early' || state === undefined;
      result.setValue(libraryPage(files, total, params, isEarly, state));
    });
    return result;
  }

  /**
   * Gives the whole library and filters it by ending here, so the total counts the matching files
   * alone. The suffixes must be in small letters without a dot.
   */
  fetchLibFileListRecursively(
    libId: number,
    suffixList: string[] | undefined,
    isFirstPage: boolean,
    greedy = true,
  ): SdkReadbale<{ total_file_count: number; file_list: NativeRecord[]; notComplete?: true }> {
    const result = new SdkReadbale<{
      total_file_count: number;
      file_list: NativeRecord[];
      notComplete?: true;
    }>();
    const select = answerSelection({ greedy });
    const operation = 'fetchFileListRecursively';
    this.sdk_.invokeCallback(operation, libId, isFirstPage, (error, answer) => {
      if (!answer) return result.error(error!);
      const [all, finished, source] = answer;
      const files = all.filter((file) => hasSuffix(String(file.filename), suffixList));
      // Judged after filtering: a library with files but none of the wanted endings counts as
      // empty.
      const selected = select({ finished, source, isEmpty: files.length === 0 });
      if (!selected) return;
      // Callers that are not greedy get early answers without the mark.
      const early = greedy && selected === 'early';
      result.setValue({
        total_file_count: files.length,
        file_list: files,
        ...(early && { notComplete: true }),
      });
    });
    return result;
  }

  /** Resolves once the whole library is known. */
  fetchLibFileListRecursivelyPromise(
    libId: number,
    isFirstPage: boolean,
    greedy = true,
  ): Promise<void> {
    return new Promise((resolve, reject) => {
      const operation = 'fetchFileListRecursively';
      this.sdk_.invokeCallback(operation, libId, isFirstPage, (error, answer) => {
        if (!answer) return reject(error);
        // A greedy call waits for an answer with the finished flag, others take the first. Answers
        // after that change nothing, since a promise settles once.
        if (!greedy || answer[1]) resolve();
      });
    });
  }

  async fetchGroupImage(
    groupId: number,
  ): Promise<{ total_file_count: number; file_list: NativeRecord[] }> {
    const [files] = await this.sdk_.invoke('fetchGroupImage', groupId);
    return { total_file_count: files.length, file_list: files };
  }

  /** The first `start + count` items of a list in the comparator's order, not sorted. */
  sliceforArray<Item>(
    start: number,
    count: number,
    list: readonly Item[],
    compare?: (left: Item, right: Item) => number,
  ): Item[] {
    return selectFirst(start, count, list, compare);
  }

  /** One sorted page of a safebox folder, and the fresh safe token. */
  fetchSafeBoxList(
    dirKey: string,
    safeToken: string,
    params: FolderLoadParams,
  ): SdkReadbale<JsonEnvelope<SafeBoxRecord>> {
    // Each answer is sorted and cut anew from the complete list, so an early and a later answer
    // show the same range of positions.
    return map(this.fetchSafeBoxListGreedy(dirKey, safeToken), ({ safe_rsp, safe_token }) => {
      const [listing] = safe_rsp.dir_list;
      const dirs = sorted(listing.dir_list, params, safeBoxOrder('dir', params));
      const files = sorted(listing.file_list, params, safeBoxOrder('file', params));
      // Folders and files are cut as one run, so both are sorted in full before the page is taken.
      const page = pageOfBoth(dirs, files, params.start, params.count);
      const inner = {
        ...listing,
        dir_list: plain(page.dirs),
        file_list: plain(page.files),
        finish_flag: reachesEnd(params, dirs.length + files.length),
      };
      // The token of this very answer is handed on with its page.
      return envelope<SafeBoxRecord>({ safe_rsp: { dir_list: [inner] }, safe_token });
    });
  }

  fetchSafeBoxListGreedy(
    dirKey: string,
    safeToken: string,
    greedy = true,
  ): SdkReadbale<NativeSafeBox> {
    const result = new SdkReadbale<NativeSafeBox>();
    const select = answerSelection({ greedy });
    this.sdk_.invokeCallback('fetchSafeBoxList', dirKey, safeToken, (error, answer) => {
      if (!answer) return result.error(error!);
      const [dirs, files, finished, source, token, state] = answer;
      if (!select({ finished, source, isEmpty: dirs.length + files.length === 0 })) return;
      // The listing counts as finished because it holds the whole folder. Its dir_key is taken out
      // here and given back as pdir_key.
      const { dir_key, ...listing } = listingRecord(dirKey, dirs, files, true);
      result.setValue({
        safe_rsp: { dir_list: [{ retcode: 0, ...listing, pdir_key: dir_key, state }] },
        safe_token: token,
      });
    });
    return result;
  }

  /** One sorted page of the share links. */
  async fetchRecentShareList({ start, count, ...order }: LoadParams): Promise<RecentShareRecord> {
    // Needs the final list before anything can be sorted, so there is no early page.
    const { share_list, finish_flag, server_version } = await this.fetchRecentShareListGreedy();
    const compare = shareOrder({ start, count, ...order });
    // Without a comparator the given order stays. Sorting works on a copy, as sort would otherwise
    // reorder the list it was given.
    const shares = compare ? [...share_list].sort(compare) : share_list;
    // The flag is that of the whole list and does not depend on start and count.
    return { share_list: plain(shares.slice(start, start + count)), finish_flag, server_version };
  }

  fetchRecentShareListGreedy(greedy = true): Promise<{
    share_list: NativeRecord[];
    total_share_count: number;
    finish_flag: 0 | 1;
    server_version: '';
  }> {
    return new Promise((resolve, reject) => {
      this.sdk_.invokeCallback('fetchRecentShareList', true, (error, answer) => {
        if (!answer) return reject(error);
        const [shares, more, finished, source] = answer;
        const selected = answerSelection()({ finished, source, isEmpty: true });
        // A greedy call waits for the final answer. Otherwise the first answer resolves the
        // promise, and later ones have no effect.
        if (greedy && selected !== 'final') return;
        resolve({
          share_list: shares,
          total_share_count: shares.length,
          finish_flag: more ? 0 : 1,
          server_version: '',
        });
      });
    });
  }

  /** Resolves once the local database holds the whole tree below the folder. */
  fetchDirFileListRecursively(dirKey: string, greedy = true): Promise<void> {
    return this.walk_('fetchDirFileListRecursively', [dirKey], greedy);
  }

  /**
   * Works as for folders, with the safe token as a further argument.
   */
  fetchSafeBoxListRecursively(dirKey: string, safeToken: string, greedy = true): Promise<void> {
    return this.walk_('fetchSafeBoxListRecursively', [dirKey, safeToken], greedy);
  }

  /**
   * Answers once: the promise for the collected group is turned into the kind of result that the
   * other library pages give.
   */
  private pictureGroupPage_(
    groupId: number,
    params: LoadParams,
  ): SdkReadbale<JsonEnvelope<LibraryRecord>> {
    const result = new SdkReadbale<JsonEnvelope<LibraryRecord>>();
    this.groupUntil_(groupId, params)
      .then(({ files, state }) => {
        const page = files.slice(params.start, params.start + params.count);
        // The total is the number of files fetched so far. If the group ends within the page,
        // start + count exceeds it and the page is marked as the last.
        result.setValue(libraryPage(page, files.length, params, false, state));
      })
      .catch((error: SdkError) => result.error(error));
    return result;
  }

  /** The group's files up to the end of the page. Only what no page before has brought is asked for. */
  private async groupUntil_(groupId: number, params: LoadParams): Promise<ShownGroup> {
    const key = [groupId, params.sortField, params.sortReverse].join();
    // A page from 0 drops the run and asks afresh, which is how new pictures come into view. Later
    // pages go on with the run if group and order are the same.
    const isShown = params.start > 0 && this.shownGroup_?.key === key;
    const shown = isShown ? this.shownGroup_! : nothingShown;
    const { files, version, isWhole, state } = shown;
    // What is missing up to the end of the page: start 1 and count 2 with 2 files held asks for 1.
    // A jump ahead also asks for the files between, so no gap arises.
    const count = params.start + params.count - files.length;
    if (isWhole || count <= 0) return shown;
    const request = { ...params, count };
    const answer = await this.sdk_.invoke('fetchGroupPage', groupId, request, version);
    // Replaced by a new object, so files handed out earlier stay as they were. The state is kept
    // while all answers agree; once two differ it becomes undefined, as no single mark fits the
    // mixed list.
    return (this.shownGroup_ = {
      key,
      files: [...files, ...answer[0]],
      version: answer[1],
      isWhole: answer[2],
      state: files.length === 0 || state === answer[3] ? answer[3] : undefined,
    });
  }

  /**
   * The common path of the folder lists that are not paged. It may call received several times,
   * with either an error or a listing and how it was selected.
   */
  private listDir_(
    dirKey: string,
    options: SelectionOptions,
    received: (error: SdkError | null, listing?: NativeListing, selected?: Selected) => void,
  ): void {
    const select = answerSelection(options);
    this.sdk_.invokeCallback('fetchDirFileList', dirKey, (error, answer) => {
      if (!answer) return received(error);
      const [dirs, files, finished, source] = answer;
      const selected = select({ finished, source, isEmpty: dirs.length + files.length === 0 });
      if (selected) received(null, listingRecord(dirKey, dirs, files, finished), selected);
    });
  }

  /**
   * Waits for the first selected answer that the caller wants. An error before that rejects;
   * whatever comes later is ignored by the settled promise.
   */
  private firstAnswer_(
    dirKey: string,
    isWanted: (selected: Selected) => boolean,
    greedy = true,
  ): Promise<NativeListing> {
    return new Promise((resolve, reject) => {
      this.listDir_(dirKey, { greedy }, (error, listing, selected) => {
        if (!listing) reject(error);
        else if (isWanted(selected)) resolve(listing);
      });
    });
  }

  private walk_(
    operation: 'fetchDirFileListRecursively' | 'fetchSafeBoxListRecursively',
    args: string[],
    greedy: boolean,
  ): Promise<void> {
    return new Promise((resolve, reject) => {
      this.sdk_.invokeCallback(operation, ...args, (error, answer) => {
        if (!answer) return reject(error);
        // The fifth value of the answer tells that the walk is done. A call that is not greedy
        // resolves with the first answer, while the walk may still be going on.
        if (!greedy || answer[4]) resolve();
      });
    });
  }
}

/**
 * The page must reach past the total for a flag of 1: start 1 and count 1 of 2 files gives 0,
 * start 0 and count 100 of 3 gives 1. Folder pages use reachesEnd instead, where touching the end
 * is enough.
 */
function libraryPage(
  files: NativeRecord[],
  total: number,
  { start, count }: LoadParams,
  isEarly: boolean,
  state: string | undefined,
): JsonEnvelope<LibraryRecord> {
  return envelope<LibraryRecord>({
    FileItem_items: plain(files),
    finish_flag: start + count > total ? 1 : 0,
    server_version: '',
    ...(isEarly && { notComplete: true }),
    change_mark: state,
  });
}

/**
 * True when the page touches or passes the end: 4 + 4 of 8 is true, 3 + 2 of 8 is false. Without a
 * count it is false, whatever the length.
 */
function reachesEnd({ start = 0, count }: FolderLoadParams, length: number): boolean {
  return count !== undefined && start + count >= length;
}

/**
 * Field 0 keeps the order the items came in and returns the same array. Any other field sorts a
 * copy, so the native list is left as it was.
 */
function sorted(
  items: NativeRecord[],
  params: FolderLoadParams,
  compare: Comparator,
): NativeRecord[] {
  return params.sortField === 0 ? items : [...items].sort(compare);
}

/** The ending after the last dot, in small letters; none for names like ".profile" and "file.". */
function hasSuffix(filename: string, suffixes: string[] | undefined): boolean {
  // No suffixes means no filter, so every name passes.
  if (!suffixes?.length) return true;
  const dot = filename.lastIndexOf('.');
  // The dot must not be the first character, which rules out ".profile". "Report.DOCX" gives
  // "docx"; the suffixes themselves are not changed to small letters.
  return dot > 0 && suffixes.includes(filename.slice(dot + 1).toLowerCase());
}

/**
 * Passes on each value, changed, and each error, so a source that answers twice gives two answers
 * here as well.
 */
function map<From, To>(source: SdkReadbale<From>, change: (value: From) => To): SdkReadbale<To> {
  const result = new SdkReadbale<To>();
  source.then(
    (value) => result.setValue(change(value)),
    (error) => result.error(error),
  );
  return result;
}
