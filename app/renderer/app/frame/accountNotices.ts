/*
 * Decides which notice about the account the user gets to see. One function checks the agreement
 * to the terms and the other the state of the account; both read the user info in the window's
 * store, which has to be loaded before. A request that fails here leads to no notice instead of an
 * error.
 */
import { zvAnnouncement } from '@features/account';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { request } from '@shared/requests/request';
import { zvConfirm } from '@shared/ui/dialogs';
import type { WindowStore } from '@core/store';
import { AccountStatus } from '@protocol/accountStatus';

/** Shows the terms to a user without free space who has not agreed to them yet. */
export async function checkTerms({ state }: WindowStore): Promise<void> {
  const answer = await diskServices('PERSON')
    .fetchAnnounce()
    .catch(() => undefined);
  const agreement = answer?.item?.[0];
  // `Number` accepts the value 1 as a number or as text. No answer and an empty list end here too.
  if (!agreement || Number(agreement.value) === 1) return;
  const { total_space: total, used_space: used, space_clean_info: cleaning } = state.userInfo;
  // Missing sizes count as 0, so 0 - 0 leaves nothing free and the terms are shown; with 10 in
  // total and 4 used they are not. A frozen account is left out whatever its space.
  if ((total ?? 0) - (used ?? 0) > 0 || cleaning?.user_status === AccountStatus.frozen) return;
  zvAnnouncement.info({
    title: '关于超额存储管理规则',
    content: '您需要阅读并接受公告内容后再继续使用Zyvo',
    ok: () => {},
  });
}

/** Tells the user once after each loading what is special about the account. */
export async function showAccountState(store: WindowStore): Promise<void> {
  const { state, getters } = store;
  if (state.control.diskMode === 'team') return;
  // The first case that fits wins, so a new user whose account is being cleaned up hears of the
  // cleanup and gets no welcome. The notion is loaded only if none fits.
  const cleaning = state.userInfo.space_clean_info;
  if (cleaning?.user_status === AccountStatus.cleanup) {
    await store.dispatch('userInfo/showSpaceDialog', { isShow: true });
  } else if (cleaning?.user_status === AccountStatus.frozen) {
    await store.dispatch('userInfo/showFrozenDialog', cleaning);
  } else if (cleaning?.user_status === AccountStatus.reset) {
    await showResetTip(store);
  } else if (getters['userInfo/isNewUser']) {
    tell('注册成功', '账号注册成功，祝您使用愉快');
  } else if (getters['userInfo/isLoginBack']) {
    tell(
      '登录成功',
      '您此前提交的账号注销申请已取消。若需要继续注销，请在MorvaneZyvo手机APP【我的】-【隐私设置】进行操作。',
    );
  } else {
    await store.dispatch('userInfo/loadNotionInfo');
  }
}

async function showResetTip(store: WindowStore): Promise<void> {
  const answer = await request
    .webapp({
      name: 'CloudConfigGet',
      data: { item: [{ key: 'ZV_SERVICE_TERMS_KNOW_RESETED' }] },
    })
    .catch(() => undefined);
  const known = answer?.item?.[0];
  // The tip needs an item that came back with an empty value. If the request failed or brought no
  // item, nobody can tell whether the user knows, and nothing is shown.
  if (known && !known.value) {
    await store.dispatch('userInfo/showResetDialog', { isShow: false, isCloseTips: false });
  }
}

function tell(title: string, msg: string): void {
  zvConfirm.info({ title, msg, hideCancelBtn: true, okBtnText: '确定' });
}
