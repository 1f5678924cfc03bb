import { setTimeout as wait } from 'node:timers/promises';
import { resultCodes } from '@protocol';
import type { CommandCaller } from './commandCaller';
import { codeText, CommandFailure, coreCodes, failureCode } from './coreCodes';
import type { KnownList, SavedList } from './database/driveCache';
import type { DriveCacheLink } from './database/driveCacheLink';
import {
  FOLDER,
  folderList,
  libraryList,
  subjectOf,
  type ListPage,
  type ListQuery,
} from './database/listQuery';
import { askForPage } from './pageAlone';
import type { PlainRecord } from './records';

export const LOCAL = 1;
export const SERVER = 2;

export type Log = (message: string, level?: number) => void;

interface ChangedItems {
  dirs: PlainRecord[];
  files: PlainRecord[];
}

/** So long do later pages of a list come from what its first page brought. */
const PAGING_TIME = 5 * 60_000;
/** A list that takes longer than this is so long that its first page is asked for by itself. */
const PATIENCE = 200;
const TRIES = 3;
/** The first page of a list with more files needn't wait for the rest. */
const LONG = 5000;
const BY_NAME = 1;
const LIBRARY_BY_NAME = 2;

/**
 * The lists of one space: first as the local database remembers them, then as the service says they
 * are. What this client changes is changed in the database at once.
 */
export class DriveLists {
  /** When each list came. Another map after each change that the local database doesn't follow. */
  private refreshed_ = new Map<string, number>();
  private readonly refreshing_ = new Map<string, Promise<ListPage>>();
  private readonly searchedPaths_ = new Set<string>();
  private changes_ = 0;

  constructor(
    private readonly space_: string,
    private readonly caller_: CommandCaller,
    private readonly cache_: DriveCacheLink,
    private readonly log_: Log,
    private readonly now_: () => number = Date.now,
  ) {}

  folder(key: string): string {
    return folderList(this.space_, key);
  }

  library(number: number): string {
    return libraryList(this.space_, number);
  }

  /** For another user or database. */
  reset(): void {
    this.driveChanged();
    this.searchedPaths_.clear();
  }

  /** The drive was changed in a way that the local database doesn't follow. */
  driveChanged(): void {
    this.changes_ += 1;
    this.refreshed_ = new Map();
  }

  /**
   * Answers once or twice, and between that with the page as the service has it, where the list is long. All
   * pages after the first come from the same state of the list, so that none of its entries is missed or shown
   * twice.
   */
  async read(
    query: ListQuery,
    answer: (page: ListPage, source: number) => void,
    isFirstPage = !query.request?.start,
  ): Promise<void> {
    if (!isFirstPage) {
      await this.refreshing_.get(query.list)?.catch(() => {});
      const page = this.isFresh_(query.list) && (await this.readCache_(query));
      if (page) return answer(page, SERVER);
    }
    const refreshed = this.refresh(query);
    this.refreshing_.set(query.list, refreshed);
    const forget = () => {
      if (this.refreshing_.get(query.list) === refreshed) this.refreshing_.delete(query.list);
    };
    refreshed.then(forget, forget);
    await this.answerEarly_(query, refreshed, answer);
    answer(await refreshed, SERVER);
  }

  /** The list as the service has it now. */
  async refresh(query: ListQuery): Promise<ListPage> {
    for (let tries = 1; ; tries += 1) {
      const { changes_: changes, refreshed_: refreshed } = this;
      const known = await this.known_(query.list);
      const answer = await this.ask_(query.list, known.version);
      // An answer from before a change of ours would bring back what was deleted.
      if (changes !== this.changes_ && tries < TRIES) continue;
      try {
        const saved = await this.cache_.call('save', query, answer, known);
        if (saved) return this.accept_(query.list, saved, refreshed);
      } catch (error) {
        if (error instanceof CommandFailure) throw error;
        this.log_(`the local database failed: ${error}`, 3);
        if (tries === TRIES) throw new CommandFailure(coreCodes.localData);
      }
    }
  }

  /** The record of a folder whose way up to the top is known here. */
  async knownFolder(key: string): Promise<string | undefined> {
    return this.cache_.call('folder', key).catch(() => undefined);
  }

  search(kind: 'dirs' | 'files', text: string, count: number): Promise<string[]> {
    return this.cache_.call('search', this.space_, kind, text, count);
  }

  added(folder: string, items: ChangedItems): void {
    this.change_(this.cache_.call('add', this.space_, folder, items));
  }

  removed(items: ChangedItems): void {
    if (items.dirs.length + items.files.length === 0) return;
    this.change_(this.cache_.call('remove', this.space_, items));
  }

  moved(items: ChangedItems, destination: string): void {
    this.change_(this.cache_.call('move', this.space_, items, destination));
  }

  renamed(items: ChangedItems): void {
    this.change_(this.cache_.call('rename', this.space_, items));
  }

  private change_(done: Promise<void>): void {
    this.changes_ += 1;
    done.catch((error: unknown) => this.log_(`the local database failed: ${error}`, 3));
  }

  private accept_(
    list: string,
    { code, page, hasPath }: SavedList,
    refreshed: Map<string, number>,
  ): ListPage {
    if (code !== resultCodes.done) {
      this.log_(`${list}: ${code} ${codeText(code)}`, 2);
      throw new CommandFailure(code);
    }
    refreshed.set(list, this.now_());
    if (!hasPath) void this.learnPath_(subjectOf(list));
    return page;
  }

  /**
   * The page as the local database has it. When that takes too long, or the list is long, the service
   * cuts the page alone while all that has changed is on its way.
   */
  private async answerEarly_(
    query: ListQuery,
    whole: Promise<ListPage>,
    answer: (page: ListPage, source: number) => void,
  ): Promise<void> {
    const nothing = () => undefined;
    const wholeCame = whole.then(nothing, nothing);
    const kept = this.readCache_(query).then((page) => page ?? wholeCame);
    const isLate = wait(PATIENCE, 'late' as const, { ref: false });
    const early = await Promise.race([kept, isLate]);
    if (early && early !== 'late') answer(early, LOCAL);
    if (early !== 'late' && (early?.totals.files ?? 0) <= LONG) return;
    const [other, source] = early === 'late' ? [kept, LOCAL] : [wholeCame, SERVER];
    const alone = this.pageAlone_(query).then((page) => page ?? other);
    const page = await Promise.race([other, alone]);
    if (page) answer(page, source);
  }

  /** Nothing when the service can't cut it, or the drive was changed here meanwhile. */
  private async pageAlone_(query: ListQuery): Promise<ListPage | undefined> {
    const changes = this.changes_;
    const page = await askForPage(this.caller_, query).catch(() => undefined);
    return changes === this.changes_ ? page : undefined;
  }

  /** A service that knows the version of a library tells only what has changed since. */
  private ask_(list: string, version: string): Promise<Buffer> {
    if (list.startsWith(FOLDER)) {
      const wanted = { dir_key: subjectOf(list), get_type: 0, sort_field: BY_NAME };
      return this.caller_.callForBytes('DiskDirBatchList', { dir_list: [wanted] });
    }
    return this.caller_.callForBytes('LibNewPageListGet', {
      lib_id: Number(subjectOf(list)),
      group_id: 0,
      sort_type: LIBRARY_BY_NAME,
      is_desc_order: false,
      change_mark: version,
    });
  }

  private known_(list: string): Promise<KnownList> {
    const none = { version: '', deeds: 0 };
    if (list.startsWith(FOLDER)) return Promise.resolve(none);
    return this.cache_.call('known', list).catch(() => none);
  }

  /** In the background: the next time the folder's path is asked for, it is there. */
  private async learnPath_(key: string): Promise<void> {
    if (this.searchedPaths_.has(key)) return;
    this.searchedPaths_.add(key);
    try {
      const { items } = await this.caller_.call('LibDirPathGet', { dir_key: key });
      await this.cache_.call('savePath', items ?? []);
    } catch (error) {
      this.log_(`no path of a folder: ${failureCode(error)}`);
    }
  }

  private isFresh_(list: string): boolean {
    return Math.abs(this.now_() - (this.refreshed_.get(list) ?? -Infinity)) < PAGING_TIME;
  }

  private async readCache_(query: ListQuery): Promise<ListPage | undefined> {
    try {
      return await this.cache_.call('read', query);
    } catch (error) {
      this.log_(`the local database failed: ${error}`, 3);
      return undefined;
    }
  }
}
