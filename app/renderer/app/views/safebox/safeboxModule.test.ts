// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { nextTick, ref } from 'vue';
import { store } from '@core/store';
import { placeIn, startTestWindow } from '@core/testWindow';
import { fileInfo } from '@operations/fileInfo';
import { remove } from '@operations/remove';
import { resultCodes } from '@protocol';
import { namespace } from '@shared/requests/diskServices';
import { request } from '@shared/requests/request';
import { spaceOf } from '@shared/spaces';
import { zvContextmenu, zvToast } from '@shared/ui';
import { register } from './register';

const folder = { dir_key: 'tax', dir_name: 'tax' };
/**
 * Answers by request name. A name that is missing here gets a listing with the one folder `tax`.
 */
const answers: Record<string, object> = {
  SafeBoxCheckStatus: { safe_box_dirkey: 'top', safe_box_pdirkey: 'above' },
  SafeBoxPasswordVerify: { is_correct: true, safe_token: 'token' },
  SafeBoxPasswordSet: { safe_token: 'token' },
};
/**
 * `register` starts a store watcher that reads `nav.curModAlias`, so this module has to be in the
 * store first.
 */
const nav = { namespaced: true, state: () => ({ curModAlias: 'disk' }) };
store.registerModule('nav', nav as never);
register();
/**
 * A ref, so that changing it makes the watcher in `register` look again whether transfers still
 * need the token.
 */
const isTransferring = ref(false);
const getters = { hasSafeboxTransfers: () => isTransferring.value };
store.registerModule('manager', { namespaced: true, getters } as never);
const state = store.state.safebox!;

let sent: { name: string; data?: object }[];
let isTokenEnded: boolean;

beforeEach(async () => {
  // Comes before everything else, so that the timers and `Date.now()` used by the watcher are
  // already the fake ones.
  vi.useFakeTimers();
  [sent, isTokenEnded] = [[], false];
  const answer = async (name: string, data?: object) => {
    // Noted before the refusal, so requests that fail on an ended token are counted too.
    sent.push({ name, data });
    if (isTokenEnded) throw { ret: resultCodes.safeTokenEnded, msg: '' };
    return answers[name] ?? { safe_rsp: { dir_list: [{ dir_list: [folder], finish_flag: true }] } };
  };
  startTestWindow({
    'relq.invoke': ({ name, data }: { name: string; data: object }) => answer(name, data),
    'sdk.disk.fetchSafeBoxList': () => answer('list'),
    'sdk.disk.createSafeBoxDir': () => answer('createDir'),
  });
  // The module is registered once for all tests, so locking drops the key, token and nodes that
  // the one before has left.
  await store.dispatch('safebox/lock');
  await store.dispatch('safebox/checkSafeboxStatus');
  await show('safebox');
});
afterEach(() => vi.useRealTimers());

async function show(alias: string): Promise<void> {
  Object.assign(store.state.nav, { curModAlias: alias });
  // The store's watcher runs on the next tick; without this wait its timers would not yet fit the
  // view shown.
  await nextTick();
}

const unlock = (manner = {}) => store.dispatch('safebox/verifyPwd', { safeKey: 'key', ...manner });
const count = (wanted: string) => sent.filter(({ name }) => name === wanted).length;

// Each row is another way to learn that the token has ended, and all of them must lead to the same
// locked state.
it.each<[string, () => Promise<unknown>]>([
  ['a listing', () => store.dispatch('safebox/refresh')],
  ['a new token', () => store.dispatch('safebox/loadNewSafeToken')],
  ['a deletion', () => spaceOf('safebox').remove([])],
  ['a new folder', () => spaceOf('safebox').createDir({ dirKey: 'top', pdirKey: '' }, 'new')],
])('drops all it has when %s finds the token ended, and lists no more', async (_, request) => {
  await unlock();
  expect(state.curNode?.getKidCount()).toBe(1);
  // Fills the page with whatever could still tell of the contents: a toast and a dialog that name
  // the folder, a question about deleting it, and an open context menu. All of these must go.
  zvToast.error('tax已存在');
  await fileInfo(state.curNode!.getKidNodes(), placeIn('safebox'));
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('tax');
  void remove(state.curNode!.getKidNodes(), placeIn('safebox'));
  zvContextmenu.show({ items: [{ name: '重命名' }], position: { x: 0, y: 0 } });
  // Names nothing from the safebox and offers a retry, so it has to outlast the locking.
  zvToast.error({ message: '网络连接失败', actionText: '重试', actionClick: () => {} });
  isTokenEnded = true;
  // Whether the request itself rejects does not matter here, only what it leaves behind.
  await request().catch(() => {});
  expect(state).toMatchObject({ status: 'pwdverify', curNode: null, safeKey: '', safeToken: '' });
  expect(document.body.textContent).not.toMatch(/tax|删除|重命名/);
  expect(document.body.textContent).toContain('重试');

  // The service would answer normally again, so it is the locked state alone that keeps these
  // actions from listing anything.
  [sent, isTokenEnded] = [[], false];
  for (const name of ['refresh', 'returnRoot', 'loadMoreFiles', 'retryLoad'] as const) {
    await store.dispatch(`safebox/${name}`);
  }
  await store.dispatch('safebox/location', [folder]);
  await store.dispatch('safebox/insertFileNode', { fileInfo: folder, destDirKey: 'top' });
  expect([count('list'), state.status]).toEqual([0, 'pwdverify']);
});

it('stays open when the drive asks for what another machine has moved into it', async () => {
  await unlock();
  isTokenEnded = true;
  // The same request is sent through the drive's namespace and through `request.webapp`. Both fail
  // with the code for an ended token, but neither may lock the safebox.
  const wish = { name: 'DiskFileBatchDownload', data: {} } as const;
  await expect(namespace('PERSON').send(wish.name)).rejects.toBeTruthy();
  await expect(request.webapp(wish)).rejects.toBeTruthy();
  expect(state).toMatchObject({ status: 'opened', safeToken: 'token' });
});

it.each([
  ['until another view is shown', () => show('disk')],
  ['until nobody can see the window', async () => store.commit('control/setInSight', false)],
])('stays open %s, and for five minutes after', async (_case, leave) => {
  await unlock();
  await vi.advanceTimersByTimeAsync(600_000);
  // One renewal on opening, then one each 290 seconds, at 290 and 580, make three within the ten
  // minutes.
  expect(count('SafeBoxRefreshToken')).toBeGreaterThanOrEqual(3);
  await leave();
  // Leaving starts the timeout of 300 seconds: at 299 the safebox is still open, and the one
  // second after that closes it.
  await vi.advanceTimersByTimeAsync(299_000);
  expect(state).toMatchObject({ status: 'opened', loginTimeout: false });
  await vi.advanceTimersByTimeAsync(1000);
  expect(state).toMatchObject({ status: 'pwdverify', loginTimeout: true, rootNode: null });
});

it.each(['safebox', 'disk'])(
  'is covered at once when the machine wakes with %s shown',
  async (alias) => {
    await unlock();
    await show(alias);
    // Moves the clock without running any timer, as sleep does. After one more second up to 301
    // seconds have passed since the last renewal, over the limit of 300, while the timer for
    // closing has hardly begun. So only the check on waking can close it here.
    vi.setSystemTime(Date.now() + 300_000);
    await vi.advanceTimersByTimeAsync(1000);
    expect(state).toMatchObject({ status: 'pwdverify', rootNode: null });
  },
);

it('closes during a long transfer, which keeps the token until it has ended', async () => {
  await unlock();
  await show('disk');
  isTransferring.value = true;
  // Forgets the renewal made on leaving the view, so that only what follows is counted.
  sent = [];
  await vi.advanceTimersByTimeAsync(900_000);
  isTransferring.value = false;
  await vi.advanceTimersByTimeAsync(900_000);
  expect(state.status).toBe('pwdverify');
  // The safebox closes at 300 seconds, and the token is then kept at 300, 590 and 880, which makes
  // three. The transfer ends at 900, so the next one, due at 1170, is never sent.
  expect([count('SafeBoxFileBatchDownload'), count('SafeBoxRefreshToken')]).toEqual([3, 0]);
});

it('opens nothing by a password given in the transfer list, and lets it time out', async () => {
  await show('taskmanager');
  await unlock({ isTaskManager: true });
  await store.dispatch('safebox/returnRoot');
  // The password was accepted, so the login has not timed out, yet even `returnRoot` lists
  // nothing.
  expect([count('list'), state.loginTimeout]).toEqual([0, false]);
  // The safebox is not the view shown, which the watcher takes as having been left, so its five
  // minutes are running.
  await vi.advanceTimersByTimeAsync(300_000);
  expect(state.loginTimeout).toBe(true);
});

it.each<[string, () => Promise<unknown>]>([
  ['password', () => store.dispatch('safebox/modifyPwd', { safeKey: 'new' })],
  ['recovery method', () => store.dispatch('safebox/setStrategy', { safe_strategy: {} })],
])('lets nobody change the %s who comes after its user', async (_case, change) => {
  await unlock({ silent: true });
  [sent, isTokenEnded] = [[], true];
  await expect(change()).rejects.toMatchObject({ ret: resultCodes.safeTokenEnded });
  // The token is tried first, and its refusal stops the action before any request for the change
  // goes out.
  expect(sent.map(({ name }) => name)).toEqual(['SafeBoxRefreshToken']);
  expect(state.safeKey).toBe('');

  isTokenEnded = false;
  await unlock({ silent: true });
  // The safebox is the view shown, yet the key is gone after five minutes: a silent unlock does
  // not open it, so it does not count as in use.
  await vi.advanceTimersByTimeAsync(300_000);
  expect(state.safeKey).toBe('');
});

it('takes no more answers once the last one has locked it', async () => {
  const refusal = { ret: resultCodes.safeboxLocked, msg: '' };
  startTestWindow({
    'relq.invoke': async ({ name }: { name: string }) => {
      if (name === 'SafeBoxCheckStatus') throw refusal;
      // The answer is wrong and leaves no further try, while the status check above already
      // refuses with the code for a locked safebox.
      return { is_correct: false, fail_retry_count: 0 };
    },
  });
  await store.dispatch('safebox/verifyQuestion', { items: [] });
  expect(state.status).toBe('lock');
});

it('changes recovery methods by the latest proof', async () => {
  const safe_strategy = {};
  const proofs: unknown[] = [];
  const save = async () => {
    await store.dispatch('safebox/setStrategy', { safe_strategy });
    // Takes the last request, since others, such as a token renewal, may go out before the one
    // that saves.
    proofs.push(sent.at(-1)!.data);
  };
  store.commit('safebox/setKeyType', 1);
  store.commit('safebox/setIndepToken', 'independent');
  await save();
  await unlock({ silent: true });
  await save();
  await store.dispatch('safebox/setPwd', { safe_key: 'new', safe_strategy, reset_password: true });
  expect(sent.at(-1)!.data).toMatchObject({ reset_password: true });
  await save();
  // The independent token proves the user until a password is given, and a newly set password then
  // replaces the old one. A stale proof would show up here as a repeated value.
  expect(proofs).toMatchObject(['independent', 'key', 'new'].map((safe_key) => ({ safe_key })));
});
