/*
 * Gives the main process typed getters and setters over a key-value store that WorkerService
 * reaches in another page. The settings read through get_ and written through set_ are kept in a
 * map; the common field methods and the relaunch options go to the worker on each call. Failed
 * reads end in a default, failed writes reject to the caller, and a failed deletion is logged.
 */
import { logger, memorize } from '../common';
import type { WorkerService } from './workerService';

const keys = {
  defaultDownloadPath: 'defaultDownloadPath',
  skipDownloadPathSelection: 'skipDownloadPathSelection',
  skipCheckOutdatedVersion: 'skipCheckOutdatedVersion',
  bigSurCustomLaunchOptions: 'bigSurCustomLaunchOptions',
} as const;

type WorkerPart = Pick<
  WorkerService,
  'getPreference' | 'setPreference' | 'deletePreference' | 'close'
>;

/** The user's preferences. What was read or written once is answered from memory. */
export class Preferences {
  private readonly cache_ = new Map<string, unknown>();

  constructor(
    private readonly worker_: WorkerPart,
    private readonly downloadsFolder_: string,
  ) {}

  /** The stored value, nothing for an absent key; the fallback only when the store fails. */
  async getCommonField<Value>(key: string, fallback?: Value): Promise<Value | undefined> {
    // The await has to be inside the try: returned bare, the promise would reject past the catch.
    try {
      return (await this.worker_.getPreference(key)) as Value | undefined;
    } catch {
      return fallback;
    }
  }

  setCommonField(key: string, value: unknown): Promise<unknown> {
    return this.worker_.setPreference(key, value);
  }

  getDefaultDownloadPath(): Promise<string> {
    return this.get_(keys.defaultDownloadPath, this.downloadsFolder_);
  }

  setDefaultDownloadPath(path: string): Promise<unknown> {
    return this.set_(keys.defaultDownloadPath, path);
  }

  getSkipDownloadPathSelection(): Promise<boolean> {
    return this.get_(keys.skipDownloadPathSelection, false);
  }

  setSkipDownloadPathSelection(skip: boolean): Promise<unknown> {
    return this.set_(keys.skipDownloadPathSelection, skip);
  }

  getSkipCheckOutdatedVersion(): Promise<boolean> {
    return this.get_(keys.skipCheckOutdatedVersion, false);
  }

  setSkipCheckOutdatedVersion(skip: boolean): Promise<unknown> {
    return this.set_(keys.skipCheckOutdatedVersion, skip);
  }

  async getBigSurCustomRelaunchOptions(): Promise<string> {
    // The fallback covers a failing store, and ?? covers an absent key, which resolves with
    // nothing.
    return (await this.getCommonField(keys.bigSurCustomLaunchOptions, '')) ?? '';
  }

  setBigSurCustomRelaunchOptions(options: string): Promise<unknown> {
    return this.worker_.setPreference(keys.bigSurCustomLaunchOptions, options);
  }

  async deleteBigSurCustomRelaunchOptions(): Promise<void> {
    try {
      await this.worker_.deletePreference(keys.bigSurCustomLaunchOptions);
    } catch (error) {
      logger.error(`[preferences] the relaunch options stay: ${String(error)}`);
    }
  }

  readonly close = memorize((): Promise<void> => this.worker_.close());

  private async get_<Value>(key: string, otherwise: Value): Promise<Value> {
    const cached = this.cache_.get(key);
    if (cached !== undefined) return cached as Value;
    try {
      const stored = (await this.worker_.getPreference(key)) ?? undefined;
      // A set_ may have run during the wait. Its value is newer, so the stored one must not
      // replace it: with false read and true set meanwhile, the map keeps true and the next line
      // returns it.
      if (stored !== undefined && !this.cache_.has(key)) this.cache_.set(key, stored);
      return ((this.cache_.get(key) as Value) || otherwise) as Value;
    } catch {
      // Nothing is cached here, so the next call asks the store again.
      return otherwise;
    }
  }

  private set_(key: string, value: unknown): Promise<unknown> {
    // Goes first, so that a getter called before the page has answered sees the new value.
    this.cache_.set(key, value);
    return this.worker_.setPreference(key, value);
  }
}
