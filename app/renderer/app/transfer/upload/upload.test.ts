// @vitest-environment happy-dom
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import type { LocalFileRecord, TransferCallback } from '@bridge';
import type { UploadRsp } from '@protocol';
import { inSteps } from '@shared/base/inSteps';
import { FileNode } from '@shared/model/fileNode';
import { zvTaskQueue, type ParentTask, type TaskState, type zvTask } from '../tasks';
import { BelongTask } from './belongTask';
import { ConflictCheck, type Conflict } from './conflicts/conflictCheck';
import { popConflictTip } from './conflicts/popConflictTip';
import type { FileTask } from './fileTask';
import { buildFileList, buildFileTree } from './fileTree';
import type { LocalFileNode, UploadCategory } from './localFileNode';
import { restoreUpload } from './restoreUpload';
import { buildTasks } from './treeTask';
import { snapshotFolderOf, type PreUploadItem, type UploadEngine } from './uploadEngine';

/**
 * Polls rather than listens, so a state that a task only passes through between two polls can be
 * missed. The 10,000 ms leave room for the waits that a task makes before it tries something
 * again.
 */
const reaches = (task: zvTask, state: TaskState) =>
  vi.waitFor(() => expect(task.getState()).toBe(state), 10_000);
/**
 * The tasks read the code from ret, and the message comes back in getErrorInfo: a refusal with
 * 1053 ends as { ret: 1053, msg: 'refused' }.
 */
const refusal = (ret: number) => Object.assign(new Error('refused'), { ret });

/** A disk whose files' contents are their digests, and a service that notes what it is asked. */
function world(disk: Record<string, string>) {
  // An item is pushed here before service.answer is called, so an implementation of answer can
  // read asked.at(-1) as the very item it has to judge. Tests empty it with asked.length = 0,
  // because the engine keeps pushing to this same array.
  const asked: PreUploadItem[] = [];
  // Holds the callback of each started transfer in the order of their starts. No transfer ends by
  // itself: a test has to call sending[n] with 'done' or 'fail'.
  const sending: TransferCallback[] = [];
  const dropped: string[] = [];
  const withdrawn: string[] = [];
  const reads: string[][] = [];
  // One date for all files, read whenever a record is built. A record taken before touch() keeps
  // the old date, which shows whether a task has looked its file up again.
  let lastModified = 1;
  // Reads the disk at the moment of the call, so the size follows later changes. For a path that
  // was deleted from the disk it throws, since there is no content to take a length of; that is
  // how a vanished file fails its look-up.
  const recordOf = (path: string) =>
    ({
      path,
      name: path.split('/').at(-1),
      relativePath: path.slice(1),
      size: disk[path]!.length,
      lastModified,
    }) as LocalFileRecord;
  const files = () => Object.keys(disk).map(recordOf);
  const unreadable: string[] = [];
  // Lists a folder as it is now and throws for one that is itself in unreadable. Entries there
  // have no leading slash, hence the slice: '/T/closed' is compared as 'T/closed'.
  const content = (path: string) => {
    if (unreadable.includes(path.slice(1))) throw new Error('EACCES: permission denied');
    // The slash after the path keeps a sibling such as '/Tx/a' out of '/T'. Files below an
    // unreadable folder are left out, and that folder is reported through dirs and unreadable
    // instead.
    const isSeen = (file: LocalFileRecord) =>
      file.path.startsWith(`${path}/`) && !unreadable.some((dir) => file.path.includes(dir));
    // Paths are made relative to the parent of the listed folder, so they begin with the folder's
    // own name: listing '/T' gives 'T/closed/b', listing '/T/closed' gives 'closed/b'.
    const fromFolder = (file: LocalFileRecord) => ({
      ...file,
      relativePath: file.path.slice(path.lastIndexOf('/') + 1),
    });
    // Both lists are the live array, not copies, so a test that pushes to or pops from unreadable
    // also changes what an earlier listing holds.
    return { path, files: files().filter(isSeen).map(fromFolder), dirs: unreadable, unreadable };
  };
  // By default the service does not have the content, so a file goes on to a transfer and stays in
  // 'process' until the test ends it. With knowsAll() it answers file_exist, and files are done
  // without any transfer.
  const service = {
    answer: vi.fn((): Promise<UploadRsp> => Promise.resolve({ check_key: 'k', file_id: 'temp' })),
    createDir: vi.fn((name: string, _parent: string) =>
      Promise.resolve({ dir_key: `key of ${name}` }),
    ),
  };
  const engine = {
    lastUploadBlockSize: 4,
    jobs: {
      // The content is taken at the call, but told in a later timer turn, after the caller has
      // received the job's id. Comparing with undefined rather than testing for truth lets an
      // empty file count as read, with size 0.
      createEncrypt(_id: string, path: string, tell: TransferCallback) {
        const content = disk[path];
        setTimeout(() =>
          tell(
            content === undefined
              ? { type: 'fail', error: { ret: -1, msg: '' } }
              : { type: 'done', data: { file_sha: [content], file_size: content.length } },
          ),
        );
        return path;
      },
      // The callback is the fourth argument. push returns the new length, so the jobs get the ids
      // '1', '2' and so on, each different from the others.
      createUpload: (...args: unknown[]) => String(sending.push(args[3] as TransferCallback)),
      ...{
        startEncrypt() {},
        stopEncrypt() {},
        startUpload() {},
        stopUpload() {},
        withdrawSmallFile: (path: string) => void withdrawn.push(path),
      },
    },
    // Notes each call as one batch, which lets tests count the reads. A path that is no longer on
    // the disk makes the whole batch reject, since Promise.all fails with its first failure; the
    // other files of the batch then have to arrive some other way.
    readSmallFiles(paths: string[]) {
      reads.push(paths);
      return Promise.all(
        paths.map(async (path) => {
          const content = await Promise.resolve(disk[path]!);
          // It was changed after it had been listed.
          return { sha1: content, md5: 'md5', size: content.length, modified: 2 };
        }),
      );
    },
    calcFileMd5: () => Promise.resolve('md5'),
    // Builds the record inside then(), so that the exception for a vanished file becomes a
    // rejected promise and not a throw at the call. lookUpFolder does the same for an unreadable
    // folder.
    lookUpFile: (path: string) => Promise.resolve(path).then(recordOf),
    lookUpFolder: (path: string) => Promise.resolve(path).then(content),
    preUpload(item: PreUploadItem, category: UploadCategory, _team: unknown, path: string) {
      // Outside 'sharedir' an announced digest that differs from the disk is refused with -8006
      // and is not noted in asked. In 'sharedir' nothing is compared, so a stale digest goes
      // through and the test itself has to look for it.
      const seesContent = category !== 'sharedir';
      if (seesContent && disk[path] !== item.file_sha) return Promise.reject(refusal(-8006));
      // push returns at least 1, so && goes on to the answer. Noting first matters: answer may
      // look at the item through asked.at(-1).
      return asked.push(item) && service.answer();
    },
    deleteTempFile: (node: FileNode) => Promise.resolve(dropped.push(node.getId())),
    // Hands on only the folder's name and its parent's key, which is all that the createDir
    // implementations of the tests decide by.
    getProcessor: () => ({
      createDir: (_task: unknown, folder: FileNode) =>
        service.createDir(folder.getName(), folder.getPdirKey()),
      handleUploadDone() {},
    }),
  } as unknown as UploadEngine;

  // The destination has a full chain above it: main, plans, home, work. A task that has to make
  // the destination again can climb this chain when the parent turns out to be gone as well.
  const destDir = new FileNode({ dir_key: 'work', dir_name: 'Work' });
  const home = new FileNode({ dir_key: 'home', dir_name: 'Home' });
  home.addNode(destDir);
  const plans = new FileNode({ dir_key: 'plans', dir_name: 'Plans' });
  plans.addNode(home);
  new FileNode({ dir_key: 'main', dir_name: '全部' }).addNode(plans);
  // Marks the nodes as if the user had already answered the questions about conflicts, then builds
  // the tasks. Choices go by name alone, so one name marks each node that bears it at any depth,
  // and replace wins over skip for a name in both lists.
  const taskOf = async (
    nodes: LocalFileNode[],
    replace: string[] = [],
    skip: string[] = [],
    category: UploadCategory = 'disk',
  ) => {
    nodes[0]!.setCategory(category);
    // Lists a node before its kids and goes down to the deepest level, so that names inside nested
    // folders are found too.
    const below = (node: LocalFileNode): LocalFileNode[] => [
      node,
      ...node.getKidNodes().flatMap(below),
    ];
    for (const node of nodes.flatMap(below)) {
      const name = node.getName();
      if (skip.includes(name)) node._choice = 'skip';
      if (!replace.includes(name)) continue;
      node._choice = 'replace';
      // The sha 'old' is found again in replaced_file when the upload is announced, which shows
      // that the replaced version survives a record and a restore.
      node.setReplaced({ file_id: `old ${name}`, file_sha: ['old'] });
    }
    const extraInfo = () => ({ upload_id: 'own' });
    // Only the first task is returned. On a disk with several files, file() therefore gives the
    // task of one of them.
    const [task] = await buildTasks(engine, nodes, { destDir, extraInfo });
    return task!;
  };
  return {
    ...{ engine, asked, sending, dropped, withdrawn, reads, service, unreadable },
    touch: (date: number) => void (lastModified = date),
    file: async (replace?: string[]) =>
      taskOf(await buildFileList(files()), replace) as Promise<FileTask>,
    tree: async (replace?: string[], skip?: string[], category?: UploadCategory) =>
      taskOf(await buildFileTree(content('/T')), replace, skip, category),
    // Cloning cuts the restored task off from the record, so running one cannot change the other,
    // and the same record can be restored more than once.
    restore: async (record: unknown) =>
      (await inSteps(restoreUpload(structuredClone(record), engine)))!,
    knowsAll: () => service.answer.mockResolvedValue({ file_exist: true }),
  };
}

/**
 * Gives the task a queue of its own, so tasks run this way do not compete for places. Tests about
 * a shared queue build one themselves.
 */
function run<Task extends zvTask>(task: Task): Task {
  new zvTaskQueue().addTask(task);
  return task;
}

describe('a file', () => {
  it('comes though its destination was deleted elsewhere, as a folder does', async () => {
    const { file, service, asked, restore } = world({ '/a': 'a' });
    // Home is gone too, so making Work in it is refused. The repair has to go up one level: Home
    // made in 'plans' gets the key 'plans/Home', and Work made in that gets 'plans/Home/Work', the
    // only destination that answer accepts below.
    service.createDir.mockImplementation((name, parent) =>
      parent === 'home'
        ? Promise.reject(refusal(1019))
        : Promise.resolve({ dir_key: `${parent}/${name}` }),
    );
    service.answer.mockImplementation(() =>
      asked.at(-1)!.pdir_key === 'plans/Home/Work'
        ? Promise.resolve({ file_exist: true })
        : Promise.reject(refusal(1019)),
    );
    const editedCopy = await file();
    // A task marked this way does not have its destination made again: it asks once more after
    // goOn, fails again, and createDir stays uncalled. The second task lacks the mark and gets
    // through.
    editedCopy.setFileDelete(true);
    await reaches(run(editedCopy), 'error');
    editedCopy.goOn();
    await vi.waitFor(() => expect(asked).toHaveLength(2));
    await reaches(editedCopy, 'error');
    expect(service.createDir).not.toHaveBeenCalled();
    // The first attempt to make the folder is refused with -101, yet the file must end as 'done';
    // such a refusal is therefore tried again and not taken as final.
    service.createDir.mockRejectedValueOnce(refusal(-101));
    await reaches(run(await file()), 'done');
    // The user's retry holds after a restart, too.
    const record = { ...editedCopy.toRecord(), isRetried_: true };
    expect(((await restore(record)) as FileTask).isRetried()).toBe(true);
  });

  it('fails without asking when another has just heard that their destination is gone', async () => {
    const { file, service, asked } = world({ '/a': 'a' });
    service.answer.mockRejectedValue(refusal(1019));
    service.createDir.mockRejectedValue(refusal(400006));
    // With one place in the queue the second task gets its turn after the first has heard the
    // refusal, and so can fail with the same 1019 without an announcement of its own.
    const queue = new zvTaskQueue({ pendingCount: 1, runningCount: 1 });
    const tasks = [await file(), await file()];
    queue.addTasks(tasks);
    for (const task of tasks) await reaches(task, 'error');
    expect([asked.length, tasks[1]!.getErrorInfo().ret]).toEqual([1, 1019]);
    service.createDir.mockClear();

    // A retry asks again, and tries to make it again, but only once for all.
    const heard = Date.now();
    // Waits until the clock shows a later millisecond, so that the retry cannot bear the same time
    // as the refusal before it. Without this a fast run could have both within one millisecond.
    await vi.waitFor(() => expect(Date.now()).toBeGreaterThan(heard));
    queue.restart();
    await vi.waitFor(() => expect(service.createDir).toHaveBeenCalled());
    for (const task of tasks) await reaches(task, 'error');
    // One announcement came before the retry and one after it, which makes 2 for two tasks.
    // createDir was cleared in between, so its 1 counts the retry alone.
    expect([asked.length, service.createDir.mock.calls.length]).toEqual([2, 1]);
  });

  it('is not sent any more when it is cancelled while its destination is made again', async () => {
    const { file, service, asked } = world({ '/a': 'a' });
    service.answer.mockRejectedValue(refusal(1019));
    let made = (_folder: { dir_key: string }) => {};
    // Keeps the resolver, so the test decides when the folder is made and can cancel the task
    // while that is still pending.
    service.createDir.mockReturnValue(new Promise((resolve) => (made = resolve)));
    const task = run(await file());
    await vi.waitFor(() => expect(service.createDir).toHaveBeenCalled());
    task.destroy();
    await reaches(task, 'stop');
    made({ dir_key: 'anew' });
    // Waits for the end of the interrupted work before counting. Checked earlier, a late second
    // announcement would go unnoticed.
    await task.whenSettled();
    expect(asked).toHaveLength(1);
  });

  it('is hashed again when it has changed in a pause, and its old part is dropped', async () => {
    // The test and the world share this object, so an assignment to it changes the file on the
    // disk at once.
    const disk = { '/a': 'one' };
    const { file, asked, dropped } = world(disk);
    const task = run(await file());
    await reaches(task, 'process');
    task.pause();
    disk['/a'] = 'longer';
    task.start();
    // 'longer' has 6 characters, so both the digest and the size have to come from a new reading;
    // a kept one would announce 'one' with 3.
    await vi.waitFor(() => expect(asked[1]).toMatchObject({ file_sha: 'longer', file_size: 6 }));
    expect(dropped).toEqual(['temp']);
  });

  // 65 << 20 is 68,157,440 bytes. calcFileMd5 answers 'md5' for any path, so an undefined MD5
  // means that the announcement of the large file went out without one.
  it.each([
    [3, 'md5'],
    [65 << 20, undefined],
  ])('of %i bytes is announced with the MD5 %s', async (size, md5) => {
    const { file, asked } = world({ '/a': 'x'.repeat(size) });
    run(await file());
    await vi.waitFor(() => expect(asked).toHaveLength(1));
    expect(asked[0]!.file_md5).toBe(md5);
  });

  it('is done when its end arrives after a pause, and knows the key that it got', async () => {
    const { file, sending } = world({ '/a': 'one' });
    const task = run(await file());
    await reaches(task, 'process');
    task.pause();
    await reaches(task, 'pause');
    // The transfer was started before the pause, and its callback still counts: the task goes from
    // 'pause' to 'done' and records 'key' in place of the 'temp' of the announcement.
    sending[0]!({ type: 'done', data: { file: { file_id: 'key' } } });
    await reaches(task, 'done');
    expect(task.toRecord()).toMatchObject({ tmpFileId_: 'key' });
  });

  it('has its unfinished part dropped once when it is cancelled', async () => {
    const { file, dropped } = world({ '/a': 'one' });
    const task = run(await file());
    await reaches(task, 'process');
    task.destroy();
    await reaches(task, 'stop');
    // Cancelling again must be harmless. A second drop would put 'temp' into the list twice.
    task.destroy();
    expect(dropped).toEqual(['temp']);
  });

  it('is announced at once when it is resumed, though it waits longer for a service that is away', async () => {
    const { file, service, knowsAll } = world({ '/a': 'a' });
    // Only these clocks are faked, so promises still settle by themselves and the delays between
    // attempts pass at the test's command. The real clocks come back even when the test fails.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
    onTestFinished(() => void vi.useRealTimers());
    service.answer.mockRejectedValue(refusal(-101));
    const task = run(await file());
    // After 20 seconds of refusals the task is waiting for its next attempt. Pause and start must
    // end that wait, because only 1000 ms are granted for the rest.
    await vi.advanceTimersByTimeAsync(20_000);
    knowsAll();
    task.pause();
    task.start();
    await vi.advanceTimersByTimeAsync(1000);
    expect(task.getState()).toBe('done');
  });

  it('is asked for by the same id when an answer was lost', async () => {
    const { file, asked, knowsAll, service } = world({ '/a': '' });
    knowsAll();
    // A value given for one call goes before the lasting one, so the first announcement fails with
    // -102 and the second succeeds, although knowsAll() was called earlier.
    service.answer.mockRejectedValueOnce(refusal(-102));
    await reaches(run(await file()), 'done');
    // The array has to match in length too, so exactly two announcements are made, and both carry
    // the same upload_id.
    expect(asked).toMatchObject(Array(2).fill({ upload_id: 'own', file_exist_option: 6 }));
  });

  // Covers a file that was empty when listed and one that was not. Each grows to 200,000
  // characters before its task runs, so the size and the date 5 can only come from a look at the
  // disk after the listing.
  it.each(['', 'one'])('that held "%s" when it was listed has its new date', async (listed) => {
    const disk = { '/a': listed };
    const { file, asked, touch } = world(disk);
    const task = await file();
    disk['/a'] = 'x'.repeat(200_000);
    touch(5);
    run(task);
    await vi.waitFor(() => expect(asked).toHaveLength(1));
    expect(asked[0]).toMatchObject({ file_size: 200_000, file_attr_mtime: 5 });
  });

  it('fails when it grows on its way, and is sent whole at a retry', async () => {
    const disk = { '/a': 'one' };
    const { file, asked, sending } = world(disk);
    const task = run(await file());
    await reaches(task, 'process');
    disk['/a'] = 'one more';
    // -8006 is also what preUpload gives for content that differs from the disk. Here it comes
    // from the transfer, and the task ends in 'error' with the message about a changed local file
    // instead of starting again by itself.
    sending[0]!({ type: 'fail', error: { ret: -8006, msg: '' } });
    await reaches(task, 'error');
    expect(task.getErrorInfo().msg).toBe('本地文件已变更');
    task.restart();
    await reaches(task, 'process');
    // The retry reads the file again: 'one more' has 8 characters, where the first announcement
    // had 3.
    expect(asked[1]).toMatchObject({ file_sha: 'one more', file_size: 8 });
  });

  it('is announced anew when the service has forgotten it before its turn, but not for ever', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    const { file, asked, sending } = world({ '/a': 'one' });
    const task = run(await file());
    const states: TaskState[] = [];
    // Listening catches an 'error' that lasts only a moment, which the polling of reaches could
    // miss.
    task.$on('statechange', (state) => states.push(state));
    await reaches(task, 'process');
    // Moves the date on by 25 hours while timers keep running in real time, so to the task the
    // announcement is more than a day old when the refusal arrives.
    vi.setSystemTime(Date.now() + 25 * 60 * 60 * 1000);
    const forgotten = { type: 'fail', error: { ret: 400501, msg: '' } } as const;
    sending[0]!(forgotten);
    await vi.waitFor(() => expect(sending).toHaveLength(2), 10_000);
    expect(states).not.toContain('error');
    // The empty object matches whatever the first item was. The second has to name the same 'temp'
    // and the same digest, so the earlier part and the earlier hash are used again.
    expect(asked).toMatchObject([{}, { file_id: 'temp', file_sha: 'one' }]);
    // The announcement is fresh this time, so the same refusal ends the task. Without such a
    // limit, a service that kept forgetting would be asked in an endless round.
    sending[1]!(forgotten);
    await reaches(task, 'error');
  });

  it('is not read when it is too large for the drive', async () => {
    // One byte above 64 << 20, that is 67,108,865 bytes. The file must be refused by its size
    // before any time goes into hashing it.
    const { file, asked, engine, service } = world({ '/a': 'a'.repeat((64 << 20) + 1) });
    const read = vi.spyOn(engine.jobs, 'createEncrypt');
    service.answer.mockRejectedValueOnce(refusal(22081));
    const task = await file();
    // In 'sharedir' the service here does not compare digests, so an announcement made before the
    // file was hashed reaches answer at all. Elsewhere it would be refused with -8006.
    task.getFileNode().setCategory('sharedir');
    await reaches(run(task), 'error');
    expect([asked.length, read.mock.calls]).toEqual([1, []]);
    task.restart();
    await reaches(task, 'process');
    // The retry is not refused, and only now is the content read, once.
    expect(read).toHaveBeenCalledOnce();
  });

  // An answer without any usable field becomes an error with ret -1 and a message of the task's
  // own, while a refusal keeps its own code and message.
  it.each([
    ['an empty answer', () => Promise.resolve({}), { ret: -1, msg: '文件预上传错误' }],
    ['a full drive', () => Promise.reject(refusal(1053)), { ret: 1053, msg: 'refused' }],
  ])('fails with %s', async (_name, answer, error) => {
    const { file, service } = world({ '/a': 'one' });
    service.answer.mockImplementation(answer);
    const task = run(await file());
    await reaches(task, 'error');
    expect(task.getErrorInfo()).toEqual(error);
  });
});

it('replaces a file of the cloud only once, however many folders bring one of its name', async () => {
  const folderIn = (parent: string) => {
    const file = { path: `/${parent}/Work/x.txt`, name: 'x.txt', relativePath: 'Work/x.txt' };
    const files = [{ ...file, size: 1 } as LocalFileRecord];
    return buildFileTree({ path: `/${parent}/Work`, files, dirs: [], unreadable: [] });
  };
  // Two local folders, /a/Work and /b/Work, bring the same relative path and so meet the same
  // x.txt in the cloud.
  const folders = (await Promise.all(['a', 'b'].map(folderIn))).flat();
  const cloud: Record<string, object> = {
    top: { dir_list: [{ dir_name: 'Work', dir_key: 'work' }] },
    work: { file_list: [{ filename: 'x.txt' }] },
  };
  await new ConflictCheck(new FileNode({ dir_key: 'top' }), folders, {
    list: (key) => Promise.resolve(cloud[key]!),
    ask: ({ isFolder }) =>
      Promise.resolve({ selection: isFolder ? 'keep' : 'rewrite', applyall: true }),
  }).check();
  // Both folders are kept, so both files go into the one cloud folder. The first takes the place
  // of the old x.txt; the second has no choice set, or it would replace what the first had just
  // brought.
  expect(folders.map((folder) => folder.getKidNodes()[0]!._choice)).toEqual(['replace', undefined]);
});

it('asks by the newest word about each file, and apart about those that others have changed', async () => {
  // look() has no entry for 'gone', which counts as no longer there, and so no question is asked
  // about it although the listing still had it.
  const names = ['mine 1', 'mine 2', 'gone', 'theirs', 'fixed'];
  const files = names.map((name) => ({ path: `/${name}`, name, size: 1 }) as LocalFileRecord);
  const nodes = await buildFileList(files);
  const listed = (name: string) => ({ filename: name, file_id: name, file_sha: 'listed' });
  // The two dates differ so that the test can tell which one is used: the question shows changed:
  // 1, the file_mtime, and not the 5 of file_ctime.
  const newest = (name: string) => ({
    ...listed(name),
    file_sha: 'newest',
    file_mtime: 1,
    file_ctime: 5,
  });
  const ask = vi.fn((_conflict: Conflict) =>
    Promise.resolve({ selection: 'rewrite' as const, applyall: true }),
  );
  await new ConflictCheck(new FileNode({ dir_key: 'top' }), nodes, {
    list: () => Promise.resolve({ file_list: names.map(listed) }),
    look: () =>
      Promise.resolve([
        ...['mine 1', 'mine 2'].map(newest),
        { ...newest('theirs'), ext_info: { upload_nickname: 'ben', upload_time: 9 } },
        { ...newest('fixed'), ext_info: { upload_nickname: 'ben' }, may_replace: false },
      ]),
    ask,
  }).check();
  // Three questions for five files. The answer for 'mine 1' applies to 'mine 2' as well, but not
  // to 'theirs', which somebody else brought, nor to 'fixed', which may not be replaced, even
  // though applyall was set each time.
  expect(ask.mock.calls.flat()).toMatchObject([
    { name: 'mine 1', mayReplace: true, changed: 1, broughtBy: undefined },
    { name: 'theirs', mayReplace: true, changed: 1, broughtBy: 'ben', brought: 9 },
    { name: 'fixed', mayReplace: false },
  ]);
  // 'mine 2' was settled without a question of its own, yet it still gets the newest sha and not
  // the listed one.
  expect(nodes[1]!.getReplaced()).toEqual({ file_id: 'mine 2', file_sha: ['newest'] });
});

it.each(['同名文件', '停止传输'])(
  'takes back the question "%s" when the safebox locks, and gives no answer to it',
  async (title) => {
    const lock = new AbortController();
    const conflict = { name: 'secret', isFolder: false, mayReplace: true };
    const answer = popConflictTip(conflict, lock.signal);
    // Looks in the document at each call, because the second question may be shown in an element
    // other than the first.
    const dialog = () => document.querySelector('[role=dialog]');
    // Giving up leads to a further question, '停止传输'. The lock has to take that one back as well,
    // not just the first.
    if (title === '停止传输') dialog()!.querySelector<HTMLElement>('[data-gives-up]')!.click();
    await vi.waitFor(() => expect(dialog()?.getAttribute('aria-label')).toBe(title));
    // The handler is attached before the abort. Attached afterwards, the rejection could count as
    // unhandled and fail the run.
    const failed = expect(answer).rejects.toBe('locked');
    lock.abort('locked');
    await failed;
    expect(dialog()).toBeNull();
    // The name of the file must not remain in the page once the safebox is locked, not even
    // outside the dialog.
    expect(document.body.textContent).not.toContain('secret');
  },
);

it('asks nothing more about an upload that was cancelled', async () => {
  const cancelling = new AbortController();
  const conflict = { name: 'large', isFolder: false, mayReplace: true };
  const never = new AbortController().signal;
  // Two questions are asked at once but one dialog is shown, so the second is still waiting its
  // turn when the cancelling comes. Both have to end with undefined, which is no answer, and the
  // waiting one must not open afterwards.
  const answers = [1, 2].map(() => popConflictTip(conflict, never, cancelling.signal));
  await vi.waitFor(() => expect(document.querySelectorAll('[role=dialog]')).toHaveLength(1));
  cancelling.abort();
  expect(await Promise.all(answers)).toEqual([undefined, undefined]);
  expect(document.querySelector('[role=dialog]')).toBeNull();
});

it('asks about a large tree soon, and about nothing before an outage has ended', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const names = Array.from({ length: 200 }, (_, index) => `${index}`);
  const files = names.map((name) => {
    return { path: `/T/${name}/x`, name: 'x', relativePath: `T/${name}/x`, size: 1 };
  }) as LocalFileRecord[];
  const nodes = await buildFileTree({ path: '/T', files, dirs: [], unreadable: [] });
  const listed: string[] = [];
  const list = async (key: string) => {
    await new Promise((resolve) => setTimeout(resolve, 100));
    // The outage is measured on the faked clock: listings are refused until 5000 ms have passed,
    // and only those that succeed are counted in listed.
    if (performance.now() < 5000) throw refusal(-101);
    listed.push(key);
    if (key === 'top') return { dir_list: [{ dir_name: 'T', dir_key: 'T' }] };
    if (key === 'T') return { dir_list: names.map((name) => ({ dir_name: name, dir_key: name })) };
    return { file_list: [{ filename: 'x' }] };
  };
  const ask = vi.fn((_conflict: Conflict) =>
    Promise.resolve({ selection: 'keep' as const, applyall: true }),
  );
  const parts = { list, ask };
  const check = new ConflictCheck(new FileNode({ dir_key: 'top' }), nodes, parts).check();
  // A flag shows whether the check has ended without awaiting it. To await it here would hang,
  // since the faked timers move only when the test advances them.
  let isChecked = false;
  void check.then(() => (isChecked = true));
  await vi.advanceTimersByTimeAsync(4900);
  expect(ask).not.toHaveBeenCalled();
  // 202 listings of 100 ms each, one after another, would take 20,200 ms. Only 8000 are granted
  // after the outage, so many have to run side by side.
  await vi.advanceTimersByTimeAsync(8000);
  // The 202 listings are the top, T and its 200 folders. Two questions are enough for 201 folders
  // and 200 files, because each answer has applyall set.
  expect([isChecked, ask.mock.calls.length, listed.length]).toEqual([true, 2, 202]);
});

it('offers to replace files of a team only where the user may edit', async () => {
  const paths = ['T/x.txt', 'T/open/x.txt'];
  const files = paths.map((path) => {
    return { path: `/${path}`, name: 'x.txt', relativePath: path, size: 1 } as LocalFileRecord;
  });
  const nodes = await buildFileTree({ path: '/T', files, dirs: [], unreadable: [] });
  const twin = { file_list: [{ filename: 'x.txt' }] };
  // T has no level of its own, so the 50 of the top holds for it, while this folder brings its own
  // 40. Permission is therefore judged folder by folder on the way down.
  const open = { dir_name: 'open', dir_key: 'open', zyvo_team_dir_info: { auth_level: 40 } };
  const cloud: Record<string, object> = {
    top: { dir_list: [{ dir_name: 'T', dir_key: 'T' }] },
    T: { ...twin, dir_list: [open] },
    open: twin,
  };
  const top = new FileNode({ dir_key: 'top', zyvo_team_dir_info: { auth_level: 50 } });
  await new ConflictCheck(top, nodes, {
    list: (key) => Promise.resolve(cloud[key]!),
    ask: ({ isFolder, mayReplace }) =>
      Promise.resolve({ selection: !isFolder && mayReplace ? 'rewrite' : 'keep', applyall: true }),
  }).check();
  const [file, folder] = nodes[0]!.getKidNodes();
  // The answer is 'rewrite' only where mayReplace is set, so the choices show where it was: not
  // directly in T, but in the folder below it.
  expect([file!._choice, folder!.getKidNodes()[0]!._choice]).toEqual([undefined, 'replace']);
});

describe('a folder', () => {
  it('fails with a file that has vanished, sends the others, and only that one again', async () => {
    const disk: Record<string, string> = { '/T/a': 'a', '/T/in/b': 'b', '/T/in/c': 'c' };
    const { tree, asked, knowsAll, restore } = world(disk);
    knowsAll();
    const task = await tree();
    // The file vanishes after the tree was built and before the task runs, so the task still
    // expects it and has to notice the loss when its turn comes.
    delete disk['/T/in/b'];
    await reaches(run(task), 'error');
    expect(asked.map((item) => item.filename).sort()).toEqual(['a', 'c']);

    disk['/T/in/b'] = 'b';
    const restored = run(await restore(task.toRecord()));
    restored.restart();
    await reaches(restored, 'done');
    // The first two announcements belong to the run before the restart. Exactly one follows, and
    // it goes into the folder whose key was stored in the record.
    expect(asked.slice(2)).toMatchObject([
      { filename: 'b', pdir_key: 'key of in', file_attr_mtime: 1 },
    ]);
  });

  it('fails with a folder in it that is unreadable, sends the rest, and reads it at a retry', async () => {
    const { tree, asked, knowsAll, unreadable } = world({ '/T/a': 'a', '/T/closed/b': 'b' });
    knowsAll();
    unreadable.push('T/closed');
    const task = run(await tree());
    await reaches(task, 'error');
    // The unreadable folder appears as a child task with an error of its own, so the user can see
    // which part failed while 'a' has none.
    expect(task.getSubTasks().map((child) => [child.getName(), child.getErrorInfo().msg])).toEqual([
      ['a', undefined],
      ['closed', '打开文件失败，请检查本地文件'],
    ]);
    // The folder can be read from now on. The retry has to list it anew, because its file 'b' was
    // not in the first listing.
    unreadable.pop();
    task.restart();
    await reaches(task, 'done');
    expect(asked).toMatchObject([{ filename: 'a' }, { filename: 'b', pdir_key: 'key of closed' }]);
  });

  it.each([
    ['small', 0],
    ['large', 600],
  ])(
    'that is %s goes on after a restart with what is left, as the user chose',
    async (_size, count) => {
      // With 600 files ahead of it, the part that matters lies behind many finished items, so the
      // large case shows that a record also works for a long list.
      const early = Array.from({ length: count }, (_, index) => `/T/${index}`);
      const paths = [...early, '/T/"late"', '/T/in/deep/replaced', '/T/in/skipped', '/T/in/new'];
      const { tree, asked, knowsAll, restore, service } = world(
        Object.fromEntries(paths.map((path) => [path, path])),
      );
      service.answer.mockImplementation(() =>
        asked.at(-1)!.filename === '"late"'
          ? Promise.reject(refusal(1053))
          : Promise.resolve({ file_exist: true }),
      );
      // The outer folder gets the key 'top'; the next folder to be made is refused. The folder
      // 'in' thus fails as a whole, and nothing below it has been sent before the restart.
      service.createDir.mockResolvedValueOnce({ dir_key: 'top' }).mockRejectedValueOnce(refusal(1));
      const task = await tree(['"late"', 'replaced'], ['skipped']);
      // Takes a record each time a child is done. Recording in the middle of a run must not
      // disturb what is still to be sent or what a later record holds.
      task.$on('subTaskChange', (child) => child.isDone() && task.toRecord());
      await reaches(run(task), 'error');

      knowsAll();
      asked.length = 0;
      // Two rounds of record and restore, because a record made from a restored task must hold as
      // much as the first one.
      const restored = run(await restore((await restore(task.toRecord())).toRecord()));
      // The children keep their order, with the folder 'in' last and '"late"' just before it.
      expect(restored.getSubTasks().at(-2)!.getErrorInfo().ret).toBe(1053);
      restored.restart();
      await reaches(restored, 'done');
      // Only the three open files are announced: neither the finished ones nor 'skipped'. A chosen
      // replacement goes out with option 3 and the old file's id and sha, the others with 6, and
      // 'top' shows that the folder made before the restart is still used.
      expect(
        asked
          .map(({ pdir_key, file_sha, file_exist_option, replaced_file }) => [
            ...[pdir_key, file_sha, file_exist_option],
            replaced_file && `${replaced_file.file_id} ${replaced_file.file_sha?.join()}`,
          ])
          .sort(),
      ).toEqual([
        ['key of deep', '/T/in/deep/replaced', 3, 'old replaced old'],
        ['key of in', '/T/in/new', 6, undefined],
        ['top', '/T/"late"', 3, 'old "late" old'],
      ]);
      // The files that were finished before the restart still count towards the size, although
      // they were not sent again.
      expect((await restore(restored.toRecord())).getSize()).toBe(restored.getSize());
    },
  );

  it('has its small files read many at a time, and one again that changes before its turn', async () => {
    const paths = Array.from({ length: 100 }, (_, index) => `/T/${index}`);
    const disk = Object.fromEntries(paths.map((path) => [path, path]));
    const { tree, asked, reads, service } = world(disk);
    service.answer.mockImplementation(() => {
      // Changes the file once the first answer is given, when its content may already have been
      // read ahead. The service refuses the old digest with -8006, so the file has to be read once
      // more before it arrives.
      disk['/T/20'] = 'changed';
      return Promise.resolve({ file_exist: true });
    });
    await reaches(run(await tree()), 'done');
    expect(reads.length).toBeLessThan(8);
    const sent = asked.map(({ filename, file_sha }) => [filename, file_sha]).sort();
    const wanted = Object.entries(disk).map(([path, content]) => [path.slice(3), content]);
    expect(sent).toEqual(wanted.sort());
    // The date 2 comes only from readSmallFiles, while a look-up gives 1. Counting the twos shows
    // that nearly all files were announced from what the batches had read.
    expect(asked.filter((item) => item.file_attr_mtime === 2).length).toBeGreaterThan(90);
  });

  it('sends none of the contents ahead that the user has skipped, paused or cancelled', async () => {
    const names = ['1', '2', '3', '4', '5', 'paused', 'cancelled', 'skipped'];
    const { tree, reads, withdrawn, service } = world(
      Object.fromEntries(names.map((name) => [`/T/${name}`, name])),
    );
    // No announcement is ever answered, so the first four files hold their places and the rest
    // remain waiting, with contents perhaps already read ahead.
    service.answer.mockReturnValue(new Promise(() => {}));
    const task = run(await tree([], ['skipped']));
    await vi.waitFor(() => expect(service.answer).toHaveBeenCalledTimes(4));
    // Skipped files get no child task, so the last two children are 'paused' and 'cancelled'.
    const [paused, cancelled] = task.getSubTasks().slice(-2);
    paused!.pause();
    cancelled!.destroy();
    await vi.waitFor(() => expect(withdrawn.sort()).toEqual(['/T/cancelled', '/T/paused']));
    expect(reads.flat()).not.toContain('/T/skipped');
  });

  it('brings a group its small files as they are at their turns', async () => {
    const paths = Array.from({ length: 20 }, (_, index) => `/T/${index}`);
    const disk = Object.fromEntries(paths.map((path) => [path, path]));
    const { tree, asked, service } = world(disk);
    service.answer.mockImplementation(() => {
      // In 'sharedir' the service here accepts any digest, so nothing would reveal an outdated
      // one. The task itself must see that the content changed after it was read ahead.
      disk['/T/19'] = 'changed';
      return Promise.resolve({ file_exist: true });
    });
    await reaches(run(await tree([], [], 'sharedir')), 'done');
    expect(asked.map((item) => item.file_sha).sort()).toEqual(Object.values(disk).sort());
  });

  it('repairs a destination that is gone, but not for ever', async () => {
    const { tree, service } = world({ '/T/a': 'a' });
    service.createDir.mockImplementation((name) =>
      name === 'T' ? Promise.reject(refusal(1019)) : Promise.resolve({ dir_key: 'again' }),
    );
    const task = run(await tree());
    await reaches(task, 'error');
    // T is refused, its parent Work is made again, and T is tried once more. When that fails with
    // the same code the task stops; repeating the repair would go round for ever.
    expect(service.createDir.mock.calls.map(([name]) => name)).toEqual(['T', 'Work', 'T']);
    expect(task.getFileNode().getPdirKey()).toBe('again');
  });

  it.each([
    ['was deleted elsewhere', 1019],
    ['takes nothing from the user any more', 400006],
  ])('fails at once when it %s, and is made anew by a retry', async (_case, code) => {
    const { tree, asked, service, knowsAll, restore } = world(
      Object.fromEntries(['a', 'b', 'c', 'd', 'e', 'f', 'x'].map((name) => [`/T/${name}`, name])),
    );
    // The item is pushed before it is judged, so the first two announcements have length 1 and 2
    // and are accepted, and from the third on all are refused.
    service.answer.mockImplementation(() =>
      asked.length < 3 ? Promise.resolve({ file_exist: true }) : Promise.reject(refusal(code)),
    );
    const task = run(await tree([], ['x']));
    await reaches(task, 'error');
    expect(task.getErrorInfo().ret).toBe(code);
    // There are six files to send, so a seventh announcement would mean that one was sent twice
    // before the task gave up.
    expect(asked.length).toBeLessThan(7);
    // Restored while the first task still stands in its error, so both start their retries below
    // from the same failure. The restored one must not begin by itself.
    const restored = run(await restore(task.toRecord()));
    expect(restored.getState()).toBe('error');

    knowsAll();
    service.createDir.mockResolvedValue({ dir_key: 'anew' });
    for (const each of [task, restored]) {
      asked.length = 0;
      each.restart();
      await reaches(each, 'done');
      // The folder is new, so the two files that had already arrived in the old one are sent again
      // as well. The skipped 'x' stays out.
      expect(asked.map((item) => item.filename).sort()).toEqual(['a', 'b', 'c', 'd', 'e', 'f']);
      for (const item of asked) expect(item).toMatchObject({ pdir_key: 'anew', upload_id: 'own' });
    }
  });

  it.each([
    ['deletes it', 'T', false, 1019],
    ['deletes the folder that it goes into', 'Work', false, 1019],
    ['deletes the folder above that', 'Home', true, 1019],
    ['deletes a folder in it', 'in', true, 1019],
    ['puts it where the user may add nothing', 'T', false, 400006],
    ['puts a folder in it where the user may add nothing', 'in', true, 400006],
  ])(
    'fails when another machine %s, and one retry brings all of it',
    async (_case, lost, isRestarted, code) => {
      const folders = ['a', 'b', 'in/a', 'in/deep/a', 'in/deep/b', 'z'];
      const paths = folders.flatMap((folder) => [1, 2, 3].map((name) => `T/${folder}/${name}`));
      const { tree, asked, service, restore } = world(
        Object.fromEntries([...paths, 'T/out'].map((path) => [`/${path}`, path])),
      );
      const cloud = new Map([
        ['home', { name: 'Home', parent: 'plans' }],
        ['work', { name: 'Work', parent: 'home' }],
      ]);
      // Follows the parents up to 'plans', which counts as the root, and gives undefined as soon
      // as one of them is gone. The key 'work' gives 'Home/Work/'; without 'home' in the map it
      // gives undefined, though 'work' itself is still there.
      const pathOf = (key: string): string | undefined => {
        if (key === 'plans') return '';
        const folder = cloud.get(key);
        const above = folder && pathOf(folder.parent);
        return above === undefined ? undefined : `${above}${folder!.name}/`;
      };
      service.createDir.mockImplementation((name, parent) => {
        // Nobody but its managers adds to the top of a team.
        if (parent === 'main') return Promise.reject(refusal(400006));
        if (pathOf(parent) === undefined) return Promise.reject(refusal(code));
        // The number of calls makes each key unique, so a folder made again never has the key of
        // the deleted one, and an upload with an old key is refused.
        const dir_key = `${name} ${service.createDir.mock.calls.length}`;
        cloud.set(dir_key, { name, parent });
        return Promise.resolve({ dir_key });
      });
      const arrived: PreUploadItem[] = [];
      let isLost = false;
      service.answer.mockImplementation(() => {
        const item = asked.at(-1)!;
        if (pathOf(item.pdir_key!) === undefined) return Promise.reject(refusal(code));
        arrived.push(item);
        // The loss happens once, in the middle of the upload. This file lies below each of the
        // folders that the cases delete, so it has arrived and is lost again, and the retry must
        // not count it as done.
        if (!isLost && item.file_sha === 'T/in/deep/a/2') {
          isLost = true;
          for (const [key, { name }] of cloud) if (name === lost) cloud.delete(key);
        }
        return Promise.resolve({ file_exist: true });
      });
      let task = await tree([], ['out']);
      await reaches(run(task), 'error');
      // When the loss lies in a folder further down, the task itself may have no code. If it has
      // one, it must be the code of this case.
      expect(task.getErrorInfo().ret ?? code).toBe(code);
      if (isRestarted) task = run(await restore(task.toRecord())) as typeof task;
      task.restart();
      await reaches(task, 'done');
      // Paths are worked out at the end, so files whose folder was deleted drop out. Comparing the
      // sorted lists then shows that each file is there exactly once, neither lost with its folder
      // nor sent twice into the same place.
      const there = arrived.flatMap(({ pdir_key, filename }) => {
        const folder = pathOf(pdir_key!);
        return folder === undefined ? [] : [folder + filename];
      });
      expect(there.sort()).toEqual(paths.map((path) => `Home/Work/${path}`).sort());
    },
  );

  it('leaves out what the user has taken out, also when it begins anew after a restart', async () => {
    const names = ['a', 'b', 'c', 'skipped', 'cancelled', 'in/cancelled', 'in/d'];
    const { tree, asked, service, knowsAll, restore } = world(
      Object.fromEntries(names.map((name) => [`/T/${name}`, name])),
    );
    service.answer.mockRejectedValue(refusal(1053));
    const task = await tree([], ['skipped']);
    await reaches(run(task), 'error');
    const folder = task.getSubTasks().find((child) => child.getName() === 'in') as ParentTask;
    // The name 'cancelled' occurs at both levels, so items are taken out of the task itself and of
    // a folder in it.
    for (const parent of [task as ParentTask, folder])
      parent.removeSubTasks(parent.getSubTasks().filter((each) => each.getName() === 'cancelled'));
    const restored = run(await restore((await restore(task.toRecord())).toRecord()));

    service.answer.mockRejectedValue(refusal(400006));
    restored.restart();
    // The task was already in 'error' with 1053 before this restart, so the state alone would say
    // nothing. The new code shows that the second failure has arrived.
    await vi.waitFor(() => expect(restored.getErrorInfo().ret).toBe(400006));
    knowsAll();
    asked.length = 0;
    restored.restart();
    await reaches(restored, 'done');
    expect(asked.map(({ file_sha }) => file_sha).sort()).toEqual(['a', 'b', 'c', 'in/d']);
  });

  it('is not made again without the user when it is deleted once more during the retry', async () => {
    const { tree, service } = world({ '/T/a': 'a', '/T/b': 'b' });
    service.answer.mockRejectedValue(refusal(1019));
    const task = run(await tree());
    for (const made of [1, 2]) {
      await reaches(task, 'error');
      expect(service.createDir).toHaveBeenCalledTimes(made);
      task.restart();
      // Waits until the old error is left. Otherwise the next round would find it still standing
      // and count the folders too early.
      await vi.waitFor(() => expect(task.getState()).not.toBe('error'));
    }
  });

  it('is not made again without the user when it is deleted after a retry for another reason', async () => {
    const { tree, asked, service } = world({ '/T/a': 'a', '/T/b': 'b' });
    service.answer.mockRejectedValue(refusal(1053));
    const task = run(await tree());
    await reaches(task, 'error');
    // The listener is set before the restart, so the arrival of 'a' cannot be missed. The refusal
    // of 'b' is held back until then and so hits a folder that this retry has already put a file
    // into.
    const arrived = new Promise((resolve) =>
      task.$on('subTaskChange', (child) => child.isDone() && resolve(child)),
    );
    service.answer.mockImplementation(() =>
      asked.at(-1)!.filename === 'a'
        ? Promise.resolve({ file_exist: true })
        : arrived.then(() => Promise.reject(refusal(1019))),
    );
    task.restart();
    await vi.waitFor(() => expect(task.getErrorInfo().ret).toBe(1019));
    await reaches(task, 'error');
    // The one call is the making of the folder in the first run. The user's retry was for another
    // reason and gives no leave to make the folder again.
    expect(service.createDir).toHaveBeenCalledTimes(1);
  });

  it.each([false, true])(
    'is not made again without the user when its items go on by themselves (tried before: %s)',
    async (isTriedBefore) => {
      const { tree, asked, service, knowsAll } = world({ '/T/in/a': 'a', '/T/in/b': 'b' });
      service.answer.mockRejectedValue(refusal(28935));
      const task = run(await tree());
      await reaches(task, 'error');
      if (isTriedBefore) {
        task.restart();
        // Two announcements come from the first run and two from the retry. Waiting for four makes
        // sure that the error awaited next belongs to the retry.
        await vi.waitFor(() => expect(asked).toHaveLength(4));
        await reaches(task, 'error');
      }
      service.answer.mockRejectedValue(refusal(1019));
      // Forgets the calls so far, among them the first making of the folders, so that the check
      // below sees only what goOn causes.
      service.createDir.mockClear();
      // The items go on without a restart by the user. When they then hear 1019 the folder has to
      // stay deleted, whether or not the user had retried the upload before.
      for (const child of task.getSubTasks()[0]!.getSubTasks()) child.goOn();
      await vi.waitFor(() => expect(task.getSubTasks()[0]?.getErrorInfo().ret).toBe(1019));
      await reaches(task, 'error');
      expect(service.createDir).not.toHaveBeenCalled();
      knowsAll();
      task.restart();
      await reaches(task, 'done');
    },
  );

  it('begins anew when the user tries only the failed items of it again, and it is gone', async () => {
    const { tree, asked, service, knowsAll } = world({ '/T/in/a': 'a', '/T/in/b': 'b' });
    service.answer.mockRejectedValue(refusal(1019));
    const task = run(await tree());
    await reaches(task, 'error');
    const made = [refusal(1019), refusal(1019)];
    // Two refusals are queued for the next two makings of a folder, and later calls fall back to
    // the default. The task has to get past both and still bring each file exactly once.
    for (const failure of made) service.createDir.mockRejectedValueOnce(failure);
    knowsAll();
    asked.length = 0;
    // Only the children are set to wait again and the task itself is not restarted, which still
    // counts as a wish of the user.
    for (const child of task.getSubTasks()) child.changeState('wait');
    await reaches(task, 'done');
    expect(asked.map(({ file_sha }) => file_sha).sort()).toEqual(['a', 'b']);
  });

  it('waits for the user when it is restored with items that have failed for lack of it', async () => {
    const { tree, service, knowsAll, restore } = world({ '/T/a': 'a', '/T/b': 'b' });
    service.answer.mockRejectedValue(refusal(1053));
    const task = run(await tree());
    await reaches(task, 'error');
    // Turns the recorded failures from 1053 into 1019, so that the restored items look as if their
    // destination had gone. Passing through JSON also shows that the record holds nothing but
    // plain data.
    const record = JSON.parse(JSON.stringify(task.toRecord()).replaceAll('1053', '1019')) as object;
    const restored = run(await restore(record));
    await vi.waitFor(() => expect(restored.getErrorInfo().ret).toBe(1019));
    // Gives one timer turn to anything that might start by itself. The single createDir call
    // counted next belongs to the run before the restart.
    await new Promise((resolve) => setTimeout(resolve));
    expect([restored.getState(), service.createDir.mock.calls.length]).toEqual(['error', 1]);
    knowsAll();
    restored.restart();
    await reaches(restored, 'done');
  });

  it('recorded before its turn reads its local folder again', async () => {
    const { tree, asked, knowsAll, restore } = world({ '/T/a': 'a' });
    knowsAll();
    // The task has never run, so no folder has been made and nothing announced. After the restore,
    // all of it still has to happen.
    const record = (await tree()).toRecord();
    await reaches(run(await restore(record)), 'done');
    const file = { filename: 'a', pdir_key: 'key of T' };
    expect(asked).toMatchObject([{ ...file, upload_id: 'own', file_exist_option: 6 }]);
    // An older client had no ids: what it has announced may be there by its name.
    record.extraInfo_.upload_id = undefined;
    await reaches(run(await restore(record)), 'done');
    expect(asked[1]).toMatchObject({ ...file, file_exist_option: undefined });
  });
});

it.each([
  ['file', false],
  ['folder', false],
  ['file', true],
  ['folder', true],
] as const)(
  'leaves the destination of a %s deleted when that goes on by itself (restarted: %s)',
  async (kind, isRestarted) => {
    // Picks the maker by kind and keeps the rest of the world in cloud. For a file the path '/T/a'
    // goes directly into the destination; for a folder, T has to be made there first.
    const { [kind === 'file' ? 'file' : 'tree']: make, ...cloud } = world({ '/T/a': 'a' });
    const { service, restore, knowsAll } = cloud;
    const frozen = refusal(28935);
    service.answer.mockRejectedValue(frozen);
    service.createDir.mockRejectedValue(frozen);
    let task: zvTask = run(await make());
    await reaches(task, 'error');

    const gone = refusal(1019);
    service.answer.mockRejectedValue(gone);
    service.createDir.mockImplementation((name) =>
      name === 'T' ? Promise.reject(gone) : Promise.resolve({ dir_key: 'again' }),
    );
    // Taken out of its queue, the task stays in 'wait' after goOn, because nothing starts it. The
    // record then holds a task that was going on by itself, and the restored one must remember
    // that this was not the user's doing.
    if (isRestarted) task.holder!.removeTask(task);
    task.goOn();
    if (isRestarted) {
      await reaches(task, 'wait');
      task = run(await restore((task as FileTask).toRecord()));
    }
    await vi.waitFor(() => expect(task.getErrorInfo().ret).toBe(1019));
    await reaches(task, 'error');
    // Only makings of Work, the destination, are counted. Making T is part of an ordinary folder
    // upload and proves nothing here.
    const madeAgain = () => service.createDir.mock.calls.filter(([name]) => name === 'Work');
    expect(madeAgain()).toEqual([]);

    knowsAll();
    // A file hears of the loss when it is announced, a folder when it is made in its parent, so
    // the one refusal has to be placed where the kind would meet it.
    if (kind === 'file') service.answer.mockRejectedValueOnce(gone);
    else service.createDir.mockResolvedValue({ dir_key: 'again' }).mockRejectedValueOnce(gone);
    task.restart();
    await reaches(task, 'done');
    // The retry by the user may make the destination again, and does so once. Both parts of the
    // test together show that the permission comes from restart and not from goOn.
    expect(madeAgain()).toHaveLength(1);
  },
);

it('leaves the destination of a file deleted that had begun to arrive there', async () => {
  const { file, service } = world({ '/a': 'a' });
  const task = run(await file());
  await reaches(task, 'process');
  // The file was accepted once and its transfer had begun, so the destination disappears only
  // between pause and start. The second announcement fails, and the folder is not made again
  // behind the user's back.
  service.answer.mockRejectedValue(refusal(1019));
  task.pause();
  task.start();
  await reaches(task, 'error');
  expect(service.createDir).not.toHaveBeenCalled();
});

it('restores a group paused, and goes on with what the user chose', async () => {
  const { file, asked, knowsAll, restore } = world({ '/a': 'a' });
  knowsAll();
  const group = new BelongTask({ belongInfo: { name: 'safebox' } });
  group.addSubTask(await file(['a']));
  const record = group.toRecord();
  group.destroy();
  // One child of the record is not a usable upload. It has to be left out without spoiling the
  // restore of the other, as the single 'pause' below shows.
  const restored = await restore({
    ...record,
    childTask_: [...record.childTask_, { fileNode_: 7 }],
  });
  expect(restored.getSubTasks().map((task) => task.getState())).toEqual(['pause']);
  // The group is not put into a queue here; setting it to wait is enough for it to run its
  // children. Option 3 then shows that the choice to replace came through the record.
  restored.changeState('wait');
  await reaches(restored, 'done');
  expect(asked).toMatchObject([{ pdir_key: 'work', file_exist_option: 3 }]);
});

it('tells when the last upload of a group was done, also after a restart', async () => {
  const { file, knowsAll, restore } = world({ '/a': 'a', '/b': 'b' });
  knowsAll();
  const group = new BelongTask({ belongInfo: { name: 'safebox' } });
  const first = await file(['a']);
  group.addSubTask(first);
  await reaches(group, 'done');
  // A date long past, so that the restored group cannot match it by taking the present time.
  // Months count from 0, which makes this February 2020.
  first.completeTime_ = new Date(2020, 1);
  const restored = (await restore(group.toRecord())) as BelongTask;
  expect(restored.completeTime_).toEqual(first.completeTime_);
  const next = await file(['b']);
  restored.addSubTask(next);
  await reaches(next, 'done');
  // An upload that is added after the restart moves the group's time on, so the restored date is a
  // starting value and not a fixed one.
  expect(restored.completeTime_).toEqual(next.completeTime_);
});

// Only a folder directly inside the backup folder counts, and the file has to lie in it. The other
// cases lack that folder, merely share the beginning of the name ('backups'), lead out again
// through '..', or lie under a different root.
it.each([
  ['/edit/backup/17/a.txt', '/edit/backup/17'],
  ['/edit/backup/a.txt', undefined],
  ['/edit/backups/17/a.txt', undefined],
  ['/edit/backup/../17/a.txt', undefined],
  ['/home/backup/17/a.txt', undefined],
])('takes %s for a snapshot in %s', (path, folder) => {
  expect(snapshotFolderOf(path, '/edit/backup')).toBe(folder);
});
