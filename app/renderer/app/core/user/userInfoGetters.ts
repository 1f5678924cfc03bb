import { AccountStatus } from '@protocol/accountStatus';
import { constants } from '@shared/base/constants';
import type { UserInfoState } from './userInfo';

const MEBIBYTE = 2 ** 20;

const isLoaded = (state: UserInfoState) => Boolean(state.nick_name) && state.loaded;
const spaceLeft = (state: UserInfoState) => (state.total_space || 0) - (state.used_space || 0);
const usedFlow = (state: UserInfoState): number =>
  state.keshdisk_flow_info.flow_has_upload_size || 0;
const totalFlow = (state: UserInfoState): number =>
  state.keshdisk_flow_info.flow_every_day_max_upload_size || 0;
const usedHighSpeedFlow = (state: UserInfoState): number =>
  state.high_speed_flow_info.used_flow_size || 0;
const totalHighSpeedFlow = (state: UserInfoState): number =>
  state.high_speed_flow_info.total_flow_size || 0;

/** What the window asks of the signed-in user's record. */
export const userInfoGetters = {
  /** Views wait for it before their first request. */
  loaded: isLoaded,
  /** Somebody is asked who they are: for the independent password, or to sign in again. */
  isLocked: ({ noLogin, loaded, lastUin }: UserInfoState) =>
    noLogin || (!loaded && lastUin !== null),
  notionLoaded: (state: UserInfoState) => state.notionLoaded,
  notionBarReported: (state: UserInfoState) => state.notionBarReported,
  notionBar: ({ space_clean_info: cleaning, notion, notionBarShow }: UserInfoState) =>
    cleaning?.user_status === AccountStatus.normal &&
    Boolean(notion?.yellow_bar?.text) &&
    (notion?.yellow_bar?.act_id ?? 0) > 0 &&
    notionBarShow,
  avatar: (state: UserInfoState) =>
    constants.IS_HTTPS ? state.https_head_img_url : state.head_img_url,

  vip: (state: UserInfoState) => state.zyvo_vip_info.zyvo_vip,
  superVip: (state: UserInfoState) => state.zyvo_vip_info.super_vip,
  oldVip: (state: UserInfoState) => state.zyvo_vip_info.old_zyvo_vip,
  oldSuperVip: (state: UserInfoState) => state.zyvo_vip_info.old_super_vip,
  yearVip: (state: UserInfoState) => state.zyvo_vip_info.year_vip,
  autoPayVip: ({ zyvo_vip_info: vip }: UserInfoState) =>
    Boolean(
      vip.vip_iap_auto_pay ||
      vip.vip_non_iap_auto_pay ||
      vip.super_vip_iap_auto_pay ||
      vip.super_vip_non_iap_auto_pay,
    ),
  vipIcon: (state: UserInfoState) =>
    isLoaded(state)
      ? state.zyvo_vip_info.https_zyvo_vip_img_url
          ?.replace('_on_.', '_on_XM.')
          .replace('_off_.', '_off_XM.')
      : undefined,

  usedFlow,
  totalFlow,
  usedHighSpeedFlow,
  totalHighSpeedFlow,
  flowNotEnough: (state: UserInfoState) => isNearlyUsed(usedFlow(state), totalFlow(state)),
  highSpeedFlowNotEnough: (state: UserInfoState) =>
    isNearlyUsed(usedHighSpeedFlow(state), totalHighSpeedFlow(state)),

  spaceNotEnough: (state: UserInfoState) => spaceLeft(state) <= 0,
  spaceLeft,
  spaceEmergency: (state: UserInfoState) =>
    spaceLeft(state) > 0 &&
    Math.ceil(((state.used_space ?? 0) * 100) / (state.total_space ?? 0)) >= 80,
  /** The largest archive that the service extracts for this user. */
  maxDecompressSize: (state: UserInfoState) =>
    state.zyvo_vip_info.super_vip
      ? 4096 * MEBIBYTE
      : state.zyvo_vip_info.zyvo_vip
        ? 2048 * MEBIBYTE
        : 400 * MEBIBYTE,

  cleanAlertStatus: (state: UserInfoState) =>
    (state.space_clean_info?.left_cleaning_days ?? Infinity) < 60,
  spaceCleanInfo: (state: UserInfoState) => state.space_clean_info,
  isNewUser: (state: UserInfoState) => state.is_new_user,
  isLoginBack: (state: UserInfoState) => state.is_login_back,
};

function isNearlyUsed(used: number, total: number): boolean {
  return total > 0 && Math.trunc((used * 100) / total) > 90;
}
