// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import type { TransferCallback } from '@bridge';
import type { RequestSpace } from '@protocol';
import { store } from '@core/store';
import { comeToRest, startTestWindow } from '@core/testWindow';
import { report } from '@shared/base/report';
import { FileNode } from '@shared/model/fileNode';
import { groupSpace, registerSpace, safeboxSpace, type Space } from '@shared/spaces';
import { zvToast, type ToastOptions } from '@shared/ui';
import {
  FileTask,
  LocalFileNode,
  UPLOAD_CATEGORIES,
  uploadEngine,
  zvUploader,
} from '@transfer/upload';
import { registerManager } from '../transfers';
import { addBatchTasks } from './batchStatistics';
import { setNotePictures } from './noteProcessor';
import { processors } from './processors';
import { submit } from './submit';
import { uploadBack } from './uploadBack';
import { uploadNotePicture } from './uploadNotePicture';

/**
 * Given to `groupSpace` for the sharedir row, and expected again in both requests of that row.
 */
const owner = { share_root_dir_uin: 7, share_root_dir_key: 'group' };
const destDir = new FileNode({ dir_key: 'open', pdir_key: 'above', dir_name: 'Open' });
/**
 * `expect.poll` gives up after one second by default, which is short for an upload that passes
 * through several asynchronous steps.
 */
const patiently = { timeout: 10_000 };
/**
 * A function rather than one promise, so a test can wrap it in `vi.fn` and override a single
 * answer while later calls still succeed.
 */
const arrived = () => Promise.resolve({ file_exist: true, file_id: 'new', filename: 'a' });
/**
 * Outlives the single test: the safebox row expects 'first' in its request, and a renewal replaces
 * the value for whatever runs after it.
 */
let safeToken = 'first';

beforeAll(() => {
  for (const name of UPLOAD_CATEGORIES) zvUploader.addProcessor(name, processors[name]);
  registerSpace('safebox', () =>
    safeboxSpace({ get: () => safeToken, renew: (fresh) => (safeToken = fresh) }),
  );
});

afterAll(comeToRest);

/**
 * Starts a window with default answers for the bridge; `answers` is spread last, so a test's own
 * entry wins. The returned function reads the recorded calls anew each time, which lets it be
 * polled, and gives the arguments of one member in call order, without its name.
 */
function openWindow(answers: Record<string, unknown>) {
  const main = startTestWindow({
    'download.setTotalCallback': () => {},
    'env.localEditBackupPath': '/backup',
    'sdk.disk.fetchDirFileListAll': () => Promise.resolve({}),
    'sdk.disk.fetchSafeBoxList': async () => ({ safe_rsp: { dir_list: [{}] } }),
    'sdk.disk.checkUploadFile': arrived,
    'upload.createEncrypt': (_id: string, path: string, tell: TransferCallback) => {
      // The timer lets the caller receive the returned path before 'done' is told. The path also
      // serves as the hash, so a later request shows which file it is about.
      setTimeout(() => tell({ type: 'done', data: { file_sha: [path], file_size: 4096 } }));
      return path;
    },
    'fs.fileLookup_': () => Promise.resolve([{ lastModified: 1, size: 4096 }]),
    'upload.startEncrypt': () => {},
    'upload.withdrawSmallFile': () => {},
    calcFileMd5: () => Promise.resolve('md5'),
    ...answers,
  });
  registerManager();
  // The first upload that ends asks for the drive's figures.
  store.unregisterModule('userInfo');
  // The empty state leaves `nick_name` and `uin` undefined, and `markAsGroupBatch` then passes
  // them on as undefined.
  store.registerModule('userInfo', {
    namespaced: true,
    state: {},
    actions: { loadSpaceFlowInfo() {} },
  } as never);
  // Spies sit on objects that the tests of this file share, such as `zvToast` and `report`, so
  // they are undone even when a test fails.
  onTestFinished(() => void vi.restoreAllMocks());
  return (member: string) =>
    main.calls.filter(([name]) => name === member).map(([, ...args]) => args);
}

/**
 * Registers a store module for one test. It has to go again at the end, since the next row may
 * register the same name. The casts only satisfy the types: other names than 'zvnote' are passed
 * too.
 */
function standIn(name: string, module: object): void {
  store.registerModule(name as 'zvnote', { namespaced: true, ...module } as never);
  onTestFinished(() => store.unregisterModule(name as 'zvnote'));
}

/**
 * Size and modification time equal what 'fs.fileLookup_' answers in `openWindow`, so the file on
 * disk matches its node.
 */
function localFile(path = '/T/a'): LocalFileNode {
  const _raw_file = { path, lastModified: 1 };
  return new LocalFileNode({ file_id: 'local', filename: 'a', file_size: 4096, _raw_file });
}

function localFolder(): LocalFileNode {
  const folder = new LocalFileNode({ dir_key: 'local', dir_name: 'T' });
  folder.addNode(localFile());
  folder.addSize(4096);
  return folder;
}

/**
 * The key differs from the local folder's 'local', so a file sent into 'made' proves that the
 * answer's key was used.
 */
const made = { dir_key: 'made', dir_name: 'T' };

// Each row gives the view, the upload context, the bridge member that makes the folder, its
// answer, and the arguments expected per call. In the sharedir row one member serves both the
// folder and the file, so its answer holds the fields of both.
it.each<[string, Space['uploadContext'], string, unknown, unknown[]]>([
  [
    'safebox',
    { category: 'safebox' },
    'sdk.disk.createSafeBoxDir',
    { safe_rsp: made, safe_token: 'fresh' },
    [['open', 'T', 'first']],
  ],
  [
    'teamFile',
    { category: 'team', extraInfo: { team_uin: 9 } },
    'sdk.disk.createDirReqRsp',
    made,
    [[{ pdir_key: 'open', dir_name: 'T', create_type: 2 }]],
  ],
  [
    'sharedir',
    groupSpace(owner).uploadContext,
    'relq.invoke',
    { ...made, file_exist: true, file_id: 'new' },
    [
      [
        {
          name: 'ShareDirSubDirCreate',
          data: { pdir_key: 'open', owner, batch_info: { batch_total: 1, current_index: 0 } },
        },
      ],
      [{ name: 'ShareDirFileUpload', data: { pdir_key: 'made', owner } }],
    ],
  ],
])(
  'makes a folder in its own way for the view %s, and shows what arrives',
  async (view, context, member, answer, requests) => {
    const callsOf = openWindow({ [member]: () => Promise.resolve(answer) });
    const shown: unknown[] = [];
    // What the processor announces reaches a view as `insertFileNode`. Two entries are expected,
    // in this order: the folder under 'open', then its file under 'made'.
    standIn(view, { actions: { insertFileNode: (_: unknown, item: unknown) => shown.push(item) } });
    const [task] = await submit(destDir, [localFolder()], context);
    await expect.poll(() => task!.getState(), patiently).toBe('done');
    expect(callsOf(member)).toMatchObject(requests);
    expect(shown).toMatchObject([
      { destDirKey: 'open', fileInfo: made },
      { destDirKey: 'made', fileInfo: { file_id: 'new', file_size: 4096 } },
    ]);
    // Safebox uploads are subtasks of one group task, whose name is checked here; the others stand
    // at the top and have no parent.
    expect(task!.getParent()?.getName()).toBe(view === 'safebox' ? '保险箱' : undefined);
    // Only team requests are wrapped in 'sdk.inSpace', so the set is empty for the other views and
    // holds the one team otherwise.
    const teams = new Set(callsOf('sdk.inSpace').map(([space]) => (space as RequestSpace).teamUin));
    expect([...teams]).toEqual(view === 'teamFile' ? [9] : []);
  },
);

it.each(['disk', 'safebox'] as const)(
  'sends a newer version to the %s once the older one can no longer arrive, and removes both snapshots',
  async (category) => {
    let loseAnswer = () => {};
    // The executor runs at once, so `loseAnswer` is already the real rejection when the test calls
    // it. Until then the first check stays open.
    const unanswered = new Promise<never>((_, reject) => (loseAnswer = () => reject(new Error())));
    const callsOf = openWindow({
      'sdk.disk.checkUploadFile': vi.fn(arrived).mockReturnValueOnce(unanswered),
      'fs.deleteFolderRecursive': () => Promise.resolve(),
    });
    const replaced = { file_id: 'a', file_sha: ['old'], anywhere: true };
    const options = {
      ...{ mod: 'recent', key: category, delete: true, replaced },
      uploadContext: { category },
    };
    const [older] = await uploadBack(destDir, [localFile('/backup/1/a')], options);
    // The older upload must have sent its check before the newer one starts, or there would be no
    // open request to wait for.
    await expect.poll(() => callsOf('sdk.disk.checkUploadFile'), patiently).toHaveLength(1);
    // Not awaited yet: this upload is held back until the older request is settled, which happens
    // only at `loseAnswer` below.
    const replacing = uploadBack(destDir, [localFile('/backup/2/a')], options);
    // Both saves have the same `mod` and `key`, so the second one stops the first.
    await expect.poll(() => older!.getState(), patiently).toBe('stop');
    // Another document's save, which comes later, passes it on its way.
    const elsewhere = { ...options, key: 'other' };
    const [other] = await uploadBack(destDir, [localFile('/backup/3/a')], elsewhere);
    await expect.poll(() => other!.getState(), patiently).toBe('done');
    loseAnswer();
    const [newer] = await replacing;
    await expect.poll(() => newer!.getState(), patiently).toBe('done');
    const replaced_file = { ...replaced, in_safebox: category === 'safebox' };
    // The order 1, 3, 2 is the point: the save under another key goes ahead, and the newer version
    // is sent last. `file_sha` tells them apart because the encryption stub returns the path.
    expect(callsOf('sdk.disk.checkUploadFile')).toMatchObject(
      ['/backup/1/a', '/backup/3/a', '/backup/2/a'].map((file_sha) => [
        { pdir_key: 'open', file_sha, file_exist_option: 3, replaced_file },
      ]),
    );
    // The folder around each snapshot is removed, also for the first one, which was stopped and
    // never arrived.
    const deleted = callsOf('fs.deleteFolderRecursive');
    expect(deleted).toEqual([['/backup/1'], ['/backup/3'], ['/backup/2']]);
  },
);

// The second column is the name that the cloud answers. The local file is called 'a', so 'a(1)'
// means that both were kept and 'a' that there is nothing to tell.
it.each([
  [
    'beside the one that it was to replace',
    'a(1)',
    ['a在云端已有变动，你的版本另存为a(1)，位于“Zyvo/工作”'],
  ],
  ['alone, for the one that it was to replace was deleted', 'a', []],
])(
  'lists anew, but speaks of two versions only when a file comes %s',
  async (_how, filename, messages) => {
    const relistSoon = vi.fn((_context: unknown, _key: string) => {});
    standIn('disk', { actions: { insertFileNode() {}, relistSoon } });
    openWindow({
      'sdk.disk.checkUploadFile': () =>
        Promise.resolve({ file_exist: true, file_id: 'new', filename }),
      'relq.invoke': async () => ({ items: [{ dir_name: '全部' }, { dir_name: '工作' }] }),
    });
    const toast = vi.spyOn(zvToast, 'info').mockImplementation(() => undefined as never);
    const [task] = await uploadBack(destDir, [localFile()], {
      ...{ mod: 'disk', key: filename, uploadContext: { category: 'disk' } },
      replaced: { file_id: 'old', file_sha: ['old'] },
    });
    await expect.poll(() => task!.getState(), patiently).toBe('done');
    const told = () => toast.mock.calls.map(([options]) => (options as ToastOptions).message);
    // Polled, because the message first needs the folder's path and the task doesn't wait for it
    // before it is done.
    await expect.poll(told).toEqual(messages);
    expect(relistSoon.mock.lastCall?.[1]).toBe('open');
  },
);

it('puts an edited file that has lost its place in the cloud beside one of its name', async () => {
  const callsOf = openWindow({});
  const [task] = await uploadBack(destDir, [localFile()], {
    ...{ mod: 'disk', key: 'lost', uploadContext: { category: 'disk' } },
    replaced: { file_id: '', file_sha: ['old'], anywhere: true },
  });
  await expect.poll(() => task!.getState(), patiently).toBe('done');
  const [[request]] = callsOf('sdk.disk.checkUploadFile');
  // Compare the test of the snapshots, where the request has option 3 and names the file to
  // replace. Here `replaced` is given as well, yet the request must not name it.
  expect(request).toMatchObject({ file_exist_option: 6, replaced_file: undefined });
});

// Each row gives what is uploaded, the state in which it is halted, and the records expected. A
// failure changes the record's `code` and `type` from 0 to 1, while a pause leaves no record.
it.each([
  ['files', localFile, undefined, [{ id: 180000724, code: 0, type: 0 }]],
  ['a folder', localFolder, undefined, [{ id: 180000727, code: 0 }]],
  ['a file that failed once', localFile, 'error', [{ id: 180000724, code: 1, type: 1 }]],
  ['a file that was paused', localFile, 'pause', []],
])('reports the speed of a batch of %s', async (_name, node, halt, records) => {
  const check = vi.fn(arrived);
  // Rejects only the first check; the second try falls through to `arrived`.
  if (halt === 'error') check.mockRejectedValueOnce({ ret: 1053 });
  openWindow({
    'sdk.disk.checkUploadFile': check,
    'sdk.disk.createDirReqRsp': () => Promise.resolve(made),
  });
  const md = vi.spyOn(report, 'md').mockImplementation(() => {});
  const tasks = await submit(destDir, [node()], { category: 'disk' });
  const task = tasks[0]!;
  addBatchTasks(tasks);
  if (halt === 'pause') task.pause();
  // The halted state has to be seen before the task is put back to 'wait', so that the batch
  // really went through it.
  if (halt) {
    await expect.poll(() => task.getState(), patiently).toBe(halt);
    task.changeState('wait');
  }
  await expect.poll(() => task.getState(), patiently).toBe('done');
  // `flat` takes the arguments out of their calls, so the list compares directly with the records,
  // and an empty one means no report.
  expect(md.mock.calls.flat()).toMatchObject(records);
});

// Each row gives the service's answer for the picture, whether a note still has it, and the events
// in order. 'free' ends each of them, since the note must not stay busy.
it.each([
  ['arrives', { fast_flag: true, https_raw_url: 'final' }, true, ['blob final 5', 'save', 'free']],
  [
    'was deleted meanwhile',
    { fast_flag: true, https_raw_url: 'final' },
    false,
    ['blob final 5', 'free'],
  ],
  ['is refused', {}, true, ['refused', 'free']],
])('lets the note go on when its picture %s', async (_name, file, isThere, expected) => {
  openWindow({ 'relq.invoke': () => Promise.resolve({ file }) });
  const events: string[] = [];
  // Mirrors what `noteProcessor` uses: it commits the address before the upload is done and reads
  // it back through the getters, hence 'final' between 'blob' and 5.
  standIn('zvnote', {
    state: () => ({ url: '' }),
    getters: {
      getPreviewUrl: () => 'blob',
      getPicUrl: ({ url }: { url: string }) => url,
      getInsertIndex: () => 5,
    },
    mutations: {
      setPicUrl: (state: { url: string }, url: string) => (state.url = url),
      setUploadStatus: (_: unknown, isBusy: boolean) => events.push(isBusy ? 'busy' : 'free'),
    },
    actions: { autoSave: () => events.push('save') },
  });
  setNotePictures({
    // `push` returns the new length, which is above 0, so the answer is `isThere`. With false,
    // 'save' must not follow.
    settle: (...args) => events.push(args.join(' ')) > 0 && isThere,
    refuse: () => events.push('refused'),
  });
  const fileNode = localFile();
  fileNode.setCategory('zvNote');
  zvUploader.addTask(
    new FileTask(uploadEngine, { fileNode, destDir: new FileNode({ dir_key: 'zvNote' }) }),
  );
  await expect.poll(() => events, patiently).toEqual(expected);
});

it.each([
  ['is away', -101],
  ['is lost in the middle of the transfer', -8001],
])('keeps a picture on its way however long the service %s', async (_how, ret) => {
  // Fake timers let more than ten minutes of retries pass at once.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let isAway = true;
  const callsOf = openWindow({
    'remoteRequire.desktop.filePaths': () => ['/T/a'],
    'fs.writeTempFile': () => Promise.resolve('/tmp/copy'),
    'fs.deleteFile': () => Promise.resolve(),
    'relq.invoke': async () => {
      // `ret` is attached to a real error, as the upload tells an outage from a refusal by the
      // failure's code.
      if (isAway) throw Object.assign(new Error('away'), { ret });
      return { file: { fast_flag: true, https_raw_url: 'final' } };
    },
  });
  const settle = vi.fn(() => true);
  const refuse = vi.fn();
  setNotePictures({ settle, refuse });
  // Awaited only after the service is back, since it can't finish before.
  const uploaded = uploadNotePicture(new File(['a'], 'a'));
  await vi.advanceTimersByTimeAsync(60_000);
  await vi.waitFor(() => expect(callsOf('fs.writeTempFile')).toHaveLength(1));
  await vi.advanceTimersByTimeAsync(600_000);
  // Eleven minutes of outage must neither settle nor refuse the picture.
  expect(settle).not.toHaveBeenCalled();
  isAway = false;
  await vi.advanceTimersByTimeAsync(60_000);
  await uploaded;
  expect(settle).toHaveBeenCalledOnce();
  expect(refuse).not.toHaveBeenCalled();
  // The file that the user chose may be gone by now.
  expect(callsOf('upload.createEncrypt').at(-1)![1]).toBe('/tmp/copy');
});
