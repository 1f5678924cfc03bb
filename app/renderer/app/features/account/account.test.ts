// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import type { JsApiCall } from '@bridge';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { provideDialogs } from '@core/user/windowDialogs';
import { resultCodes } from '@protocol/resultCodes';
import { pause } from '@shared/base/pause';
import { mountAtPageEnd, provideLeads, zvModalMask, type Leads } from '@shared/ui';
import { faultOfFirst, faultOfNext } from './indepPassword';
import ManageIndepPassword from './ManageIndepPassword.vue';
import { showNotion } from './modalPages';
import { accountDialogs } from './notices';
import { useServiceMessages } from './serviceMessages';
import SpaceEmergency from './SpaceEmergency.vue';
import { loadCloudConfig } from './vip';

// Leaves no faked clock to later tests: the real `pause(10)` of the frozen account's test would
// never end on one.
afterEach(() => void vi.useRealTimers());

// The last two columns are the faults as a first password and as a replacement. 'abc' with 'abd'
// shows that the orders differ: `faultOfFirst` compares the two before it measures, `faultOfNext`
// measures first. Lengths 5, 16 and 17 lie around the limits.
it.each([
  ['', '', '密码为空', '密码长度不能小于6位'],
  ['abc', 'abd', '两次输入的密码不一致', '密码长度不能小于6位'],
  ['abcde', 'abcde', '密码长度小于6位', '密码长度不能小于6位'],
  ['abcdef', 'abcdeg', '两次输入的密码不一致', '两次输入的新密码不一致'],
  ['a'.repeat(17), 'a'.repeat(17), '密码长度不能大于16位', '密码长度不能大于16位'],
  ['a'.repeat(16), 'a'.repeat(16), '', ''],
])('judges the new password "%s", repeated as "%s"', (password, repeated, asFirst, asNext) => {
  expect([faultOfFirst(password, repeated), faultOfNext(password, repeated)]).toEqual([
    asFirst,
    asNext,
  ]);
});

it("hears only the pages of the service's origin", () => {
  startTestWindow();
  const heard: unknown[] = [];
  const listener = {
    // `useServiceMessages` registers lifecycle hooks, so it has to be called in a component's
    // setup.
    setup: () => useServiceMessages((action) => heard.push(action)),
    render: () => null,
  };
  onTestFinished(mountAtPageEnd(listener, {}));
  const post = (origin: string, data: unknown) =>
    window.dispatchEvent(new MessageEvent('message', { origin, data }));
  // The first begins with the whole of the right origin, the second lacks only its port, and
  // 'null' is what an opaque origin reads as. Only a comparison of the full string refuses all
  // three.
  for (const origin of ['http://zyvo.localhost:21080.evil.test', 'http://zyvo.localhost', 'null'])
    post(origin, 'foreign');
  // 'text' is no JSON record, so it yields no `action` and is heard as it stands; the other two
  // yield 'record' and 'json'.
  for (const data of ['text', { action: 'record' }, '{"action":"json"}'])
    post('http://zyvo.localhost:21080', data);
  expect(heard).toEqual(['text', 'record', 'json']);
});

it.each([
  { isReady: false, closings: 1 },
  { isReady: true, closings: 0 },
])('gives a notice up after a minute unless it is ready: $isReady', ({ isReady, closings }) => {
  vi.useFakeTimers();
  const closeModal = vi.fn();
  const showModal =
    vi.fn<
      (
        url: string,
        options: object,
        call: (call: Partial<JsApiCall>) => void,
        tell: (event: string) => void,
      ) => void
    >();
  startTestWindow({
    'app.showModal': showModal,
    'app.closeModal': closeModal,
    'app.showModalIfExist': () => true,
  });
  showNotion('https://news.test');
  // The third and fourth arguments are the handlers for the page's calls and for the window's
  // events. With them the test plays both parts.
  const [, , call, tell] = showModal.mock.calls[0]!;
  // One millisecond short of the 60,000 that `showNotion` waits, so a page that reports now is
  // just in time to stop the timer.
  vi.advanceTimersByTime(59_999);
  if (isReady) call({ namespace: 'web', method: 'ready' });
  vi.advanceTimersByTime(1);
  expect(closeModal).toHaveBeenCalledTimes(closings);
  // Also where the page hides its close button.
  document.querySelector<HTMLElement>('.zv-modal-mask')?.click();
  // Both cases come to one call. A ready page has put up the mask, whose click closes the window;
  // otherwise the timer has closed it already and there is no mask to click.
  expect(closeModal).toHaveBeenCalledOnce();
  // The mocked `closeModal` causes no event, so the test sends it. Without it `isNotionOpen` would
  // stay true and the next case's `showNotion` would return at once.
  tell('closed');
  expect(document.querySelector('.zv-modal-mask')).toBeNull();
});

it('shows the notice of a frozen account only until another machine has freed that', async () => {
  const [showModal, closeModal] = [vi.fn(), vi.fn()];
  startTestWindow({ 'app.showModal': showModal, 'app.closeModal': closeModal });
  // The notice is asked for under the mask and the status stored only afterwards, so the dialog
  // has to wait and judge the status when it opens. The count returned is a running total: 0 after
  // status 0, then 1 after status 2.
  const noticesAt = async (user_status: number) => {
    zvModalMask.show();
    accountDialogs.frozenDialog({ userClearInfo: {} });
    store.commit('userInfo/saveUserInfo', { uin: 1, space_clean_info: { user_status } });
    zvModalMask.close();
    // A call that should not come can't be waited for, so the gate gets a short real pause
    // instead.
    await pause(10);
    return showModal.mock.calls.length;
  };
  expect(await noticesAt(0)).toBe(0);
  expect(await noticesAt(2)).toBe(1);
  expect(closeModal).not.toHaveBeenCalled();
  // `isFrozen` turns from true to false, which fires the one-time watch that `show` has set up.
  store.commit('userInfo/saveUserInfo', { uin: 1, space_clean_info: { user_status: 0 } });
  await vi.waitFor(() => expect(closeModal).toHaveBeenCalledOnce());
});

it('ends the notice of a full drive once another machine has cleaned that up', async () => {
  // `record` reads this variable anew for each request, so changing it changes what the service
  // answers next.
  let user_status = 1;
  const record = () => ({ uin: 1, space_clean_info: { user_status } });
  startTestWindow({ 'relq.invoke': async () => record() });
  provideDialogs(accountDialogs);
  store.commit('userInfo/saveUserInfo', record());
  store.commit('userInfo/setLoaded', true);
  const notice = () => document.querySelector('[role=dialog]');
  void store.dispatch('userInfo/showSpaceDialog', { isShow: true });
  await vi.waitFor(() => expect(notice()?.textContent).toContain('清理云盘'));
  // The service still answers 1, so this renewal must leave the notice open; only the one after
  // the change to 0 ends it.
  await store.dispatch('userInfo/updateCleanInfo');
  expect(notice()).not.toBeNull();
  user_status = 0;
  await store.dispatch('userInfo/updateCleanInfo');
  await vi.waitFor(() => expect(notice()).toBeNull());
  expect(store.state.userInfo.isShowSpaceCleanDialog).toBe(false);
});

it('gives up an independent password that another machine has deleted', async () => {
  const refusal = { ret: resultCodes.noIndependentPassword, msg: 'none' };
  startTestWindow({ 'relq.invoke': () => Promise.reject(refusal) });
  store.commit('userInfo/saveUserInfo', { uin: 1, is_pwd_open: true });
  const dialog = mount(ManageIndepPassword, { global: { plugins: [store] } });
  // 'abcdef' everywhere is long enough and repeated correctly, which leaves the service's refusal
  // as the reason for closing.
  for (const field of dialog.findAll('input')) await field.setValue('abcdef');
  await dialog.get('.is-primary').trigger('click');
  await vi.waitFor(() => expect(dialog.emitted('close')).toHaveLength(1));
  expect(store.state.userInfo.is_pwd_open).toBe(false);
});

it('leads from the notice of a full drive to what frees space', async () => {
  startTestWindow();
  const go = vi.fn();
  // Only the lead that this notice needs is provided, hence the cast.
  provideLeads({ recycleBin: () => ({ name: '清理回收站', go }) } as Partial<Leads> as Leads);
  const notice = mount(SpaceEmergency, { global: { plugins: [store] } });
  await notice.get('.is-primary').trigger('click');
  expect(notice.emitted('close')).toHaveLength(1);
  expect(go).toHaveBeenCalledOnce();
});

it("keeps the membership's tables through failures, and answers at once when it has any", async () => {
  const invoke = vi.fn<() => Promise<unknown>>();
  startTestWindow({ 'relq.invoke': invoke });
  // Reads the last grade's text, which tells the built-in table ('90天') from the fetched one
  // ('120天'). The three loads share the module's state, so their order matters.
  const load = async () => {
    const { isCloud, cloudPrivilege } = await loadCloudConfig();
    return [isCloud, cloudPrivilege.svip.recycleReserve.value.at(-1)];
  };
  invoke.mockRejectedValueOnce({ ret: 1 });
  expect(await load()).toEqual([false, '90天']);
  // The second item has the same key but no readable table. It is skipped and must not wipe out
  // what the first has set.
  const items = ['{"svip":[90,120]}', 'no JSON'].map((value) => ({ key: 'Recycle_info', value }));
  invoke.mockResolvedValueOnce({ key_value_info: { items } });
  expect(await load()).toEqual([true, '120天']);
  // This request never settles, so the answer can only come from the tables already known.
  invoke.mockReturnValueOnce(new Promise(() => {}));
  expect(await load()).toEqual([true, '120天']);
});
