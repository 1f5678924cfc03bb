// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { FakeBridge } from '@bridge/fake';
import { resultCodes } from '@protocol/resultCodes';
import { startTestWindow } from '../testWindow';
import { cookie } from '@shared/base/cookie';
import { indepToken } from '@shared/requests/indepToken';
import { store } from '../store';
import { provideDialogs, windowDialogs, type ToastOptions } from './windowDialogs';

const record = { uin: 7, nick_name: 'n', is_pwd_open: true };
/**
 * Each test replaces this to decide what the service says next. The bridge calls it through a
 * closure, so a new function also counts for requests made after the window has started.
 */
let answer: () => Promise<unknown>;
let main: FakeBridge;

beforeEach(() => {
  // An expiry in the past deletes a cookie. Without this, what one test leaves in cookies would
  // still be there for the next.
  for (const name of Object.keys(cookie.get())) cookie.set(name, '', { expires: -1 });
  answer = async () => record;
  main = startTestWindow({ 'relq.invoke': () => answer(), loginInfo: { uin: '7' } });
  // The mocks are made anew for each test, so call counts start at zero and the expectations need
  // no clearing.
  provideDialogs({
    toast: { ok: vi.fn(), error: vi.fn() },
    enterIndepPassword: vi.fn(() => vi.fn()),
    cleanNotice: vi.fn(),
    frozenDialog: vi.fn(),
    resetNotice: vi.fn(),
    spaceEmergency: vi.fn(),
    notion: vi.fn(),
  });
});

describe('the independent password', () => {
  // The columns are the answered record, the uin for which a token is kept, whether the load is
  // silent, whether the data then counts as loaded, and how many password dialogs open. A token
  // kept for 8 proves nothing for 7, so that row ends like the one without a token.
  it.each([
    ['no password', { ...record, is_pwd_open: false }, undefined, false, true, 0],
    ['a password not yet given', record, undefined, false, false, 1],
    ['a password given in this session', record, 7, false, true, 0],
    ["another user's password", record, 8, false, false, 1],
    ['a silent reload', record, undefined, true, false, 0],
  ])('%s', async (_case, user, provedBy, silent, loaded, dialogs) => {
    if (provedBy) indepToken.keep(provedBy, 'token');
    answer = async () => user;
    await store.dispatch('userInfo/loadUserInfo', { silent });
    expect(store.getters['userInfo/loaded']).toBe(loaded);
    expect(windowDialogs.enterIndepPassword).toHaveBeenCalledTimes(dialogs);
    const told = main.calls.flatMap(([member, , slice]) => (member === 'emit' ? [slice] : []));
    const isAsked = dialogs > 0 && { userInfo: { loaded: false, isAsked: true } };
    // A finished load emits its loaded state, and an opened dialog emits that the password is
    // asked for. In the silent row isAsked is false and gets filtered out, so the expected list is
    // empty: nothing may be emitted at all.
    expect(told).toEqual([loaded ? { userInfo: { loaded } } : isAsked].filter(Boolean));
  });

  it('can be managed here once it is known to be set on another machine', async () => {
    store.commit('userInfo/saveUserInfo', { ...record, is_pwd_open: false });
    // Every request is refused from here on, so the true at the end can only come from the way the
    // action handles this result code, not from a record loaded anew.
    answer = () => Promise.reject({ ret: resultCodes.independentPasswordSet, msg: 'set' });
    await store.dispatch('userInfo/setIndPwd', { pwd: 'digest' });
    expect(windowDialogs.toast.error).toHaveBeenCalledWith('set');
    expect(store.state.userInfo.is_pwd_open).toBe(true);
  });

  it('is asked for again after the user has signed out', async () => {
    indepToken.keep(7, 'token');
    store.commit('userInfo/showLogin');
    expect(indepToken.isKnownFor(7)).toBe(false);
    await store.dispatch('userInfo/loadUserInfo');
    // The table above shows that this record without a token opens the dialog. After showLogin it
    // must not, and the data stays unloaded.
    expect(windowDialogs.enterIndepPassword).not.toHaveBeenCalled();
    expect(store.getters['userInfo/loaded']).toBe(false);
  });
});

it('offers to try a failed load again, and rejects only for a blocked account', async () => {
  answer = () => Promise.reject({ ret: 1, msg: 'no' });
  // This await also proves that an ordinary failure does not reject: it reaches the user as a
  // toast whose action loads again.
  await store.dispatch('userInfo/loadUserInfo');
  const toast = vi.mocked(windowDialogs.toast.error).mock.calls[0]![0] as ToastOptions;
  expect(toast.message).toBe('no');
  answer = async () => ({ ...record, is_pwd_open: false });
  toast.actionClick!();
  // actionClick hands back no promise that is awaited here, so the test polls until the new load
  // has come through.
  await vi.waitFor(() => expect(store.getters['userInfo/loaded']).toBe(true));

  answer = () => Promise.reject({ ret: 190074, msg: 'blocked' });
  await expect(store.dispatch('userInfo/loadUserInfo')).rejects.toMatchObject({ ret: 190074 });
});

it('asks for the record until the service is there again, and then no longer speaks of it', async () => {
  // The fake clock must be set before the first load, so that the waits between the attempts run
  // on it. onTestFinished brings the real one back even when an expectation fails.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  answer = () => Promise.reject({ ret: -101, msg: 'away' });
  await store.dispatch('userInfo/loadUserInfo');
  await vi.advanceTimersByTimeAsync(60_000);
  // The attempts go on through this minute, but the user is told of the outage one time only.
  expect(windowDialogs.toast.error).toHaveBeenCalledOnce();
  const toast = vi.mocked(windowDialogs.toast.error).mock.calls[0]![0] as ToastOptions;

  answer = async () => ({ ...record, is_pwd_open: false });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(store.getters['userInfo/loaded']).toBe(true);
  // The toast carries a promise for its own end. If the successful load did not settle it, this
  // await would hang and the test would time out.
  await toast.until;
});

it('says what a service answers that was away before', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  answer = () => Promise.reject({ ret: -101, msg: 'away' });
  await store.dispatch('userInfo/loadUserInfo');
  answer = () => Promise.reject({ ret: 190074, msg: 'blocked' });
  await vi.advanceTimersByTimeAsync(60_000);
  const told = vi.mocked(windowDialogs.toast.error).mock.calls.map(([toast]) => toast);
  // The retry runs with no caller waiting for it, so even a code that rejects a direct load has to
  // be told by a toast. The match covers the length of the list as well: one toast for the outage,
  // one for the new answer.
  expect(told).toMatchObject([{ message: 'away' }, { message: 'blocked' }]);
  await (told[0] as ToastOptions).until;
});

it('shows fresh space and flow numbers in the getters', async () => {
  store.commit('userInfo/saveUserInfo', {
    ...record,
    used_space: 79.01,
    total_space: 100,
    keshdisk_flow_info: { flow_has_upload_size: 909, flow_every_day_max_upload_size: 1000 },
  });
  const read = (...names: string[]) =>
    names.map((name) => store.getters[`userInfo/${name}` as keyof typeof store.getters]);
  // 79.01 of 100 is an emergency but not yet full, and 909 of 1000 uploaded still leaves enough
  // flow.
  expect(read('spaceEmergency', 'flowNotEnough')).toEqual([true, false]);
  store.commit('userInfo/updateSpaceFlowInfo', {
    space_info: { used_space: 100, total_space: 100 },
    keshdisk_flow_info: { flow_has_upload_size: 910 },
    high_speed_flow_info: { used_flow_size: 3, total_flow_size: 3 },
  });
  // At 100 of 100 the space is not enough, and the emergency gives way to that. 910 of 1000 is
  // already too little flow. The update names no daily maximum, so the 1000 must survive from the
  // record saved before: the numbers are merged, not replaced.
  expect(read('spaceEmergency', 'spaceNotEnough', 'flowNotEnough', 'totalFlow')).toEqual([
    false,
    true,
    true,
    1000,
  ]);
  expect(read('usedHighSpeedFlow', 'highSpeedFlowNotEnough')).toEqual([3, true]);
});

// With an address to show, act_id 2 leads to spaceEmergency and 1 to notion, and notionLoaded
// stays false. Without an address, or without any popup, nothing opens and it is true at once.
it.each([
  [{ need_popup: true, act_id: 2, popup_url: 'u' }, ['spaceEmergency'], false],
  [{ need_popup: true, act_id: 1, popup_url: 'u' }, ['notion'], false],
  [{ need_popup: true, act_id: 1 }, [], true],
  [undefined, [], true],
])('shows the notice %j', async (popup, shown, finished) => {
  answer = async () => ({ notion: { popup } });
  await store.dispatch('userInfo/loadNotionInfo');
  const { spaceEmergency, notion } = windowDialogs;
  const called = Object.entries({ spaceEmergency, notion }).filter(
    ([, show]) => vi.mocked(show).mock.calls.length,
  );
  expect(called.map(([name]) => name)).toEqual(shown);
  expect(store.getters['userInfo/notionLoaded']).toBe(finished);
});

it('opens the clean-up notice once, and asks again for texts that it did not get', async () => {
  answer = vi
    .fn()
    .mockRejectedValueOnce({ ret: 1, msg: '' })
    .mockResolvedValue({
      key_value_info: { items: [{ key: 'ServiceAjustment_frozen_tips', value: '{"title":"t"}' }] },
    });
  const open = () => store.dispatch('userInfo/showSpaceDialog', { isShow: true });
  // Both calls start before either has its answer, which is where a second notice could slip in.
  await Promise.all([open(), open()]);
  expect(windowDialogs.cleanNotice).toHaveBeenCalledOnce();
  vi.mocked(windowDialogs.cleanNotice).mock.calls[0]![0].close();
  await open();
  await store.dispatch('userInfo/showSpaceDialog', { isShow: false });
  await open();
  // Four openings make two requests: the rejected one leaves nothing behind and is repeated, while
  // the texts that came with the second serve the last opening too. Their value arrives as JSON
  // text and reaches the notice parsed.
  expect(answer).toHaveBeenCalledTimes(2);
  expect(windowDialogs.cleanNotice).toHaveBeenLastCalledWith(
    expect.objectContaining({ cleanCloudConfig: { title: 't' }, isCleanAlertStatus: false }),
  );
});

it('tells whoever comes back that their account was reset, and nothing while all is as it was', async () => {
  store.commit('userInfo/saveUserInfo', { ...record, space_clean_info: { user_status: 0 } });
  store.commit('userInfo/set', { isShowResetToast: false });
  // The last answer comes to who has read of it.
  for (const [user_status, isTold] of [
    [0, false],
    [3, true],
    [0, true],
  ] as const) {
    answer = async () => ({ ...record, space_clean_info: { user_status } });
    // Two catch-ups run at once, and the state carries over from round to round. Going from 0 to 3
    // sets the flag, and the later 0 must not clear it.
    await Promise.all([1, 2].map(() => store.dispatch('userInfo/catchUp')));
    expect(store.state.userInfo.isShowResetToast).toBe(isTold);
  }
  // The way back from 3 to 0 is not announced as a return to normal, unlike the one from 1 to 0 in
  // the tests below.
  expect(windowDialogs.toast.ok).not.toHaveBeenCalled();
});

it.each([
  ['userInfo/updateCleanInfo', undefined, 0, 'ok'],
  ['userInfo/showSpaceDialog', { isShow: true, isRefresh: true }, 0, 'ok'],
  ['userInfo/showSpaceDialog', { isShow: true, isRefresh: true }, 1, 'cleanNotice'],
  ['userInfo/showSpaceDialog', { isShow: true, isRefresh: true }, 2, 'frozenDialog'],
  ['userInfo/showRestriction', undefined, 1, 'cleanNotice'],
  ['userInfo/showRestriction', undefined, 3, 'resetNotice,resetBar'],
] as const)(
  '%s(%j) tells in place that the status is %i',
  async (action, options, status, told) => {
    const of = (user_status: number) => ({ ...record, space_clean_info: { user_status } });
    const reload = vi.spyOn(window.location, 'reload').mockReturnValue();
    onTestFinished(() => reload.mockRestore());
    // Every row starts from the stored status 1 and differs in what the service answers, so a
    // dialog chosen by the old status would show up as a wrong name.
    store.commit('userInfo/saveUserInfo', of(1));
    store.commit('userInfo/set', { isShowResetToast: false });
    answer = async () => of(status);
    await store.dispatch(action, options as never);
    const { toast, cleanNotice, frozenDialog, resetNotice } = windowDialogs;
    const shown = Object.entries({ ok: toast.ok, cleanNotice, frozenDialog, resetNotice });
    const called = shown.filter(([, show]) => vi.mocked(show).mock.calls.length > 0);
    const bars = store.state.userInfo.isShowResetToast ? ['resetBar'] : [];
    // The names are joined in the order of the object above, with the bar last. A dialog too many
    // fails the row just like a missing one.
    expect([...called.map(([name]) => name), ...bars].join()).toBe(told);
    expect(store.state.userInfo.space_clean_info?.user_status).toBe(status);
    // The new status has to take effect in the open window; the reload is mocked so that a call to
    // it would be noticed.
    expect(reload).not.toHaveBeenCalled();
  },
);

it('tells once that the account is as usual, by however many signs the user comes back', async () => {
  store.commit('userInfo/saveUserInfo', { ...record, space_clean_info: { user_status: 1 } });
  answer = async () => ({ ...record, space_clean_info: { user_status: 0 } });
  await Promise.all([
    store.dispatch('userInfo/updateCleanInfo'),
    store.dispatch('userInfo/updateCleanInfo'),
    // The click that brings the window to the front.
    store.dispatch('userInfo/showSpaceDialog', { isShow: true, isRefresh: true }),
    store.dispatch('userInfo/showRestriction'),
  ]);
  expect(windowDialogs.toast.ok).toHaveBeenCalledOnce();
  // The stored status is still 1 while the four actions wait, so one that judged by it before the
  // answer came would open this notice.
  expect(windowDialogs.cleanNotice).not.toHaveBeenCalled();
});
