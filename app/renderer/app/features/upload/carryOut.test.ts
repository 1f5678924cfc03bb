// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { comeToRest, startTestWindow } from '@core/testWindow';
import { AccountStatus } from '@protocol/accountStatus';
import { resultCodes } from '@protocol/resultCodes';
import { inSteps } from '@shared/base/inSteps';
import { FileNode } from '@shared/model/fileNode';
import {
  restoreUpload,
  UPLOAD_CATEGORIES,
  UploadWish,
  zvUploader,
  type UploadTask,
} from '@transfer/upload';
import { registerManager } from '../transfers';
import { addWish, carryOut } from './carryOut';
import { processors } from './processors';

const nameOf = (path: string) => path.split('/').at(-1)!;
const owner = { share_root_dir_uin: 7, share_root_dir_key: 'group' };
const uploadContext = { category: 'sharedir', extraInfo: { owner } } as const;

function openFolder(): FileNode {
  // Both names and both keys come back in later checks: the path text is 'Trip/Open', and the
  // record of an upload into it bears 'open' and, for the folder above, 'above'.
  const folder = new FileNode({ dir_key: 'open', pdir_key: 'above', dir_name: 'Open' });
  folder.setParent(new FileNode({ dir_key: 'above', dir_name: 'Trip' }));
  return folder;
}

/** The wish as the next run of the window finds it. */
async function afterCrash(wish: UploadWish): Promise<UploadWish> {
  // The clone shares no object with the old wish, so what is restored can draw only on what the
  // record holds. A record that can't be cloned would throw here.
  const restored = await inSteps(restoreUpload(structuredClone(wish.toRecord())));
  // Listed before it is queued, so that the list knows it by the time the queue gets to it.
  store.commit('manager/addTasks', [restored as UploadWish]);
  zvUploader.wishQueue.addTask(restored as UploadWish);
  return restored as UploadWish;
}

const listed = () => store.state.manager!.taskRootNode.getAllTasks() as unknown as UploadTask[];
/** A wish bears the name of its first item before that is a task. */
const begun = () =>
  listed().map((task: unknown) => !(task instanceof UploadWish) && (task as UploadTask).getName());

beforeAll(() => {
  // The uploader is one object for all the tests here, so it is set up once, while the window's
  // answers are laid out anew before each test.
  zvUploader.config({ carryOut });
  for (const name of UPLOAD_CATEGORIES) zvUploader.addProcessor(name, processors[name]);
});

afterAll(comeToRest);

/**
 * Unless a test overrides an answer, each path is a file of size 5 and the target folder lists
 * nothing, so no name is taken.
 */
const localFiles = {
  'fs.pathKinds': async (paths: string[]) => paths.map(() => 'file'),
  'fs.fileLookup_': async (paths: string[]) =>
    paths.map((path) => ({ path, name: nameOf(path), size: 5 })),
  // No task gets further than to read its file.
  'upload.readSmallFiles': () => new Promise(() => {}),
  'upload.createEncrypt': () => 'reading',
  'upload.startEncrypt': () => {},
  'upload.stopEncrypt': () => {},
  'upload.withdrawSmallFile': () => {},
  calcFileMd5: () => new Promise(() => {}),
  'sdk.disk.fetchDirFileListAll': async () => ({}),
};

beforeEach(() => {
  startTestWindow(localFiles);
  registerManager();
});

it('goes on after a crash with what has no task yet, in the same place', async () => {
  const destDir = openFolder();
  addWish({ name: 'all', paths: ['/T/a', '/T/b'], destDir, uploadContext });
  // Fetched without an await after adding, while the wish itself still stands in the list; once
  // carried out, it has given way to its two tasks.
  const wish = listed()[0] as unknown as UploadWish;
  await expect.poll(begun).toEqual(['a', 'b']);
  const [first, second] = listed();
  // Now the wish's record tells of two paths, of which only the first still has a task. The
  // restored wish must make the second again without doubling the first.
  await store.dispatch('manager/removeTask', second!);
  await afterCrash(wish);
  await expect.poll(begun).toEqual(['a', 'b']);
  const again = listed()[1]!;
  expect([listed()[0], again.getDestPathText()]).toEqual([first, 'Trip/Open']);
  expect(again.toRecord()).toMatchObject({
    fileNode_: { _pdir_key: 'open', _ppdir_key: 'above', _category: 'sharedir' },
    extraInfo_: second!.toRecord().extraInfo_,
  });
});

it('finds the paths of what an older client has recorded', async () => {
  const wish = new UploadWish({ name: 'all', paths: ['/T/a', '/T/b'], uploadContext });
  const record = wish.toRecord();
  // Here the paths lie as a plain list within `wish_` itself, and restoring must accept them there
  // too.
  const older = { ...record, wish_: { ...record.wish_, paths: wish.paths } };
  expect(await inSteps(restoreUpload(older))).toMatchObject({ paths: ['/T/a', '/T/b'] });
});

it('keeps a chosen folder that is still being read, and what lies on a disk that is away', async () => {
  const destDir = openFolder();
  // Never settles, so the wish is still reading when its record is taken.
  const nodes = new Promise<never>(() => {});
  addWish({ name: 'card', paths: ['/T/card'], nodes, destDir, uploadContext });
  const pathKinds = vi.fn(async () => ['missing']);
  // Has to come before the restoring, so that the restored wish finds its path missing rather than
  // a file.
  startTestWindow({ ...localFiles, 'fs.pathKinds': pathKinds });
  const wish = await afterCrash(listed().at(-1) as unknown as UploadWish);
  await expect.poll(() => wish.getState()).toBe('error');
  expect(wish.getErrorInfo().msg).toContain('已不在原处，恢复后可重试');
  expect(listed()).toContain(wish);
});

it('keeps what vanished while it was read, and reads it anew', async () => {
  const nodes = Promise.reject({ ret: 0, msg: 'vanished' });
  // Without a handler at once, the test run could count the rejection as unhandled. The wish still
  // gets it, since `nodes` itself stays rejected.
  nodes.catch(() => {});
  addWish({ name: 'film', paths: ['/T/film'], nodes, destDir: openFolder(), uploadContext });
  const wish = listed().find((task) => task.getName() === 'film')!;
  await expect.poll(() => wish.getErrorInfo().msg).toBe('vanished');
  // The first new try finds a folder that fails on reading: its message replaces 'vanished', which
  // shows that the old result isn't used again.
  startTestWindow({
    ...localFiles,
    'fs.pathKinds': async () => ['folder'],
    'fs.selectDndDirectory': (path: string, tell: (error: Error) => void) =>
      tell(new Error(`ENOENT: no such file or directory, scandir '${path}'`)),
  });
  wish.restart();
  await expect.poll(() => wish.getErrorInfo().msg).toContain('打开文件失败');
  // With the default answers the path is a plain file, so the second try succeeds and the task
  // takes the wish's place in the list.
  startTestWindow(localFiles);
  wish.restart();
  await expect.poll(() => listed().includes(wish)).toBe(false);
  expect(listed().map((task) => task.getName())).toContain('film');
});

it('tells the user of files whose places were unknown at a crash', async () => {
  // The paths never arrive, so the record can't hold them, and the restored wish can only ask the
  // user to add the files again.
  const unread = new UploadWish({ name: 'all', paths: new Promise(() => {}), uploadContext });
  const lost = await afterCrash(unread);
  await expect.poll(() => lost.getState()).toBe('error');
  expect(lost.getErrorInfo().msg).toContain('请重新添加');
});

it('keeps what the full list of tasks has refused, to be tried again', async () => {
  // Only the first count meets the full list; the restart below gets the real one and goes
  // through.
  vi.spyOn(zvUploader.taskQueue, 'getTotalSubTaskCnt').mockReturnValueOnce(100_000);
  addWish({ name: 'late', paths: ['/T/late'], destDir: openFolder(), uploadContext });
  const wish = listed().find((task) => task.getName() === 'late')!;
  await expect.poll(() => wish.getState()).toBe('error');
  expect(wish.getErrorInfo().msg).toContain('任务过多');
  wish.restart();
  await expect.poll(() => listed().includes(wish)).toBe(false);
  expect(listed().map((task) => task.getName())).toContain('late');
});

it.each([
  [resultCodes.accountRestricted, false],
  [resultCodes.accountRestricted, true],
  [resultCodes.safeTokenEnded, true],
])(
  'asks about taken names once refusal %s is over; after a crash: %s',
  async (ret, isRestarted) => {
    const isOfSafebox = ret === resultCodes.safeTokenEnded;
    // One switch for both kinds of list: the safebox answer wraps the same function, so either is
    // refused until this turns true.
    let isOpen = false;
    const list = async () => {
      if (!isOpen) throw { ret, msg: 'refused' };
      return { file_list: [{ filename: 'twin', file_id: 'twin' }] };
    };
    const listSafebox = async () => ({ safe_rsp: { dir_list: [await list()] } });
    const answers = {
      'sdk.disk.fetchDirFileListAll': list,
      'sdk.disk.fetchSafeBoxList': listSafebox,
    };
    startTestWindow({ ...localFiles, ...answers });
    const category = isOfSafebox ? 'safebox' : 'disk';
    const options = { destDir: openFolder(), uploadContext: { category } } as const;
    let wish = addWish({ name: 'twin', paths: ['/T/twin'], ...options });
    await expect.poll(() => wish.getErrorInfo().ret).toBe(ret);
    if (isRestarted) {
      // The first wish has to leave the list, or two of them would stand there for the same item.
      await store.dispatch('manager/removeTask', wish);
      wish = await afterCrash(wish);
    }
    // Opened before the commits below: nothing here restarts the wish, so they are what sets it
    // going, and a list still closed would refuse it again.
    isOpen = true;
    const space_clean_info = { user_status: AccountStatus.normal };
    if (isOfSafebox) store.commit('manager/passwordGiven');
    else store.commit('userInfo/saveUserInfo', { uin: 1, space_clean_info });
    const question = () => document.querySelector('[role=dialog]')?.textContent;
    // The listed 'twin' clashes with the file's own name, hence the dialog. Cancelling the wish
    // must close it too, without an answer from the user.
    await expect.poll(question).toContain('twin');
    await store.dispatch('manager/cancelTask', wish);
    await expect.poll(question).toBeUndefined();
  },
);

it('lists apart, with the reason, a folder that can not be read, and goes on with the rest', async () => {
  startTestWindow({
    ...localFiles,
    'fs.pathKinds': async (paths: string[]) =>
      paths.map((path) => (path.endsWith('full') ? 'folder' : 'file')),
    'fs.selectDndDirectory': (_path: string, tell: (error: Error) => void) =>
      tell(new Error('请分批操作')),
  });
  // The first path counts as a folder, whose reading is refused; the second is a file and must not
  // suffer from that.
  addWish({ name: 'all', paths: ['/T/full', '/T/rest'], destDir: openFolder(), uploadContext });
  const nameAndReason = () =>
    listed().map((task) => [task.getName(), task.getErrorInfo().msg].join());
  // Name and message are joined by a comma, so 'rest,' stands for a task without an error. The
  // order of the two doesn't matter.
  await expect.poll(nameAndReason).toEqual(expect.arrayContaining(['rest,', 'full,请分批操作']));
});
