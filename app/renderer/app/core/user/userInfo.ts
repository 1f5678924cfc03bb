import { defineModule } from '@core/defineModule';
import { learnMark } from '@core/listing';
import type { SdkError } from '@bridge';
import type {
  DiskUserConfigGetMsgRsp,
  DiskUserInfoGetMsgRsp,
  Notion,
  SpaceCleanInfoMsg,
  ZyvoActGetNotionMsgRsp,
} from '@protocol';
import { AccountStatus } from '@protocol/accountStatus';
import { resultCodes } from '@protocol/resultCodes';
import { bridge } from '@shared/bridge';
import { account } from '@shared/requests/account';
import { failureText } from '@shared/base/failureText';
import { namespace } from '@shared/base/console';
import { toText } from '@shared/base/console/toText';
import { indepToken } from '@shared/requests/indepToken';
import { updateMainStore } from '../mainStore';
import { tellServiceBack } from '@shared/base/returns';
import { request } from '@shared/requests/request';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { namespace as indepPwdServices } from '@shared/requests/indepPwdServices';
import { serviceAddress } from '@shared/base/serviceAddress';
import { inSameEvent, showWhile } from '@shared/ui';
import { userInfoGetters } from './userInfoGetters';
import { userInfoState } from './userInfoState';
import { windowDialogs, type ToastOptions } from './windowDialogs';

const logger = namespace('userInfo');
const { cleanup: OVER_SPACE, frozen: FROZEN, reset: RESET } = AccountStatus;
const TIME_BETWEEN_TRIES = 5000;

/** The signed-in user's record and the flags of the account's status, side by side. */
export const userInfoModule = defineModule({
  state: makeState,
  getters: userInfoGetters,

  mutations: {
    saveUserInfo(state, record: DiskUserInfoGetMsgRsp) {
      const fields: Record<string, unknown> = state;
      for (const [field, value] of Object.entries(record)) {
        // Readers of a sub-record find at least an empty one.
        if (value != null || typeof fields[field] !== 'object') fields[field] = value;
      }
      // The account has been cleaned up since the bar came.
      state.isShowSpaceCleanToast &&= state.space_clean_info?.user_status === OVER_SPACE;
      state.lastUin = record.uin ?? null;
      request.setLoginUin(record.uin);
      if (record.space_mark) learnMark(record.main_dir_key ?? '', record.space_mark);
    },
    setLoaded(state, loaded: unknown) {
      state.loaded = Boolean(loaded);
      updateMainStore({ userInfo: { loaded } });
    },
    setNotionLoaded(state, loaded: unknown) {
      state.notionLoaded = Boolean(loaded);
    },
    setNotionBarReported(state, reported: unknown) {
      state.notionBarReported = Boolean(reported);
    },
    setNotionPop(state, pending: unknown) {
      state.notionPop = Boolean(pending);
    },
    /** The session needs a new login. */
    showLogin(state) {
      state.noLogin = true;
      state.loaded = false;
      updateMainStore({ userInfo: { loaded: false } });
      account.logout();
      logger.log('showLogin');
      closePasswordDialog();
    },
    updateSpaceFlowInfo(state, answer: DiskUserConfigGetMsgRsp) {
      const { space_info: space, keshdisk_flow_info: flow, high_speed_flow_info: fast } = answer;
      if (space) {
        state.used_space = space.used_space ?? null;
        state.total_space = space.total_space ?? null;
      }
      if (flow) state.keshdisk_flow_info = { ...state.keshdisk_flow_info, ...flow };
      if (fast) state.high_speed_flow_info = { ...state.high_speed_flow_info, ...fast };
    },
    updateVipInfo(state, answer: DiskUserConfigGetMsgRsp) {
      if (!answer.zyvo_vip_info) return;
      state.zyvo_vip_info = answer.zyvo_vip_info;
      bridge().upload.vipSpeedup();
    },
    updateNotionInfo(state, answer: ZyvoActGetNotionMsgRsp) {
      if (answer.notion) state.notion = answer.notion;
    },
    updateNotionBarShowHide(state, shown: boolean) {
      state.notionBarShow = shown;
    },
    setIndPwdStatus(state, open: boolean) {
      state.is_pwd_open = open;
    },
    set(state, flags: Partial<UserInfoFlags>) {
      Object.assign(state, flags);
    },
  },

  actions: {
    /**
     * Loads the record, then lets the user in: at once, or once the independent password is given.
     * `silent` only renews the record and never opens that gate. All views wait for the record, so it
     * is asked for until the service is there again; that it is away is told once.
     */
    async loadUserInfo(
      { state, commit },
      { silent = false, isTold = false }: LoadOptions = {},
    ): Promise<void> {
      clearTimeout(nextTry);
      try {
        commit('saveUserInfo', await drive().fetchUserInfo());
        endNotice();
        if (!state.is_pwd_open || indepToken.isKnownFor(state.uin ?? 0)) commit('setLoaded', true);
        else if (!silent) await this.dispatch('renderModalEnterIndPwd');
      } catch (error) {
        const { ret, msg } = error as SdkError;
        const isBlocked = ret === resultCodes.accountBlocked;
        const isAway = ret < 0;
        // It rejects only with what the user has been told.
        const load = (options: LoadOptions) =>
          void ignoreFailure(this.dispatch('loadUserInfo', options));
        if (isAway && !state.loaded) {
          nextTry = setTimeout(() => load({ silent, isTold: true }), TIME_BETWEEN_TRIES);
        }
        const action = isBlocked
          ? { actionClick: () => {} }
          : { actionText: '重试', actionClick: () => load({ silent }) };
        if (!msg) logger.error('loadUserInfo', toText(error));
        else if (!isAway || !isTold) notify({ message: msg, ...action });
        if (isBlocked) throw error;
      }
    },
    async loadSpaceFlowInfo({ commit }) {
      this.root.dispatchIfLoaded('team/loadUsedSpace');
      const wanted = { getUploadFlow: true, getHighSpeedFlowInfo: true, getSpaceInfo: true };
      const answer = await ignoreFailure(drive().fetchUserConfig(wanted));
      if (answer) commit('updateSpaceFlowInfo', answer);
    },
    async loadUserVipInfo({ commit }) {
      const answer = await ignoreFailure(drive().fetchUserConfig({ getVip: true }));
      if (answer) commit('updateVipInfo', answer);
    },
    /** Asks for the service's notices; a pop-up among them is shown at once. */
    async loadNotionInfo({ state, commit }) {
      try {
        commit('updateNotionInfo', await drive().fetchNotionInfo());
      } catch (error) {
        logger.log('fetchNotionInfo error ', toText(error));
        commit('setNotionLoaded', true);
        return;
      }
      const popup = state.notion?.popup;
      if (popup?.need_popup && popup.act_id === 2) {
        await this.dispatch('showSpaceEmergencyDialog', { clearDir: () => {} });
      } else if (popup?.need_popup && popup.popup_url) {
        await this.dispatch('showNotionDialog', { url: popup.popup_url });
      } else {
        commit('setNotionLoaded', true);
      }
    },
    async closeNotionBar({ state, commit }) {
      commit('updateNotionBarShowHide', false);
      const actId = state.notion?.yellow_bar?.act_id;
      if (actId) await ignoreFailure(drive().closeNotionBar({ actId }));
    },
    quit() {
      bridge().quit();
    },
    logout() {
      indepToken.forget();
      bridge().logout();
    },
    /** The login panel was closed. */
    async loginClose({ state, getters, commit }) {
      commit('set', { noLogin: false });
      // What was asked for meanwhile goes on with the tickets of the new sign-in.
      bridge().emit('zv:refresh');
      if (state.lastUin && String(state.lastUin) !== account.getUin()) {
        this.root.commit('control/reloadPage');
      }
      if (!getters.loaded) await this.dispatch('loadUserInfo');
    },
    renderModalEnterIndPwd({ state, commit }) {
      if (state.noLogin) return;
      closePasswordDialog();
      updateMainStore({ userInfo: { loaded: false, isAsked: true } });
      closeOpenPasswordDialog = windowDialogs.enterIndepPassword({
        uin: state.uin ?? 0,
        name: state.nick_name ?? '',
        done: () => commit('setLoaded', true),
        leave: () => void this.dispatch('logout'),
      });
    },
    renderModalVerifyStrategy({ state }, { isSafeboxOpen }: { isSafeboxOpen: boolean }) {
      if (!state.noLogin) windowDialogs.recoveryPrompt({ isSafeboxOpen });
    },
    /** `pwd`: the digest of the new independent password. */
    async setIndPwd({ commit }, { pwd }: { pwd: string }) {
      try {
        await indepPwdServices('PERSON').addPwd({ pwd });
        commit('setIndPwdStatus', true);
        windowDialogs.toast.ok('独立密码设置成功');
      } catch (error) {
        windowDialogs.toast.error(failureText(error));
        // On another machine.
        const isSet = (error as SdkError).ret === resultCodes.independentPasswordSet;
        if (isSet) commit('setIndPwdStatus', true);
      }
    },
    /** Another account has signed in; said once. */
    showRefreshTip({ state, commit }) {
      if (state.refreshTipShowed) return;
      commit('set', { refreshTipShowed: true });
      logger.log('showRefreshTip');
      windowDialogs.alert({
        title: '账号',
        msg: '您已切换了账号，需要重新刷新页面才能继续操作',
        desc: '',
        okBtnText: '刷新',
        hideCancelBtn: true,
        ok: () => this.root.commit('control/reloadPage'),
      });
    },
    /** The notice of an account that is over its space; `isRefresh` first looks whether it still is. */
    async showSpaceDialog({ state, commit, getters }, options: SpaceDialogOptions) {
      const { isShow, isFromActionForbidden, isRefresh } = options;
      if (state.isShowSpaceCleanDialog === isShow) return;
      if (isRefresh) await showWhile(inSameEvent(ignoreFailure(this.dispatch('renewStatus'))));
      const hasLeft = isRefresh && state.space_clean_info?.user_status !== OVER_SPACE;
      if (hasLeft || state.isShowSpaceCleanDialog === isShow) return;
      commit('set', { isShowSpaceCleanDialog: isShow });
      if (!isShow) return;
      commit('set', { isShowSpaceCleanToast: true });
      if (!state.isCloudConfigLoaded) commit('set', await loadCleaningTexts());
      windowDialogs.cleanNotice({
        spaceCleanInfo: state.space_clean_info,
        isCleanAlertStatus: getters.cleanAlertStatus,
        isFromActionForbidden,
        cleanCloudConfig: state.cleanCloudConfig,
        subSubmit: () => this.root.commit('control/goLink', serviceAddress('/disk/cleardir')),
        close: () => commit('set', { isShowSpaceCleanDialog: false }),
      });
    },
    async updateCleanInfo({ state }): Promise<void> {
      if (state.space_clean_info?.user_status !== OVER_SPACE) return;
      await ignoreFailure(this.dispatch('renewStatus'));
    },
    /** Tells whoever comes back what has become of their account. Who has read of a reset is an ordinary user again. */
    async catchUp({ state }): Promise<void> {
      const status = () => state.space_clean_info?.user_status;
      const known = status();
      if (known === OVER_SPACE) return this.dispatch('updateCleanInfo');
      if (known === RESET) return;
      const found = await drive()
        .fetchUserInfo()
        .catch(() => undefined);
      if (!found || found.space_clean_info?.user_status === known || status() !== known) return;
      await ignoreFailure(this.dispatch('renewStatus'));
      if (status() === OVER_SPACE) await this.dispatch('showSpaceDialog', { isShow: true });
    },
    /** A request was refused because the account is over its space: says where that stands now, or rejects. */
    async showRestriction({ state }) {
      await this.dispatch('renewStatus');
      const status = state.space_clean_info?.user_status;
      // Not every view has its bar.
      if (status === RESET) await this.dispatch('showResetDialog', { isShow: true });
      if (status !== OVER_SPACE) return;
      await this.dispatch('showSpaceDialog', { isShow: true, isFromActionForbidden: true });
    },
    /**
     * Asks for the record of a restricted account. Unless it still has to be cleaned up, the user hears what it is
     * now: once, though a click that brings them back asks in more than one way.
     */
    async renewStatus({ state, commit }): Promise<void> {
      const renew = async () => {
        commit('saveUserInfo', await drive().fetchUserInfo());
        const cleaning = state.space_clean_info;
        if (cleaning?.user_status === OVER_SPACE) return;
        if (cleaning?.user_status === FROZEN) return this.dispatch('showFrozenDialog', cleaning);
        if (cleaning?.user_status !== RESET) windowDialogs.toast.ok('账号已恢复正常');
        else await this.dispatch('showResetDialog', { isShow: false, isCloseTips: false });
        // The views load what was refused.
        tellServiceBack();
      };
      renewing ??= renew().finally(() => (renewing = undefined));
      await renewing;
    },
    showResetDialog({ commit }, options: { isShow: boolean; isCloseTips?: boolean }) {
      const { isShow, isCloseTips } = options;
      commit('set', { isShowResetToast: !isCloseTips, isShowResetDialog: isShow });
      if (!isShow) return;
      windowDialogs.resetNotice({
        close: () => {
          commit('set', { isShowResetDialog: false });
          void ignoreFailure(
            request.webapp({
              name: 'CloudConfigSet',
              data: { item: [{ key: 'ZV_SERVICE_TERMS_KNOW_RESETED', value: '1' }] },
            }),
          );
        },
      });
    },
    showFrozenDialog(_context, userClearInfo: SpaceCleanInfoMsg) {
      windowDialogs.frozenDialog({ userClearInfo });
    },
    showSpaceEmergencyDialog(_context, { clearDir }: { clearDir: () => void }) {
      windowDialogs.spaceEmergency({ clearDir });
    },
    showNotionDialog(_context, { url }: { url: string }) {
      windowDialogs.notion(url);
    },
  },
});

export type UserInfoFlags = {
  /** The record is there and the independent password was given. */
  loaded: boolean;
  /** The check for notices ended without a pop-up. */
  notionLoaded: boolean;
  /** The frame shows the login panel. */
  noLogin: boolean;
  lastUin: number | string | null;
  refreshTipShowed: boolean;
  isShowSpaceCleanDialog: boolean;
  isShowSpaceCleanToast: boolean;
  isShowResetToast: boolean;
  isShowResetDialog: boolean;
  isCloudConfigLoaded: boolean;
  cleanCloudConfig: Record<string, unknown> | null;
  notion: Notion | null;
  notionBarShow: boolean;
  notionPop: boolean;
  notionBarReported: boolean;
};

/** The fields of the user record keep the service's names. */
export type UserInfoState = UserInfoFlags &
  typeof userInfoState &
  Omit<DiskUserInfoGetMsgRsp, keyof typeof userInfoState>;

interface LoadOptions {
  silent?: boolean;
  /** The user knows that the service is away. */
  isTold?: boolean;
}

interface SpaceDialogOptions {
  isShow: boolean;
  isFromActionForbidden?: boolean;
  isRefresh?: boolean;
}

function makeState(): UserInfoState {
  return {
    loaded: false,
    notionLoaded: false,
    noLogin: false,
    lastUin: null,
    refreshTipShowed: false,
    isShowSpaceCleanDialog: false,
    isShowSpaceCleanToast: false,
    isShowResetToast: false,
    isShowResetDialog: false,
    isCloudConfigLoaded: false,
    cleanCloudConfig: null,
    notion: null,
    notionBarShow: true,
    notionPop: false,
    notionBarReported: false,
    // Named ahead of the first answer, so that every reader sees it arrive.
    space_clean_info: undefined,
    ...structuredClone(userInfoState),
  };
}

let nextTry: ReturnType<typeof setTimeout> | undefined;
let renewing: Promise<void> | undefined;
let endNotice = () => {};

/** Tells why there is no record, until it comes or another reason takes this one's place. */
function notify(reason: ToastOptions): void {
  endNotice();
  const until = new Promise<void>((resolve) => (endNotice = resolve));
  windowDialogs.toast.error({ ...reason, until, beforeSignIn: true });
}

let closeOpenPasswordDialog: (() => void) | undefined;

function closePasswordDialog(): void {
  closeOpenPasswordDialog?.();
  closeOpenPasswordDialog = undefined;
}

function drive() {
  return diskServices('PERSON');
}

async function ignoreFailure<Value>(answer: Promise<Value>): Promise<Value | undefined> {
  return answer.catch(() => undefined);
}

async function loadCleaningTexts(): Promise<Partial<UserInfoFlags>> {
  try {
    const answer = await drive().fetchCloudConfig();
    const texts = answer.key_value_info?.items?.find(
      ({ key }) => key === 'ServiceAjustment_frozen_tips',
    );
    const cleanCloudConfig = JSON.parse(texts?.value ?? '') as Record<string, unknown>;
    return { cleanCloudConfig, isCloudConfigLoaded: true };
  } catch (error) {
    logger.log('fetchCloudConfig err ', toText(error));
    return {};
  }
}
