// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterAll, beforeEach, expect, it, vi } from 'vitest';
import { AccountStatus } from '@protocol/accountStatus';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { comeToRest, startTestWindow } from '@core/testWindow';
import { provideDialogs } from '@core/user/windowDialogs';
import { driveSpace } from '@shared/spaces';
import { registerManager } from '../transfers';
import { addWish } from './carryOut';
import { initUpload } from './uploadManager';

afterAll(comeToRest);

/**
 * Both tests share this mock, so its calls add up until `mockClear`.
 */
const taken = vi.fn();
/**
 * `fs.pathKinds` never answers, so whatever awaits it stays pending for the whole run.
 */
const answers = {
  'upload.setTotalCallback': () => {},
  'fs.pathKinds': () => new Promise(() => {}),
  'shellUploadService.taken': taken,
};

/**
 * Each test gets a fresh window, but the listeners are added once: a second `initUpload` would put
 * another listener on the shared emitter, and every event would be handled twice.
 */
let isReady = false;

beforeEach(() => {
  startTestWindow(answers);
  if (isReady) return;
  isReady = true;
  vi.stubGlobal('navigation', new EventTarget());
  registerManager();
  initUpload();
});

it('asks once where to put what the file manager names twice', async () => {
  // None of the three is awaited before the next. Each is reported as taken, also the repeated
  // one, though only two tasks may come of them.
  for (const paths of [['/T/a'], ['/T/a'], ['/T/b']]) emitter.emit('upload:shellUpload', paths);
  await expect.poll(() => taken).toHaveBeenCalledTimes(3);
  // That of an earlier run comes back after what its successor was given.
  addWish({ name: 'a', paths: ['/T/a'], uploadContext: driveSpace.uploadContext });
  const names = () => store.state.manager!.taskRootNode.getAllTasks().map((task) => task.getName());
  await expect.poll(names).toEqual(['a', 'b']);
});

it('asks once whether an account is still to be cleaned up, and takes up what it may by then, or what nobody can tell', async () => {
  // `asked` reads this at each call, so a later assignment changes the next answer.
  let user_status: number = AccountStatus.cleanup;
  const asked = vi.fn(async (_command: { name: string }) => ({
    space_clean_info: { user_status },
  }));
  startTestWindow({ ...answers, 'relq.invoke': asked });
  const toast = { ok: vi.fn(), error: vi.fn() };
  provideDialogs({ cleanNotice: vi.fn(), toast });
  store.commit('userInfo/saveUserInfo', { uin: 1, space_clean_info: { user_status } });
  // Gives the number of questions about the account during one upload, and the length of the whole
  // list. The list still holds the tasks of the test above, hence `before`.
  const countAfterUpload = async (path: string) => {
    // `mockClear` forgets the calls but keeps a queued `mockRejectedValueOnce`, on which the
    // second upload below depends.
    asked.mockClear();
    taken.mockClear();
    emitter.emit('upload:shellUpload', [path]);
    await expect.poll(() => taken).toHaveBeenCalled();
    const questions = asked.mock.calls.filter(([{ name }]) => name === 'DiskUserInfoGet');
    return [questions.length, store.state.manager!.taskRootNode.getAllTasks().length];
  };
  const before = store.state.manager!.taskRootNode.getAllTasks().length;
  // The paths are reported as taken even when the account may not add data; only the task is
  // missing.
  expect(await countAfterUpload('/T/c')).toEqual([1, before]);
  // The status is still `cleanup` here, but the question fails, and the upload is let through
  // without an error message.
  asked.mockRejectedValueOnce({ ret: -101, msg: 'away' });
  expect(await countAfterUpload('/T/d')).toEqual([1, before + 1]);
  expect(toast.error).not.toHaveBeenCalled();
  user_status = AccountStatus.normal;
  expect(await countAfterUpload('/T/e')).toEqual([1, before + 2]);
});
