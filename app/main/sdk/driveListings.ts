import type { JsonEnvelope, LoadParams, SdkError, ServiceRecord } from '@bridge/records';
import type { NativeRecord } from '@native/sdk/core';
import { Invoker } from './build';
import { answerSelection, type Selected, type SelectionOptions } from './answerSelection';
import { fileOrder, safeBoxOrder, shareOrder, type Comparator } from './listOrder';
import {
  envelope,
  listingEnvelope,
  listingRecord,
  plain,
  type ListingRecord,
} from './listingRecords';
import { pageOfBoth, selectFirst } from './paging';
import { SdkReadbale } from './sdkReadbale';

const PICTURES = 2;

interface SafeBoxRecord<Item> {
  safe_rsp: {
    dir_list: (Omit<ListingRecord<Item>, 'dir_key'> & { retcode: number; pdir_key: string })[];
  };
  safe_token: string;
}

/**
 * The lists of the drive: folders, libraries, safebox and shares. Multi-shot lists answer first
 * from the local database and then with what the server says; folders always come before files.
 */
export class DriveListings extends Invoker {
  /** One sorted page of a folder. */
  fetchDirFileList(dirKey: string, params: LoadParams): SdkReadbale<ListingRecord> {
    const result = new SdkReadbale<ListingRecord>();
    const select = answerSelection();
    this.sdk_.invokeCallback('fetchDirFilePage', dirKey, params, (error, answer) => {
      if (!answer) return result.error(error!);
      const [dirs, files, totals, finished, source] = answer;
      const length = totals.dirs + totals.files;
      if (!select({ finished, source, isEmpty: length === 0 })) return;
      const reachesEnd = params.start + params.count >= length;
      result.setValue(listingRecord(dirKey, plain(dirs), plain(files), reachesEnd, totals));
    });
    return result;
  }

  fetchDirFileBatchList(dirKey: string, params: LoadParams): SdkReadbale<JsonEnvelope> {
    return map(this.fetchDirFileList(dirKey, params), (page) =>
      envelope({ pdir_key: dirKey, dir_list: [page] }),
    );
  }

  /** All folders of a folder. */
  fetchDirList(dirKey: string): SdkReadbale<JsonEnvelope> {
    return map(this.fetchDirFileListGreedy(dirKey, true, true), (listing) =>
      listingEnvelope({ ...listing, file_list: [] }),
    );
  }

  /** All files of a folder. */
  fetchFileList(dirKey: string): SdkReadbale<ListingRecord> {
    return map(this.fetchDirFileListGreedy(dirKey, true, true), (listing) => ({
      ...listing,
      dir_list: [],
      file_list: plain(listing.file_list),
    }));
  }

  /** Everything in a folder, as the server knows it. */
  async fetchDirFileListAll(dirKey: string): Promise<JsonEnvelope> {
    return listingEnvelope(await this.firstAnswer_(dirKey, (selected) => selected === 'final'));
  }

  fetchDirFileListGreedy(
    dirKey: string,
    greedy = true,
    every = false,
  ): SdkReadbale<ListingRecord<NativeRecord>> {
    const result = new SdkReadbale<ListingRecord<NativeRecord>>();
    this.listDir_(dirKey, { greedy, every }, (error, listing) => {
      if (listing) result.setValue(listing);
      else result.error(error!);
    });
    return result;
  }

  fetchDirFileListGreedyPromise(
    dirKey: string,
    greedy = true,
  ): Promise<ListingRecord<NativeRecord>> {
    return this.firstAnswer_(dirKey, () => true, greedy);
  }

  async fetchDir(dirKey: string): Promise<{ dir_item: NativeRecord | undefined }> {
    const [dir] = await this.sdk_.invoke('fetchDir', dirKey);
    return { dir_item: dir };
  }

  /** The folders from the top down to this one; empty when the local database doesn't hold it. */
  async fetchDirPath(dirKey: string): Promise<{ items: ServiceRecord[] }> {
    const items: ServiceRecord[] = [];
    const seen = new Set<string>();
    for (let key = dirKey; key && !seen.has(key);) {
      seen.add(key);
      const { dir_item } = await this.fetchDir(key);
      if (!dir_item) break;
      const dir = dir_item.toJsObject();
      items.unshift(dir);
      key = dir.pdir_key;
    }
    return { items };
  }

  /** One sorted page of a library: 1 documents, 2 pictures, 3 music, 4 videos. */
  fetchLibFileList(
    libId: number,
    groupId: number,
    options: { suffixList?: string[] } | undefined,
    params: LoadParams,
  ): SdkReadbale<JsonEnvelope> {
    if (libId === PICTURES && groupId) return this.pictureGroupPage_(groupId, params);
    const result = new SdkReadbale<JsonEnvelope>();
    const select = answerSelection();
    const suffixes = options?.suffixList ?? [];
    this.sdk_.invokeCallback('fetchLibraryPage', libId, suffixes, params, (error, answer) => {
      if (!answer) return result.error(error!);
      const [files, total, finished, source] = answer;
      const selected = select({ finished, source, isEmpty: total === 0 });
      if (selected) result.setValue(libraryPage(files, total, params, selected));
    });
    return result;
  }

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
      const selected = select({ finished, source, isEmpty: files.length === 0 });
      if (!selected) return;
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
    params: LoadParams,
  ): SdkReadbale<JsonEnvelope> {
    return map(this.fetchSafeBoxListGreedy(dirKey, safeToken), ({ safe_rsp, safe_token }) => {
      const [listing] = safe_rsp.dir_list;
      const dirs = sorted(listing.dir_list, params, safeBoxOrder('dir', params));
      const files = sorted(listing.file_list, params, safeBoxOrder('file', params));
      const page = pageOfBoth(dirs, files, params.start, params.count);
      const inner = {
        ...listing,
        dir_list: plain(page.dirs),
        file_list: plain(page.files),
        finish_flag: params.start + params.count >= dirs.length + files.length,
      };
      return envelope({ safe_rsp: { dir_list: [inner] }, safe_token });
    });
  }

  fetchSafeBoxListGreedy(
    dirKey: string,
    safeToken: string,
    greedy = true,
  ): SdkReadbale<SafeBoxRecord<NativeRecord>> {
    const result = new SdkReadbale<SafeBoxRecord<NativeRecord>>();
    const select = answerSelection({ greedy });
    this.sdk_.invokeCallback('fetchSafeBoxList', dirKey, safeToken, (error, answer) => {
      if (!answer) return result.error(error!);
      const [dirs, files, finished, source, token] = answer;
      if (!select({ finished, source, isEmpty: dirs.length + files.length === 0 })) return;
      const { dir_key, ...listing } = listingRecord(dirKey, dirs, files, true);
      result.setValue({
        safe_rsp: { dir_list: [{ retcode: 0, ...listing, pdir_key: dir_key }] },
        safe_token: token,
      });
    });
    return result;
  }

  /** One sorted page of the share links. */
  async fetchRecentShareList({ start, count, ...order }: LoadParams): Promise<ServiceRecord> {
    const { share_list, finish_flag, server_version } = await this.fetchRecentShareListGreedy();
    const compare = shareOrder({ start, count, ...order });
    const shares = compare ? [...share_list].sort(compare) : share_list;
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

  fetchSafeBoxListRecursively(dirKey: string, safeToken: string, greedy = true): Promise<void> {
    return this.walk_('fetchSafeBoxListRecursively', [dirKey, safeToken], greedy);
  }

  private pictureGroupPage_(groupId: number, params: LoadParams): SdkReadbale<JsonEnvelope> {
    const result = new SdkReadbale<JsonEnvelope>();
    this.fetchLibFileListRecursivelyPromise(PICTURES, true)
      .then(() => this.fetchGroupImage(groupId))
      .then(({ file_list: files }) => {
        const compare = fileOrder(params);
        const first = params.sortField
          ? selectFirst(params.start, params.count, files, compare).sort(compare)
          : files;
        const page = first.slice(params.start, params.start + params.count);
        result.setValue(libraryPage(page, files.length, params, 'final'));
      })
      .catch((error: SdkError) => result.error(error));
    return result;
  }

  private listDir_(
    dirKey: string,
    options: SelectionOptions,
    received: (
      error: SdkError | null,
      listing?: ListingRecord<NativeRecord>,
      selected?: Selected,
    ) => void,
  ): void {
    const select = answerSelection(options);
    this.sdk_.invokeCallback('fetchDirFileList', dirKey, (error, answer) => {
      if (!answer) return received(error);
      const [dirs, files, finished, source] = answer;
      const selected = select({ finished, source, isEmpty: dirs.length + files.length === 0 });
      if (selected) received(null, listingRecord(dirKey, dirs, files, finished), selected);
    });
  }

  private firstAnswer_(
    dirKey: string,
    isWanted: (selected: Selected) => boolean,
    greedy = true,
  ): Promise<ListingRecord<NativeRecord>> {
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
        if (!greedy || answer[4]) resolve();
      });
    });
  }
}

function libraryPage(
  files: NativeRecord[],
  total: number,
  { start, count }: LoadParams,
  selected: Selected,
): JsonEnvelope {
  return envelope({
    FileItem_items: plain(files),
    finish_flag: start + count > total ? 1 : 0,
    server_version: '',
    ...(selected === 'early' && { notComplete: true }),
  });
}

function sorted(items: NativeRecord[], params: LoadParams, compare: Comparator): NativeRecord[] {
  return params.sortField ? [...items].sort(compare) : items;
}

/** The ending after the last dot, in small letters; none for names like ".profile" and "file.". */
function hasSuffix(filename: string, suffixes: string[] | undefined): boolean {
  if (!suffixes?.length) return true;
  const dot = filename.lastIndexOf('.');
  return dot > 0 && suffixes.includes(filename.slice(dot + 1).toLowerCase());
}

function map<From, To>(source: SdkReadbale<From>, change: (value: From) => To): SdkReadbale<To> {
  const result = new SdkReadbale<To>();
  source.then(
    (value) => result.setValue(change(value)),
    (error) => result.error(error),
  );
  return result;
}
