// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mount } from '@vue/test-utils';
import { nextTick } from 'vue';
import { store } from '@core/store';
import { placeIn, startTestWindow } from '@core/testWindow';
import { registerManager } from '@features/transfers';
import type { SdkReadbale } from '@bridge';
import type { DirItem, TaskInfo } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { FileNode } from '@shared/model/fileNode';
import { driveSpace } from '@shared/spaces';
import { zvToast } from '@shared/ui';
import { OfflineFileNode, type OfflineTask } from '@transfer/offline';
import { start } from './offlineFlow';
import { binb2hex } from './offlineParser';
import ZvOfflineResult from './ZvOfflineResult.vue';

/**
 * `vi.mock` is lifted above the imports, so its factory can only use a variable that is lifted
 * with it.
 */
const announce = vi.hoisted(() => vi.fn());
vi.mock('@core/changes', () => ({ announce }));

/**
 * In milliseconds. Once this much has passed, a queue that still has something to follow has asked
 * the service again.
 */
const POLL = 10_000;
/**
 * Above 2^53, so as a number it would be rounded to 18446744073709552. Ids have to stay text the
 * whole way for the comparisons below to hold.
 */
const LARGE = '18446744073709551';

/** What the service has, and what it was asked. */
let list: TaskInfo[];
/**
 * In the order of asking, with refused requests included, since each is noted before it is
 * answered.
 */
let sent: [name: string, data: unknown][];
/**
 * Names of the requests that are rejected with code 7. A test changes it midway to let a later try
 * succeed.
 */
let refuses: string[];
/**
 * The answer to a link, left pending by the test that closes the dialog before it comes.
 */
let parsing: Promise<object> | undefined;

const queue = () => store.state.manager!.offlineTaskQueue;
const tasks = () => store.state.manager!.taskRootNode.getAllTasks() as OfflineTask[];
const asked = (name: string) => sent.filter(([each]) => each === name).map(([, data]) => data);
const passTime = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);

beforeEach(() => {
  // Only these four are faked. Microtasks stay real, so `passTime(0)` is enough to let settled
  // requests take effect.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  [list, sent, refuses] = [[], [], []];
  startTestWindow({
    'download.keepDownloads': () => {},
    'sdk.user.fetchUserConfig': () => Promise.resolve({}),
    'relq.invoke': ({ name, data }: { name: string; data: unknown }) => {
      sent.push([name, data]);
      if (name === 'OdAddUrlTask') return parsing;
      if (refuses.includes(name)) return Promise.reject({ ret: 7, msg: 'refused' });
      // `list` is read when the request comes, so a test changes the next answer by assigning a
      // new list.
      return Promise.resolve(name === 'OdGetTaskList' ? { task_list: list } : {});
    },
  });
  registerManager();
});
// The store outlives each test. Refusals end first so that the deletions caused by clearing are
// accepted, and a poll's time passes while the clock is still the fake one, so that nothing is
// left for the next test.
afterEach(async () => {
  refuses = [];
  await store.dispatch('manager/clearAll');
  await passTime(POLL);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Makes these records the service's whole list, loads it and returns the tasks that the store then
 * holds.
 */
async function listTasks(...records: TaskInfo[]): Promise<OfflineTask[]> {
  list = records;
  await store.dispatch('manager/loadOfflineTasks', true);
  return tasks();
}

it('follows a download until it is done, and then asks no more', async () => {
  const [task] = await listTasks({ task_id: LARGE, task_name: 'a' });
  expect(store.getters['manager/managerState']).toBe('offlineDownloading');
  expect(store.getters['manager/runningTaskCnt']).toBe('1');
  list = [
    { task_id: LARGE, task_name: 'a.zip', task_size: 100, current_size: 40 },
    { task_id: '9' },
  ];
  // 40 of 100 bytes give 0.4, and the name follows the service's from 'a' to 'a.zip'.
  await passTime(POLL);
  expect([task!.getName(), task!.getProcessedPercent()]).toEqual(['a.zip', 0.4]);
  const place = { pdir_key: 'p', dir_path: '全部/离线下载', file_id: 'f' };
  // Built on the previous record, so name and size stay; status 1 marks it as done, and the place
  // says where the file now lies.
  list = [{ ...list[0], ...place, task_status: 1, current_size: 100 }];
  await passTime(POLL);
  expect([task!.getState(), task!.getDestPathText()]).toEqual(['done', '全部/离线下载']);
  expect([task!.getFileNode()!.getId(), task!.getFileNode()!.getPdirKey()]).toEqual(['f', 'p']);
  expect(store.getters['manager/managerState']).toBe('complete');
  // One announcement in all, for the folder that received the file, so that views of it can be
  // renewed.
  expect(announce.mock.calls).toEqual([[{ space: driveSpace, into: 'p' }]]);
  // Forgets the earlier requests, so that three more intervals show whether any new one is sent.
  sent = [];
  await passTime(3 * POLL);
  expect(asked('OdGetTaskList')).toEqual([]);
});

it('tries a failed download again by its exact id, and asks from then on', async () => {
  const failed = { task_id: `${LARGE}1`, task_name: 'a', retcode: 5, retmsg: '链接已失效' };
  const [task] = await listTasks(failed);
  expect([task!.getState(), task!.getErrorInfo()]).toEqual([
    'error',
    { ret: 5, msg: '链接已失效' },
  ]);
  expect(store.getters['manager/managerState']).toBe('error');
  // A refused retry puts the task back into its error with the service's first message, not with
  // 'refused'.
  refuses = ['OdContinueTask'];
  task!.changeState('wait');
  await passTime(0);
  expect([task!.getState(), task!.getErrorInfo().msg]).toEqual(['error', '链接已失效']);
  refuses = [];
  task!.changeState('wait');
  await passTime(0);
  // The last request is looked at, since the refused one was noted too. The id has 18 digits and
  // must arrive unrounded.
  expect(asked('OdContinueTask').at(-1)).toEqual({ sub_task_list: [`${LARGE}1`] });
  // This answer is only seen if the accepted retry has set the polling going again.
  list = [{ task_id: failed.task_id, task_status: 1 }];
  await passTime(POLL);
  expect(task!.getState()).toBe('done');
});

it('says that a download has failed once the others are done, and tries it again with all failed ones', async () => {
  await listTasks({ task_id: '1' }, { task_id: '2' });
  // The first has failed while the second still runs. The running one decides the overall state,
  // which turns to error only after the second is done.
  list = [{ task_id: '1', retcode: 5 }, { task_id: '2' }];
  await passTime(POLL);
  expect(store.getters['manager/managerState']).toBe('offlineDownloading');
  list = [list[0]!, { task_id: '2', task_status: 1 }];
  await passTime(POLL);
  expect(store.getters['manager/managerState']).toBe('error');
  await store.dispatch('manager/retryError');
  expect(asked('OdContinueTask')).toEqual([{ sub_task_list: ['1'] }]);
});

it('has the service forget what leaves the list, in one request, finished or not', async () => {
  await listTasks(
    { task_id: '1', task_status: 1 },
    { task_id: '2' },
    { task_id: LARGE, retcode: 1 },
  );
  // Listing the same records again must match them by id: three tasks stay three.
  await listTasks(...list);
  expect(tasks()).toHaveLength(3);
  await store.dispatch('manager/removeRecord');
  await store.dispatch('manager/cancelError');
  // Deletions are gathered before they are sent. Nothing has gone out after 400 ms, and by 600 ms
  // one request carries both the finished and the failed id.
  await passTime(400);
  expect(asked('OdDelTaskItem')).toEqual([]);
  await passTime(200);
  expect(asked('OdDelTaskItem')).toEqual([{ task_id: ['1', LARGE] }]);
  await store.dispatch('manager/cancelTask', tasks()[0]!);
  // Storing the records sends the waiting deletion at once: no time passes on the fake clock
  // between the cancelling and the check.
  await store.dispatch('manager/storeRecordList');
  expect(asked('OdDelTaskItem').at(-1)).toEqual({ task_id: ['2'] });
  expect([queue().getState(), tasks()]).toEqual(['idle', []]);
});

it('asks until the service forgets a cancelled download, and lists it no more', async () => {
  vi.spyOn(console, 'error').mockReturnValue(undefined);
  const [task] = await listTasks({ task_id: '1' });
  refuses = ['OdDelTaskItem'];
  await store.dispatch('manager/cancelTask', task!);
  // Long enough for the first deletion to go out and be refused.
  await passTime(500);
  // The service still lists the download here, but one that was cancelled must not come back into
  // view.
  expect(await listTasks(...list)).toEqual([]);
  refuses = [];
  // The deletion is repeated with the next poll, now accepted, and three further intervals add no
  // third request.
  await passTime(POLL);
  expect(asked('OdDelTaskItem')).toEqual([{ task_id: ['1'] }, { task_id: ['1'] }]);
  await passTime(3 * POLL);
  expect(asked('OdDelTaskItem')).toHaveLength(2);
});

it('drops a download that another machine has deleted', async () => {
  await listTasks({ task_id: '1' }, { task_id: '2', task_status: 1 });
  // Both are gone from the service's list. The unfinished '1' is dropped, while the finished '2'
  // stays as a record.
  list = [];
  await passTime(POLL);
  expect(tasks().map((task) => task.getId())).toEqual(['2']);
  expect(store.getters['manager/managerState']).toBe('complete');
});

it('gives up what the user has cancelled while the service looks at it', async () => {
  let answer = (_parsed: object) => {};
  // The executor runs at once, so `answer` is the real resolver before anything can call it; the
  // empty function only gives it a type and a first value.
  parsing = new Promise((resolve) => (answer = resolve));
  // `start` returns without a dialog unless the user is loaded.
  Object.assign(store.state.userInfo, { loaded: true, nick_name: 'Mira' });
  start(placeIn());
  const [, link] = document.querySelectorAll<HTMLElement>('[role=tab]');
  link!.click();
  await nextTick();
  const field = document.querySelector('textarea')!;
  field.value = 'https://example.org/film';
  // Setting `value` from code fires no event, so the field's new text has to be announced by hand
  // before Enter submits it.
  field.dispatchEvent(new Event('input'));
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  // Closed while the link is still being looked at, so the dialog's answer comes before the
  // service's.
  document.querySelector<HTMLElement>('[title=关闭弹窗]')!.click();
  vi.spyOn(console, 'error').mockReturnValue(undefined);
  refuses = ['OdDelTaskItem'];
  // The id means that the service has already begun. The flow hands it to the queue for deletion,
  // which is refused once and repeated with the next poll; no dialog with a result may open.
  answer({ task_id: '7' });
  await passTime(1000);
  refuses = [];
  await passTime(POLL);
  expect(asked('OdDelTaskItem')).toEqual([{ task_id: ['7'] }, { task_id: ['7'] }]);
  expect(document.querySelector('[role=dialog]')).toBeNull();
});

it('saves into no folder that was deleted elsewhere, and says so', async () => {
  const folder = (name: string) => ({ dir_key: name, dir_name: name });
  // Opening 'old' fails as a deleted folder does, 'top' holds two folders, and the others are
  // empty.
  const listFolders = ({ dirKey }: { dirKey: string }) =>
    dirKey === 'old'
      ? Promise.reject({ ret: resultCodes.folderGone, msg: '' })
      : Promise.resolve(dirKey === 'top' ? [folder('old'), folder('work')] : []);
  vi.spyOn(driveSpace, 'listFolders').mockImplementation(
    (place) => listFolders(place) as unknown as SdkReadbale<DirItem[]>,
  );
  const fileNodes = [new OfflineFileNode({ filename: 'film' })];
  const rootNode = new FileNode(folder('top'));
  const dialog = mount(ZvOfflineResult, {
    props: { rootNode, fileNodes, type: 'torrent', name: 'x' },
  });
  const chooseRow = async (row: number) => {
    await dialog.findAll('.zv-tree-row')[row]!.trigger('click');
    await passTime(0);
  };
  const save = dialog.get<HTMLButtonElement>('.is-primary').element;
  await dialog.get('.offline-place button').trigger('click');
  await passTime(0);
  // Row 1 is 'old'. Its failed listing takes it out of the tree, so the same row number means
  // 'work' further down.
  await chooseRow(1);
  expect(dialog.get('.offline-place').text()).toContain('文件夹不存在或已被删除');
  expect(save.disabled).toBe(true);
  await chooseRow(1);
  expect(dialog.get('.offline-place').text()).toContain('top\\work');
  expect(save.disabled).toBe(false);
  dialog.unmount();
});

it('keeps a refused choice, and says why', async () => {
  const say = vi.spyOn(zvToast, 'error').mockReturnValue(undefined);
  refuses = ['OdAddBtTask'];
  const offlineInfo = { type: 'torrent', name: 'x', file_list: [] } as const;
  // `as const` makes the list read-only, so a plain empty array replaces it to fit the action's
  // type.
  const choice = { offlineInfo: { ...offlineInfo, file_list: [] }, fileNodes: [] };
  // The action has to reject as well as show the message: `showResult` closes its dialog on
  // success only, and so keeps the choice.
  await expect(store.dispatch('manager/downloadOffline', choice)).rejects.toMatchObject({ ret: 7 });
  expect(say).toHaveBeenCalledWith('refused');
  // 0 needs its padding to '00', 171 is 'ab' and 255 is 'ff'.
  expect(binb2hex(new Uint8Array([0, 171, 255]))).toBe('00abff');
});
