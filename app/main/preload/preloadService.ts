import type { JsonEnvelope, SdkError } from '@bridge/records';
import { logger } from '../common';
import type { DiskInvoker, RelqRequest } from '../sdk';

const PAGE = 100;

/**
 * Asks for the user's record and the first page of the drive before there is a window, which takes
 * each answer at most once.
 */
export class PreloadService {
  private readonly cache_ = new Map<string, unknown>();
  /** The window has asked for itself. What still comes would be old by the time of its next question. */
  private readonly missed_ = new Set<string>();
  private canUse_ = true;

  getCacheData(key: string): string | undefined {
    if (this.cache_.has(key)) return JSON.stringify(this.cache_.get(key));
    this.missed_.add(key);
    return undefined;
  }

  clearCacheData(key: string): void {
    this.cache_.delete(key);
  }

  getCanUse(): boolean {
    return this.canUse_;
  }

  setCanUse(usable: boolean): void {
    this.canUse_ = usable;
  }

  /** The sort field may still be on its way: the user's record does not wait for it. */
  async startPreload(
    sortField: number | Promise<number>,
    relq: Pick<RelqRequest, 'invoke'>,
    disk: Pick<DiskInvoker, 'fetchDirFileBatchList'>,
  ): Promise<void> {
    try {
      const user = await relq.invoke({
        name: 'DiskUserInfoGet',
        extReqHead: { buss_type: undefined, zyvo_team_info: { team_uin: undefined } },
        data: {
          is_get_upload_flow_flag: true,
          is_get_high_speed_flow_info: true,
          is_get_zyvo_flag: true,
          is_get_tag_flag: true,
          is_get_clean_info: true,
        },
      });
      this.keep_('2201', user);
      this.loadFirstPage_(user.main_dir_key ?? '', await sortField, disk);
    } catch (error) {
      logger.trace('[preload] the user record', error);
    }
  }

  private keep_(key: string, answer: unknown): void {
    if (!this.missed_.has(key)) this.cache_.set(key, answer);
  }

  /** The early answer of the local database isn't worth keeping; the server's is. */
  private loadFirstPage_(
    mainKey: string,
    sortField: number,
    disk: Pick<DiskInvoker, 'fetchDirFileBatchList'>,
  ): void {
    const params = { start: 0, count: PAGE, sortField, sortReverse: true };
    let answers = 0;
    disk.fetchDirFileBatchList(mainKey, params).then(
      (page: JsonEnvelope) => {
        answers += 1;
        if (answers === 2) this.keep_(`${mainKey}0${PAGE}${sortField}1`, page);
      },
      (error: SdkError) => logger.trace('[preload] the first page', error),
    );
  }
}
