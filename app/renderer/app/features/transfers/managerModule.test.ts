// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { nextTick } from 'vue';
import type { TransferCallback } from '@bridge';
import { AccountStatus } from '@protocol/accountStatus';
import { resultCodes } from '@protocol/resultCodes';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { comeToRest, startTestWindow } from '@core/testWindow';
import { inSteps } from '@shared/base/inSteps';
import { FileNode } from '@shared/model/fileNode';
import { restoreDownload, zvDownload } from '@transfer/download';
import { taskRecorder, taskRecordService, type TaskRecord } from '@transfer/records';
import type { ParentTask } from '@transfer/tasks';
import {
  restoreUpload,
  UploadWish,
  zvUploader,
  type BelongTask,
  type FileTask,
  type UploadTask,
} from '@transfer/upload';
import type { ListedParent } from './listedTask';
import { registerManager } from './managerModule';

/**
 * What the bridge answers unless a test says otherwise: a test spreads these and puts its own
 * answers after them. Refusing `checkDownloadFile` is what makes a submitted download end as
 * failed.
 */
const answers = {
  'download.setTotalCallback': () => {},
  'download.discardDownload': () => {},
  'download.findDownloaded': async () => undefined,
  'download.forgetDownloads': () => {},
  'download.keepDownloads': () => {},
  'relq.invoke': async () => ({ dir_info_list: [{ dir_key: 'top' }] }),
  'sdk.disk.checkDownloadFile': () => Promise.reject({ ret: 1020, msg: 'gone' }),
};

const listedNames = () =>
  store.state.manager!.taskRootNode.getAllTasks().map((task) => task.getName());

/**
 * Has the manager write first what it still holds back, then joins the parts in which the service
 * hands out the rows. Reading without that write could show an earlier state.
 */
async function storedRows() {
  await store.dispatch('manager/storeRecordList');
  const rows = [];
  for await (const part of taskRecordService.loadTasks()) rows.push(...part);
  return rows;
}

/** What a window finds that is opened now. */
async function nextRun() {
  // With the module registry emptied, the imports below are evaluated anew and share no module
  // state with the running window; only the database is common to both. Later writes for these
  // tasks must go through the recorder returned here, not the one imported above.
  vi.resetModules();
  const { restoreTasks } = await import('./restoreTasks');
  const { taskRecorder } = await import('@transfer/records');
  return { tasks: await restoreTasks(() => []), taskRecorder };
}

/** How many tasks it has of each state. */
async function statesInNextRun() {
  const states = (await nextRun()).tasks.map((task) => task.getState());
  const countOf = (state: string) => states.filter((one) => one === state).length;
  // States of wait, wait and pause give { wait: 2, pause: 1 }. A state that no task has is absent
  // rather than 0, so `toEqual` also proves that there are no others.
  return Object.fromEntries([...new Set(states)].map((state) => [state, countOf(state)]));
}

/** Downloads that the service refuses. */
async function addFailed(...names: string[]) {
  const nodes = names.map((filename) => new FileNode({ file_id: filename, filename }));
  const tasks = zvDownload.submitDownload('/to', nodes);
  store.commit('manager/addTasks', tasks);
  // The refusal arrives asynchronously. Callers rely on the tasks having failed by the time they
  // get them.
  await expect.poll(() => store.getters['manager/runningTaskCnt']).toBe('!');
  return tasks;
}

afterAll(comeToRest);

// The window's answers must stand before the manager is registered and asked for anything.
// Clearing the list then keeps tasks of the test before out of the counts and rows of the next.
beforeEach(async () => {
  startTestWindow(answers);
  registerManager();
  await store.dispatch('manager/clearAll');
});

it('never writes the record of a cancelled task again', async () => {
  const [task] = await addFailed('a');
  expect(store.getters['manager/managerState']).toBe('error');
  expect(store.getters['manager/hasUnfinishedTasks']).toBe(true);
  expect(await storedRows()).toMatchObject([{ name_: 'a', saveState_: 'error' }]);
  await store.dispatch('manager/cancelTask', task!);
  // The caller still holds the object after it has left the list. Its change of state would be a
  // reason to write a record, so the empty rows below show that the recorder no longer follows it.
  task!.restart();
  await expect.poll(() => task!.getState()).toBe('wait');
  expect(await storedRows()).toEqual([]);
  expect(store.getters['manager/hasUnfinishedTasks']).toBe(false);
});

it('says that transfers are complete only when one has arrived', async () => {
  let tell: TransferCallback | undefined;
  startTestWindow({
    ...answers,
    'sdk.disk.checkDownloadFile': async () => ({ download_url: 'http://service/a' }),
    'download.createDownload': async (
      ...call: [string, string, object, boolean, TransferCallback]
    ) => {
      // The fifth argument is the callback by which the client reports progress. Keeping it lets
      // the test decide when, and whether, the download is done.
      tell = call[4];
      return { fileId: call[0], filename: 'a' };
    },
    'download.startDownload': () => {},
    'download.stopDownload': () => {},
  });
  const said = () => document.querySelector('[role=status]')?.textContent;
  const begin = async () => {
    // Without this reset the second round would find the callback of the cancelled download and
    // pass the poll below before its own download had been created.
    tell = undefined;
    const nodes = [new FileNode({ file_id: 'f', filename: 'a' })];
    store.commit('manager/addTasks', zvDownload.submitDownload('/to', nodes));
    await expect.poll(said).toBe('开始下载');
    await expect.poll(() => tell).toBeDefined();
  };
  await begin();
  await store.dispatch('manager/cancelAll');
  await expect.poll(said).toBe('传输已取消');
  await begin();
  tell!({ type: 'done', data: {} });
  await expect.poll(said).toBe('传输已完成');
});

/** An upload that was refused for lack of space. */
async function addRefused(size: number, category = 'disk', folder = 'top') {
  // A stored record is restored instead of a file being uploaded, so the refusal needs neither a
  // real file nor an answer of the service. `category` and `folder` decide to which space the task
  // belongs and which cloud folder receives it.
  const record = {
    fileNode_: {
      _id: 'a',
      _name: 'a',
      _category: category,
      _file_size: size,
      _raw_file: { path: '/a' },
    },
    destDirNode_: { _id: folder },
    saveState_: 'error',
    errorInfo_: { ret: resultCodes.noSpaceLeft, msg: '' },
  };
  // `restoreUpload` does its work in parts; `inSteps` runs them to the end and gives the finished
  // task.
  const upload = (await inSteps(restoreUpload(record))) as FileTask;
  zvUploader.addTask(upload);
  store.commit('manager/addTasks', [upload]);
  // Set by hand, since a restored failure has not gone through the live refusal.
  store.commit('manager/setSpaceNotEnough', true);
  return upload;
}

it('goes on with what was saved in a document when another space is shown', async () => {
  startTestWindow({ ...answers, 'env.localEditBackupPath': '/backup' });
  const save = await addRefused(5);
  // A failed task otherwise counts as unfinished, as the download below shows. With this mark it
  // doesn't, and `clearAll` leaves it in the list; only `cancelAll` takes it away.
  save.setFileDelete(true);
  expect(store.getters['manager/hasUnfinishedTasks']).toBe(false);
  await addFailed('b');
  expect(store.getters['manager/hasUnfinishedTasks']).toBe(true);
  await store.dispatch('manager/clearAll');
  expect(listedNames()).toEqual(['a']);
  await store.dispatch('manager/cancelAll');
  expect(listedNames()).toEqual([]);
});

// Both tasks have failed, and lack of space outranks the plain error as long as the upload is
// listed. Once that is cancelled, the failed download alone decides the state.
it('speaks of missing space only while an upload waits for it', async () => {
  const upload = await addRefused(5);
  await addFailed('b');
  await expect.poll(() => store.getters['manager/managerState']).toBe('spaceNotEnough');
  await store.dispatch('manager/cancelTask', upload);
  await expect.poll(() => store.getters['manager/managerState']).toBe('error');
});

it('speaks of missing space no more once an upload that was refused would fit', async () => {
  startTestWindow({ ...answers, 'sdk.user.fetchUserConfig': async () => ({}) });
  await addRefused(5);
  const hearOf = async (used_space: number, total_space: number) => {
    store.commit('userInfo/updateSpaceFlowInfo', { space_info: { used_space, total_space } });
    // Vue runs watchers after the commit, not within it, so the flag is read only after the next
    // tick.
    await nextTick();
    return store.state.manager!.spaceNotEnough;
  };
  // The upload needs 5 bytes. With 10 of 10 used, 0 - 5 is negative and the flag stays; with 5
  // used, 5 - 5 is 0, which is still enough; with 6 used, 4 - 5 is -1 and the flag comes back.
  expect(await hearOf(10, 10)).toBe(true);
  expect(await hearOf(5, 10)).toBe(false);
  // What was on its way has arrived, and taken that room.
  expect(await hearOf(6, 10)).toBe(true);
  expect(await hearOf(5, 10)).toBe(false);
  // Another one that had been asked for before.
  store.commit('manager/setSpaceNotEnough', true);
  // The figures are still 5 of 10, so no change of theirs can take the flag back. The refresh
  // itself has to compare again.
  void store.dispatch('manager/refreshSpaceFlowInfo');
  await expect.poll(() => store.state.manager!.spaceNotEnough).toBe(false);
});

it('speaks of missing space no more once uploads fail for another reason', async () => {
  const upload = await addRefused(5);
  // The upload stays failed and only its reason changes. The 98 free bytes heard of next would
  // hold it easily, yet what is left to tell of is an ordinary error.
  upload.setErrorInfo({ ret: resultCodes.accountRestricted, msg: '' });
  store.commit('userInfo/updateSpaceFlowInfo', { space_info: { used_space: 1, total_space: 99 } });
  await expect.poll(() => store.getters['manager/managerState']).toBe('error');
});

it.each([
  ['once the user hears that it is free', AccountStatus.frozen],
  ['at the next start', AccountStatus.normal],
])('goes on with just what a frozen account has refused, %s', async (_case, status) => {
  await addFailed('sample');
  // A real row serves as the pattern, so the made-up ones below carry all that a download's record
  // needs and differ only in what the test is about.
  const [sample] = await storedRows();
  await store.dispatch('manager/clearAll');
  const { accountRestricted: held, fileGone: gone } = resultCodes;
  // Id and name are the same text, so the names gathered in `asked` tell exactly which files were
  // requested again.
  const file = (name: string, ret: number, saveState_ = 'error') => ({
    ...sample!,
    ...{ uniqueId_: name, fileNode_: { _id: name, _name: name }, errorInfo_: { ret }, saveState_ },
  });
  // Passing on an undefined `saveState` lets the default of `file` apply, so a folder is stored as
  // failed unless told otherwise. Its own ret is 0: what holds it up is found in its children
  // only.
  const folder = (name: string, subTasks: object[], saveState?: string) => ({
    ...file(name, 0, saveState),
    ...{ treeTask_: true, hasPreload_: true, subTasks },
  });
  const asked: string[] = [];
  startTestWindow({
    ...answers,
    // The user has moved all of it away.
    'fs.pathKinds': async (paths: string[]) => paths.map(() => 'missing'),
    'sdk.disk.checkDownloadFile': async (_type: number, { filename }: { filename: string }) => {
      asked.push(filename);
      return { download_url: 'http://service/file' };
    },
    'download.createDownload': async (
      ...call: [string, string, object, boolean, TransferCallback]
    ) => {
      // Reports the end before the creation has even returned, so each download that is let
      // through is done at once.
      call[4]({ type: 'done', data: {} });
      return { fileId: call[0], filename: 'file' };
    },
    'download.startDownload': () => {},
    'download.stopDownload': () => {},
  });
  const hear = async (user_status: number) => {
    store.commit('userInfo/saveUserInfo', { uin: 1, space_clean_info: { user_status } });
    await nextTick();
  };
  // The status must be known before the records are loaded: in the second case the account is
  // normal already, and loading alone has to set the held files going.
  await hear(status);
  await taskRecordService.recordReceiver([
    file('1', held),
    file('2', gone),
    folder('3', [folder('3.1', [file('3.1.1', held), file('3.1.2', 0, 'done')])]),
    folder('4', [
      folder('4.1', [file('4.1.1', held), file('4.1.2', gone)]),
      folder('4.2', [file('4.2.1', held), file('4.2.2', 0, 'pause')], 'pause'),
    ]),
  ]);
  await store.dispatch('manager/loadRecordList');
  const states = () =>
    store.state.manager!.taskRootNode.getAllTasks().map((task) => task.getState());
  if (status === AccountStatus.frozen) {
    // An empty list of requests proves something only after all pending work has had its turn.
    await comeToRest();
    expect([asked, states()]).toEqual([[], ['error', 'error', 'error', 'error']]);
    await hear(AccountStatus.normal);
  }
  // Files 1 and 3.1.1 go on and arrive, which also completes folder 3. File 2 is gone for good and
  // stays failed. In folder 4, 4.1.1 arrives, but 4.2.1 lies in the paused 4.2: it leaves its
  // failure, waits there unrequested, and the whole shows as paused.
  await expect.poll(states).toEqual(['done', 'error', 'done', 'pause']);
  // Sorted, since the order of the requests is not what is tested. 4.2.1 must be missing here, as
  // must 2 and 4.1.2, which failed for another reason.
  expect(asked.sort()).toEqual(['1', '3.1.1', '4.1.1']);
});

it.each([
  ['frozen', []],
  ['cleanup', ['download']],
  ['reset', ['upload', 'download']],
] as const)('goes on by itself with what an account may do again: %s', async (status, goOn) => {
  // The upload is listed before the download, and the expected arrays keep that order.
  const tasks = [await addRefused(5), ...(await addFailed('b'))];
  const wentOn: string[] = [];
  for (const task of tasks) {
    task.setErrorInfo({ ret: resultCodes.accountRestricted, msg: '' });
    // Replaced, not just watched: a real `goOn` would ask the service and change the state while
    // the calls are still being counted.
    vi.spyOn(task, 'goOn').mockImplementation(() => void wentOn.push(task.getBizType()!));
  }
  const space_clean_info = { user_status: AccountStatus[status] };
  store.commit('userInfo/saveUserInfo', { uin: 1, space_clean_info });
  await nextTick();
  expect(wentOn).toEqual(goOn);
});

it('goes on with what the frozen owner of a group has held up once the service tells of that group', async () => {
  // A download is tied to its group by the parent key of its file, an upload by the folder that
  // receives it. Both point to `trip` here, so one answer has to free both.
  const nodes = [new FileNode({ file_id: 'a', filename: 'a', pdir_key: 'trip' })];
  const tasks = {
    upload: await addRefused(5, 'sharedir', 'trip'),
    other: await addRefused(5, 'sharedir', 'work'),
    own: await addRefused(5),
    download: zvDownload.submitDownload('/to', nodes, { sharedir: true })[0]!,
  };
  store.commit('manager/addTasks', [tasks.download]);
  await expect.poll(() => tasks.download.isFail()).toBe(true);
  // For lack of space, which no mark tells of.
  await addRefused(5, 'sharedir', 'full');
  const wentOn: string[] = [];
  // All four get the same reason, so only the group they belong to can tell them apart. `own` lies
  // in the drive and has no group to ask about.
  for (const [name, task] of Object.entries(tasks)) {
    task.setErrorInfo({ ret: resultCodes.ownerRestricted, msg: '' });
    vi.spyOn(task, 'goOn').mockImplementation(() => void wentOn.push(name));
  }
  const comeBack = async (free?: string) => {
    // A fresh list for each return to the window, so that the poll below can't be satisfied by
    // questions from the time before.
    const asked: string[] = [];
    const answer = async ({ data: { space_mark_of: key = '' } }) => {
      asked.push(key);
      return { space_mark: key === free ? 'mark' : undefined };
    };
    startTestWindow({ ...answers, 'relq.invoke': answer });
    window.dispatchEvent(new Event('focus'));
    // Two tasks wait for `trip`, yet it is asked for once. Neither `top`, a folder of the drive,
    // nor `full`, whose upload lacks space, may be among the questions.
    await expect.poll(() => asked.sort()).toEqual(['trip', 'work']);
    await nextTick();
  };
  await comeBack();
  // Both groups were asked for and neither answer had a mark, so asking alone must set nothing
  // going.
  expect(wentOn).toEqual([]);
  await comeBack('trip');
  // `other` stays behind because `work` still has no mark, and `own` because no answer was about
  // it.
  await expect.poll(() => wentOn.sort()).toEqual(['download', 'upload']);
});

it('has what a frozen account has refused in a paused folder wait there with the rest', async () => {
  const [failed] = (await addFailed('a')).map((task) => task.toRecord());
  const refused = { ...failed!, errorInfo_: { ret: resultCodes.accountRestricted } };
  const paused = { ...refused, errorInfo_: {}, saveState_: 'pause' };
  const children = { hasPreload_: true, subTasks: [refused, paused] };
  // The children come from records of the same failed download: one refused for the account, one
  // paused without an error. The folder around them is paused itself.
  const folder = restoreDownload({ ...paused, treeTask_: true, ...children })!;
  zvDownload.addTask(folder);
  store.commit('manager/addTasks', [folder]);
  const noteRetry = vi.spyOn(folder as ParentTask, 'noteRetry');
  const states = () => [folder, ...folder.getSubTasks()].map((task) => task.getState());
  expect(states()).toEqual(['pause', 'error', 'pause']);
  store.commit('userInfo/saveUserInfo', { uin: 1, space_clean_info: { user_status: 0 } });
  await comeToRest();
  // The folder has not failed, so `goOnAfter` passes it by and descends with `isWithinPaused` set.
  // The refused child is made to go on and paused right after, which clears its failure without a
  // transfer starting.
  await expect.poll(states).toEqual(['pause', 'pause', 'pause']);
  // What others have deleted meanwhile stays away.
  expect(noteRetry).not.toHaveBeenCalled();
});

it('lists what comes back in the order in which it was chosen, however it is stored', async () => {
  // A promise that never settles keeps the downloads from failing or finishing, so nothing but the
  // steps below writes their rows.
  startTestWindow({ ...answers, 'sdk.disk.checkDownloadFile': () => new Promise(() => {}) });
  const names = Array.from({ length: 300 }, (_, place) => `${place}`);
  const nodes = names.map((filename) => new FileNode({ file_id: filename, filename }));
  const tasks = zvDownload.submitDownload('/to', nodes);
  store.commit('manager/addTasks', tasks);
  await store.dispatch('manager/storeRecordList');
  // Rows of their own, also from a later run.
  await taskRecorder.recordNow(tasks[250]!);
  const later = await nextRun();
  // Written from the back to the front, so neither the time nor the order of writing agrees with
  // the places. The later run's recorder has to follow each task before it can record it.
  for (const place of [200, 100, 3]) {
    later.taskRecorder.follow(later.tasks[place]!);
    await later.taskRecorder.recordNow(later.tasks[place]!);
  }
  const namesInNextRun = async () => (await nextRun()).tasks.map((task) => task.getName());
  expect(await namesInNextRun()).toEqual(names);

  await store.dispatch('manager/clearAll');
  // These records go straight to the service, without passing the recorder of this run. Twenty are
  // enough to expose sorting by text, which would put '10' before '2'.
  const ofOlderClient = tasks.slice(0, 20).map((task) => task.toRecord());
  await taskRecordService.recordReceiver(ofOlderClient);
  expect(await namesInNextRun()).toEqual(names.slice(0, 20));
});

it('pauses and cancels very many tasks, also those not yet queued, and finds each as it was', async () => {
  startTestWindow({
    ...answers,
    'download.createDownload': () => 1,
    'download.startDownload': () => {},
    'download.stopDownload': () => {},
    'sdk.disk.checkDownloadFile': () => new Promise(() => {}),
  });
  const nodes = Array.from({ length: 2100 }, (_, index) => new FileNode({ file_id: `${index}` }));
  const tasks = zvDownload.submitDownload('/to', nodes);
  store.commit('manager/addTasks', tasks);
  await store.dispatch('manager/storeRecordList');
  expect(await statesInNextRun()).toEqual({ wait: 2100 });

  // One from the middle and the very last one, which leaves 2100 - 2 = 2098.
  await store.dispatch('manager/cancelTask', tasks[700]!);
  await store.dispatch('manager/cancelTask', tasks.at(-1)!);
  await store.dispatch('manager/storeRecordList');
  expect(await statesInNextRun()).toEqual({ wait: 2098 });

  await store.dispatch('manager/pauseAll');
  // Pausing so many is not over when the action returns, so the test waits until all 2098 have it.
  // The two cancelled ones are still in `tasks`, but don't count as paused.
  await expect.poll(() => tasks.filter((task) => task.isPause()).length).toBe(2098);
  // A task that is started again and then cancelled must not come back as paused from an earlier
  // row: 2098 - 1 = 2097.
  tasks[5]!.start();
  await expect.poll(() => tasks[5]!.isPause()).toBe(false);
  await store.dispatch('manager/cancelTask', tasks[5]!);
  await store.dispatch('manager/storeRecordList');
  expect(await statesInNextRun()).toEqual({ pause: 2097 });

  const resumed = tasks.slice(10, 15);
  for (const task of resumed) task.start();
  await expect.poll(() => resumed.some((task) => task.isPause())).toBe(false);
  await store.dispatch('manager/storeRecordList');
  const later = await nextRun();
  // The five resumed above are the only ones not paused in the later run. Forgetting them there
  // leaves 2097 - 5 = 2092.
  const cancelled = later.tasks.filter((task) => !task.isPause());
  for (const task of cancelled) later.taskRecorder.follow(task);
  later.taskRecorder.forget(cancelled);
  // Forgetting may still be waiting to be written; the next run reads the database only after
  // this.
  await later.taskRecorder.flush();
  expect(await statesInNextRun()).toEqual({ pause: 2092 });
});

it('goes on by itself only with what failed because the session had ended', async () => {
  await addFailed('new');
  const [row] = await storedRows();
  await store.dispatch('manager/clearAll');
  // Two copies of one failed download that differ in their reason. The id is made from the code,
  // as rows with the same id would not stay apart.
  const rows = [resultCodes.sessionEnded, 7].map((ret) => ({
    ...row!,
    uniqueId_: `${ret}`,
    errorInfo_: { ret, msg: '' },
  }));
  await taskRecordService.recordReceiver(rows);
  await store.dispatch('manager/loadRecordList');
  const tasks = store.state.manager!.taskRootNode.getAllTasks() as UploadTask[];
  // The service refuses it anew.
  await expect.poll(() => tasks.map((task) => task.getErrorInfo().ret).sort()).toEqual([1020, 7]);
});

it('keeps what was given to upload until a full disk takes the tasks that stand in its place', async () => {
  // Only these two are faked, so that the waiting before another attempt can be skipped while
  // promises and the database go on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const uploadContext = { category: 'disk' } as const;
  const wish = new UploadWish({ name: 'wish', paths: ['/a'], uploadContext });
  store.commit('manager/addTasks', [wish]);
  await storedRows();
  // Answers false without writing anything, as when the disk has no room.
  const write = vi.spyOn(taskRecordService, 'recordReceiver').mockResolvedValue(false);
  store.commit('manager/addTasks', zvDownload.submitDownload('/to', [new FileNode({})]));
  // Not awaited here: it ends only after the tasks that replace the wish are stored, which can't
  // happen while writing fails. Awaiting it would hang the test.
  const ending = store.dispatch('manager/endWish', wish);
  // Were the wish dropped before its successors are written, a client that ended now would have
  // lost what the user chose.
  expect(await storedRows()).toMatchObject([{ name_: 'wish' }]);
  write.mockRestore();
  // Long enough for the recorder to try again, now that writing works. Only then may the wish's
  // row give way to the download's.
  await vi.advanceTimersByTimeAsync(5000);
  await ending;
  expect(await storedRows()).toMatchObject([{ bizType_: 'download' }]);
});

it('drops a damaged record alone, and doubles no task that was added before the restore', async () => {
  await addFailed('new');
  const [row] = await storedRows();
  const earlier = { ...row!, uniqueId_: 'earlier', hasLocalName_: true, name_: 'old' };
  // The second row lacks all that a download needs beyond its kind. The row of `new` is in the
  // database as well, while the task itself is still in the list.
  await taskRecordService.recordReceiver([earlier, { uniqueId_: 'bad', bizType_: 'download' }]);
  await store.dispatch('manager/loadRecordList');
  expect(listedNames()).toEqual(['new', 'old']);
  // Those of `new` and `old`: the damaged row is gone from the database too, not just left out of
  // the list.
  expect(await storedRows()).toHaveLength(2);
});

/**
 * Each call gives the same id, so groups made by two calls stand for one and the same safebox
 * group, and only the child's name tells them apart. Group and child share the given state.
 */
const groupOf = (name: string, saveState_ = 'pause') => ({
  uniqueId_: '38D52D9B-0F0A-44F1-9F81-9E1923F85EAE',
  saveState_,
  childTask_: [
    {
      fileNode_: {
        _id: name,
        _name: name,
        _category: 'safebox',
        _raw_file: { path: `/${name}` },
      },
      destDirNode_: { _id: 'top' },
      errorInfo_: { ret: resultCodes.safeTokenEnded },
      saveState_,
    },
  ],
});

it('keeps the safebox uploads of the last run when new ones come before these are back', async () => {
  await taskRecordService.recordReceiver([groupOf('old')]);
  // Not awaited, so that the new group is committed while the old one is still on its way back.
  const restoring = store.dispatch('manager/loadRecordList');
  const added = await inSteps(restoreUpload(groupOf('new')));
  store.commit('manager/getSafeboxTask', added as BelongTask);
  await restoring;
  expect(listedNames()).toEqual(['保险箱']);
  // One row holds the merged group, with the uploads of both as its children. Had either group
  // replaced the other, one name would be missing.
  const [row] = (await storedRows()) as unknown as [{ childTask_: { name_: string }[] }];
  // Either may be back first.
  expect(row.childTask_.map((child) => child.name_).sort()).toEqual(['new', 'old']);
});

it('knows that the safebox is at work again in a group that has failed', async () => {
  startTestWindow({
    ...answers,
    'fs.fileLookup_': () => new Promise(() => {}),
    'upload.withdrawSmallFile': () => {},
  });
  const group = (await inSteps(restoreUpload(groupOf('a', 'error')))) as BelongTask;
  store.commit('manager/getSafeboxTask', group);
  expect(store.getters['manager/hasSafeboxTransfers']).toBe(false);
  // Only the child is restarted and nothing is said to the group. The getter has to notice work
  // below a group that had failed as a whole.
  group.getSubTasks()[0]!.restart();
  await expect.poll(() => store.getters['manager/hasSafeboxTransfers']).toBe(true);
  expect(store.getters['manager/managerState']).toBe('uploading');
  await store.dispatch('manager/clearAll');
});

it.each([
  ['goes on with the safebox uploads that the client ended with', 'process', undefined, 'readying'],
  ['leaves them alone where the user had paused them', 'pause', undefined, 'pause'],
  ['goes on with those, too, when all were to be started', 'pause', 'startAll', 'readying'],
  ['goes on with those, too, when they were to go on', 'pause', 'resumeWithPassword', 'readying'],
  ['goes on with those that were refused as it was locked', 'error', undefined, 'readying'],
] as const)('%s, once the password is given', async (_case, stored, order, outcome) => {
  startTestWindow({
    ...answers,
    'fs.fileLookup_': () => new Promise(() => {}),
    'upload.withdrawSmallFile': () => {},
  });
  const safebox = { namespaced: true, state: () => ({ loginTimeout: true }) };
  store.registerModule('safebox', safebox as never);
  onTestFinished(() => store.unregisterModule('safebox'));
  await taskRecordService.recordReceiver([groupOf('a', stored)]);
  await store.dispatch('manager/loadRecordList');
  const group = store.state.manager!.safeboxTaskNode!;
  const child = group.getSubTasks()[0]!;
  if (order === 'resumeWithPassword') store.commit('manager/resumeWithPassword', group);
  if (order === 'startAll') {
    await store.dispatch('manager/startAll');
    expect(document.body.textContent).toContain('输入密码后会继续其中的任务');
  }
  // No order moves anything before the password is given. Even uploads stored as `process` come
  // back paused, and refused ones keep their failure.
  expect(child.getState()).toBe(stored === 'error' ? 'error' : 'pause');
  // The client may end before that.
  const [row] = await storedRows();
  // What the user ordered has to survive the end of the client: the group restored from the row
  // must know that it is awaited, or have failed, in just the cases that go on later. For `pause`
  // without an order it is neither.
  const next = (await inSteps(restoreUpload(row))) as BelongTask;
  expect(next.isAwaited_ || next.isFail()).toBe(outcome === 'readying');
  // Changes the reactive state in place, as the password being accepted would.
  Object.assign(store.state.safebox!, { loginTimeout: false });
  await comeToRest();
  expect(child.getState()).toBe(outcome);
  await store.dispatch('manager/clearAll');
});

it('goes on with a download from the safebox that was refused before its password was given', async () => {
  let refusal: number = resultCodes.safeTokenEnded;
  startTestWindow({
    ...answers,
    'relq.invoke': () => Promise.reject({ ret: refusal, msg: '' }),
    'sdk.disk.checkDownloadFile': () => Promise.reject({ ret: refusal, msg: '' }),
  });
  const safebox = { namespaced: true, state: () => ({ loginTimeout: true }) };
  store.registerModule('safebox', safebox as never);
  onTestFinished(() => store.unregisterModule('safebox'));
  const nodeOf = (name: string) => [new FileNode({ file_id: name, filename: name })];
  // Both downloads get the same refusal, but only this one is marked as coming from the safebox.
  // The other shows that the code alone is not enough to go on.
  const [own] = zvDownload.submitDownload('/to', nodeOf('own'), { safebox: true });
  const [hidden] = zvDownload.submitDownload('/to', nodeOf('hidden'));
  store.commit('manager/addTasks', [own!, hidden!]);
  const refusals = () => [own!, hidden!].map((task) => task.isFail() && task.getErrorInfo().ret);
  await expect.poll(refusals).toEqual([refusal, refusal]);
  // Changed before the unlocking, so that a new attempt leaves a trace: whoever asks again gets
  // `fileGone`, and whoever doesn't keeps the old code.
  refusal = resultCodes.fileGone;
  Object.assign(store.state.safebox!, { loginTimeout: false });
  await expect.poll(refusals).toEqual([resultCodes.fileGone, resultCodes.safeTokenEnded]);
});

it('writes no name of the safebox into the records, and has it again after a restart', async () => {
  // The spy lets the calls through, so the rows are really written and can be read back below.
  const write = vi.spyOn(taskRecordService, 'recordReceiver');
  onTestFinished(() => write.mockRestore());
  const node = new FileNode({ file_id: 'f', filename: 'hushed' });
  store.commit('manager/addTasks', zvDownload.submitDownload('/to', [node], { safebox: true }));
  const [row] = await storedRows();
  // Looks through everything handed over for writing, whatever the field. The row read back still
  // yields the name, as the restored task shows next.
  expect(JSON.stringify(write.mock.calls)).not.toContain('hushed');
  const restored = restoreDownload(row)!;
  // It gets its date when it is done.
  expect([restored.getName(), restored.completeTime_]).toEqual(['hushed', '']);
});

it('tells no more of finished transfers once their items are in the safebox', async () => {
  const [sample] = await addFailed('sample');
  const { fileNode_, ...record } = sample!.toRecord() as TaskRecord & { fileNode_: object };
  // `_id` follows the name unless given, so two rows can speak of one item under different names.
  const row = (
    pdir_key: string,
    name: string,
    saveState_: 'done' | 'error' = 'done',
    _id = name,
  ) => ({
    ...record,
    uniqueId_: name,
    name_: name,
    saveState_,
    fileNode_: { ...fileNode_, _id, _pdir_key: pdir_key, _name: name },
  });
  await taskRecordService.recordReceiver([
    row('top', 'moved'),
    row('top', 'name before', 'done', 'moved'),
    row('top', 'other'),
    row('below', 'deep'),
    row('below', 'unfinished', 'error'),
  ]);
  await store.dispatch('manager/loadRecordList');
  const moved = new FileNode({ dir_key: 'moved', dir_name: 'moved', pdir_key: 'top' });
  await store.dispatch('manager/forgetTraces', [moved]);
  // In `top`, where the moved folder lay, only its own id goes, under both names, and `other`
  // stays. `deep` goes as well, since its folder is not `top`. `unfinished` lies beside it but has
  // not arrived, so it is kept.
  expect(listedNames()).toEqual(['sample', 'other', 'unfinished']);
});

it('removes a top-level task while a folder task is open', async () => {
  const [file] = await addFailed('a');
  const [folder] = zvDownload.submitDownload('/to', [
    new FileNode({ dir_key: 'd', dir_name: 'Work' }),
  ]);
  // Paused so that the folder task stays as it is while the other one is removed.
  folder!.pause();
  store.commit('manager/addTasks', [folder!]);
  store.commit('manager/openMutiTask', folder as ListedParent);
  await store.dispatch('manager/removeTask', file!);
  // The file must leave the top level although a folder is open, and its row must go with it.
  expect(listedNames()).toEqual(['Work']);
  expect(await storedRows()).toMatchObject([{ name_: 'Work' }]);
});

it.each([
  ['operator:action', {}],
  ['teamOperator:action', { team_uin: 9 }],
] as const)('has a restored download shown by %s', async (event, context) => {
  const [first] = zvDownload.submitDownload('/to', [new FileNode({ file_id: 'f' })], context);
  first!.pause();
  // Pausing takes effect a little later, and the record is to be made of the settled task.
  await expect.poll(() => first!.isPause()).toBe(true);
  const task = restoreDownload(first!.toRecord())!;
  // Watched only from here on, so that events from submitting and restoring don't count.
  const emit = vi.spyOn(emitter, 'emit');
  onTestFinished(() => emit.mockRestore());
  await store.dispatch('manager/location', task);
  // Exactly one event, carrying the restored task itself. In the second case the team's uin has to
  // come through the record, or the drive's event would be sent.
  expect(emit.mock.calls).toEqual([[event, 'explore', task]]);
});
