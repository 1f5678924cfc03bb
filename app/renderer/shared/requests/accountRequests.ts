import type { DiskUserInfoGetMsgRsp } from '@protocol';
import { bridge } from '../bridge';
import type { BaseService } from './baseService';
import { takePrefetched } from './prefetch';
import { request } from './request';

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

/** The signed-in user and the service's notices. */
export function accountRequests(service: BaseService) {
  return {
    /** The user record; the first call after the start is answered by the prefetch. */
    fetchUserInfo(): Promise<DiskUserInfoGetMsgRsp> {
      const prefetched = takePrefetched<DiskUserInfoGetMsgRsp>('2201');
      if (prefetched) {
        console.log('FetchUserInfo get the cachedData');
        return Promise.resolve(prefetched);
      }
      return service.send('DiskUserInfoGet', {
        is_get_upload_flow_flag: true,
        is_get_high_speed_flow_info: true,
        is_get_zyvo_flag: true,
        is_get_tag_flag: true,
        is_get_clean_info: true,
      });
    },

    fetchUserConfig(options: UserConfigOptions) {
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
    },

    /** Another one after any change in the space that holds the folder. */
    async fetchSpaceMark(dirKey: string): Promise<string | undefined> {
      return (await service.send('DiskUserConfigGet', { space_mark_of: dirKey })).space_mark;
    },

    /** `key_value_info.items` lists records of `key` and `value`. */
    fetchCloudConfig() {
      return service.send('DiskConfigGet');
    },

    fetchNotionInfo() {
      return service.send('ZyvoActGetNotion');
    },

    closeNotionBar({ actId }: { actId: number }) {
      return service.send('ZyvoActCloseYellowBar', { act_id: actId });
    },

    /** Whether the user has agreed to the terms of service: `value` of the first `item`. */
    fetchAnnounce() {
      return request.webapp({
        name: 'CloudConfigGet',
        data: { item: [{ key: 'ZV_SERVICE_TERMS_AGREED' }] },
      });
    },
  };
}
