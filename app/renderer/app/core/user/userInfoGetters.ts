import type { GetterTree } from 'vuex';
import { constants } from '@shared/base/constants';
import type { RootState } from '../store';
import type { UserInfoState } from './userInfo';

const mebibyte = 2 ** 20;

/** What the window asks of the signed-in user's record. */
export const userInfoGetters: GetterTree<UserInfoState, RootState> = {
  /** Views wait for it before their first request. */
  loaded: (state) => Boolean(state.nick_name) && state.loaded,
  notionLoaded: (state) => state.notionLoaded,
  notionBarReported: (state) => state.notionBarReported,
  notionBar: ({ space_clean_info: cleaning, notion, notionBarShow }) =>
    cleaning?.user_status === 0 &&
    Boolean(notion?.yellow_bar?.text) &&
    notion!.yellow_bar.act_id > 0 &&
    notionBarShow,
  avatar: (state) => (constants.IS_HTTPS ? state.https_head_img_url : state.head_img_url),

  vip: (state) => state.zyvo_vip_info.zyvo_vip,
  superVip: (state) => state.zyvo_vip_info.super_vip,
  oldVip: (state) => state.zyvo_vip_info.old_zyvo_vip,
  oldSuperVip: (state) => state.zyvo_vip_info.old_super_vip,
  yearVip: (state) => state.zyvo_vip_info.year_vip,
  autoPayVip: ({ zyvo_vip_info: vip }) =>
    Boolean(
      vip.vip_iap_auto_pay ||
      vip.vip_non_iap_auto_pay ||
      vip.super_vip_iap_auto_pay ||
      vip.super_vip_non_iap_auto_pay,
    ),
  vipIcon: (state, getters) =>
    getters.loaded
      ? state.zyvo_vip_info.https_zyvo_vip_img_url
          ?.replace('_on_.', '_on_XM.')
          .replace('_off_.', '_off_XM.')
      : undefined,

  usedFlow: (state) => state.keshdisk_flow_info.flow_has_upload_size || 0,
  totalFlow: (state) => state.keshdisk_flow_info.flow_every_day_max_upload_size || 0,
  usedHighSpeedFlow: (state) => state.high_speed_flow_info.used_flow_size || 0,
  totalHighSpeedFlow: (state) => state.high_speed_flow_info.total_flow_size || 0,
  flowNotEnough: (_state, getters) => isNearlyUsed(getters.usedFlow, getters.totalFlow),
  highSpeedFlowNotEnough: (_state, getters) =>
    isNearlyUsed(getters.usedHighSpeedFlow, getters.totalHighSpeedFlow),

  spaceNotEnough: (_state, getters) => getters.spaceLeft <= 0,
  spaceLeft: (state) => (state.total_space || 0) - (state.used_space || 0),
  spaceEmergency: (state, getters) =>
    getters.spaceLeft > 0 && Math.ceil((state.used_space * 100) / state.total_space) >= 80,
  /** The largest archive that the service extracts for this user. */
  maxDecompressSize: (_state, getters) =>
    getters.superVip ? 4096 * mebibyte : getters.vip ? 2048 * mebibyte : 400 * mebibyte,

  cleanAlertStatus: (state) => state.space_clean_info?.left_cleaning_days < 60,
  spaceCleanInfo: (state) => state.space_clean_info,
  isNewUser: (state) => state.is_new_user,
  isLoginBack: (state) => state.is_login_back,
};

function isNearlyUsed(used: number, total: number): boolean {
  return total > 0 && Math.trunc((used * 100) / total) > 90;
}
