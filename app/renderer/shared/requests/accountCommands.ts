/*
 * Turns calls about the user, notices and recent activity into named service commands. Most
 * methods rename their camelCase options to the snake_case fields of the request and hand them to
 * the inherited `send` with a client name, a command name and its number. The user config goes
 * through the SDK and the terms of service through `relq`, both on the bridge. Answers are passed
 * on as they come, and failures are left to the caller.
 */
import type { ServiceRecord } from '@bridge';
import { bridge } from '../bridge';
import { BaseService } from './baseService';
import { takePrefetched } from './prefetch';

/**
 * Each flag asks for one part of the config; one that is left out counts as false.
 */
export interface UserConfigOptions {
  getCoupon?: boolean;
  getDownloadCoupon?: boolean;
  getSyncDisk?: boolean;
  getVip?: boolean;
  getUploadFlow?: boolean;
  getBackupControl?: boolean;
  getOdCoupon?: boolean;
  getEntryInfo?: boolean;
  getSpaceInfo?: boolean;
  getUserInfo?: boolean;
  getHighSpeedFlowInfo?: boolean;
}

/** The signed-in user, the service's notices, and the user's recent activity. */
export class AccountCommands extends BaseService {
  /** The user record; the first call after the start is answered by the prefetch. */
  fetchUserInfo(): Promise<ServiceRecord> {
    // Asked first, so that a record found here spares the request. It is wrapped in a promise, and
    // callers wait in the same way in both cases.
    const prefetched = takePrefetched<ServiceRecord>('2201');
    if (prefetched) {
      console.log('FetchUserInfo get the cachedData');
      return Promise.resolve(prefetched);
    }
    return this.send('zyvoKeshdiskClient', 'DiskUserInfoGet', 2201, {
      is_get_upload_flow_flag: true,
      is_get_high_speed_flow_info: true,
      is_get_zyvo_flag: true,
      is_get_tag_flag: true,
      is_get_clean_info: true,
    });
  }

  /**
   * `Boolean` makes a missing option an explicit false: `{ getVip: true }` sends `get_vip` as true
   * and the other ten fields as false.
   */
  fetchUserConfig(options: UserConfigOptions): Promise<ServiceRecord> {
    return bridge().sdk.user.fetchUserConfig({
      get_coupon: Boolean(options.getCoupon),
      get_download_coupon: Boolean(options.getDownloadCoupon),
      get_sync_disk: Boolean(options.getSyncDisk),
      get_vip: Boolean(options.getVip),
      get_upload_flow: Boolean(options.getUploadFlow),
      get_backup_control: Boolean(options.getBackupControl),
      get_od_coupon: Boolean(options.getOdCoupon),
      get_entry_info: Boolean(options.getEntryInfo),
      get_space_info: Boolean(options.getSpaceInfo),
      get_user_info: Boolean(options.getUserInfo),
      get_high_speed_flow_info: Boolean(options.getHighSpeedFlowInfo),
    });
  }

  /** `key_value_info.items` lists records of `key` and `value`. */
  fetchCloudConfig() {
    return this.send('zyvoKeshdiskClient', 'DiskConfigGet', 207000);
  }

  fetchNotionInfo() {
    return this.send('zyvoActClient', 'ZyvoActGetNotion', 17081);
  }

  closeNotionBar({ actId }: { actId: number }) {
    return this.send('zyvoActClient', 'ZyvoActCloseYellowBar', 17082, { act_id: actId });
  }

  /** Whether the user has agreed to the terms of service: `value` of the first `item`. */
  fetchAnnounce(): Promise<ServiceRecord> {
    return bridge().relq.invoke({
      protocol: 'zyvoCloudConfig',
      name: 'CloudConfigGet',
      cmd: 207001,
      data: { item: [{ key: 'ZV_SERVICE_TERMS_AGREED' }] },
    });
  }

  /**
   * Options left out are passed on as undefined; no default is filled in here.
   */
  fetchFeedDetailList(options: {
    localVersion?: string;
    loadType?: number;
    feedId?: number;
    count?: number;
  }) {
    return this.send('zyvoRecentFeedClient', 'PageGetRecentFeedDetail', 27002, {
      local_version: options.localVersion,
      load_type: options.loadType,
      feed_id: options.feedId,
      count: options.count,
    });
  }

  fetchDayFeedList(options: { localVersion?: string; loadType?: number }) {
    return this.send('zyvoRecentFeedClient', 'GetRecentFeedDayList', 27004, {
      local_version: options.localVersion,
      load_type: options.loadType,
    });
  }

  /**
   * The id is a string here and goes out as `day_feed_id`, whereas `fetchFeedDetailList` takes a
   * number and sends `feed_id`.
   */
  fetchDayFeedDetail(options: { localVersion?: string; feedId: string }) {
    return this.send('zyvoRecentFeedClient', 'GetRecentFeedDayDetail', 27005, {
      local_version: options.localVersion,
      day_feed_id: options.feedId,
    });
  }

  /**
   * Takes numeric ids, always as a list, also for a single entry. An empty list is sent too.
   */
  deleteFeed({ feedIds }: { feedIds: number[] }) {
    return this.send('zyvoRecentFeedClient', 'BatchDelRecentFeedItem', 27070, {
      feed_id_list: feedIds,
    });
  }
}
