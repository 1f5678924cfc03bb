// @vitest-environment happy-dom
import { describe, expect, it, vi } from 'vitest';
import type { LocalFileRecord, TransferCallback } from '@bridge';
import type { UploadRsp } from '@protocol';
import { FileNode } from '@shared/model/fileNode';
import { zvTaskQueue, type TaskState, type zvTask } from '../tasks';
import { BelongTask } from './belongTask';
import type { FileTask } from './fileTask';
import { buildFileList, buildFileTree } from './fileTree';
import type { LocalFileNode } from './localFileNode';
import { restoreUpload } from './restoreUpload';
import { buildTasks } from './treeTask';
import { snapshotFolderOf, type PreUploadItem, type UploadEngine } from './uploadEngine';

const reaches = (task: zvTask, state: TaskState) =>
  vi.waitFor(() => expect(task.getState()).toBe(state), 10_000);
const refusal = (ret: number) => Object.assign(new Error('refused'), { ret });

/** A disk whose files' contents are their digests, and a service that notes what it is asked. */
function world(disk: Record<string, string>) {
  const asked: PreUploadItem[] = [];
  const sending: TransferCallback[] = [];
  const dropped: string[] = [];
  const recordOf = (path: string) =>
    ({
      path,
      name: path.split('/').at(-1),
      relativePath: path.slice(1),
      size: disk[path]!.length,
      lastModified: 1,
    }) as LocalFileRecord;
  const files = () => Object.keys(disk).map(recordOf);
  const content = () => ({ path: '/T', files: files(), dirs: [], unreadable: [] });
  const service = {
    answer: vi.fn((): Promise<UploadRsp> => Promise.resolve({ check_key: 'k', file_id: 'temp' })),
    createDir: vi.fn((name: string) => Promise.resolve({ dir_key: `key of ${name}` })),
  };
  const engine = {
    lastUploadBlockSize: 4,
    jobs: {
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
      createUpload: (...args: unknown[]) => String(sending.push(args[3] as TransferCallback)),
      ...{ startEncrypt() {}, stopEncrypt() {}, startUpload() {}, stopUpload() {} },
    },
    calcFileMd5: () => Promise.resolve('md5'),
    lookUpFile: (path: string) => Promise.resolve(path).then(recordOf),
    lookUpFolder: () => Promise.resolve(content()),
    preUpload: (item: PreUploadItem) => asked.push(item) && service.answer(),
    deleteTempFile: (node: FileNode) => Promise.resolve(dropped.push(node.getId())),
    getProcessor: () => ({
      createDir: (_task: unknown, folder: FileNode) => service.createDir(folder.getName()),
      handleUploadDone() {},
    }),
  } as unknown as UploadEngine;

  const destDir = new FileNode({ dir_key: 'work', dir_name: 'Work' });
  new FileNode({ dir_key: 'main', dir_name: '全部' }).addNode(destDir);
  const taskOf = async (nodes: LocalFileNode[], replace = false) => {
    nodes[0]!.setCategory('disk');
    const options = { cancelQueue: new Set([]), rewriteQueue: new Set(replace ? nodes : []) };
    return (await buildTasks(engine, nodes, { destDir, options }))[0]!;
  };
  return {
    ...{ asked, sending, dropped, service },
    file: (replace?: boolean) => taskOf(buildFileList(files()), replace) as Promise<FileTask>,
    tree: async () => taskOf(await buildFileTree(content())),
    restore: async (record: unknown) => (await restoreUpload(structuredClone(record), engine))!,
    knowsAll: () => service.answer.mockResolvedValue({ file_exist: true }),
  };
}

function run<Task extends zvTask>(task: Task): Task {
  new zvTaskQueue().addTask(task);
  return task;
}

describe('a file', () => {
  it('is hashed again when it has changed in a pause, and its old part is dropped', async () => {
    const disk = { '/a': 'one' };
    const { file, asked, dropped } = world(disk);
    const task = run(await file());
    await reaches(task, 'process');
    task.pause();
    disk['/a'] = 'longer';
    task.start();
    await vi.waitFor(() => expect(asked[1]).toMatchObject({ file_sha: 'longer', file_size: 6 }));
    expect(dropped).toEqual(['temp']);
  });

  it('is done when its end arrives after a pause', async () => {
    const { file, sending } = world({ '/a': 'one' });
    const task = run(await file());
    await reaches(task, 'process');
    task.pause();
    await reaches(task, 'pause');
    sending[0]!({ type: 'done', data: {} });
    await reaches(task, 'done');
  });

  it('has its unfinished part dropped once when it is cancelled', async () => {
    const { file, dropped } = world({ '/a': 'one' });
    const task = run(await file());
    await reaches(task, 'process');
    task.destroy();
    await reaches(task, 'stop');
    task.destroy();
    expect(dropped).toEqual(['temp']);
  });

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

describe('a folder', () => {
  it('fails with a file that has vanished, sends the others, and only that one again', async () => {
    const disk: Record<string, string> = { '/T/a': 'a', '/T/in/b': 'b', '/T/in/c': 'c' };
    const { tree, asked, knowsAll, restore } = world(disk);
    knowsAll();
    const task = await tree();
    delete disk['/T/in/b'];
    await reaches(run(task), 'error');
    expect(asked.map((item) => item.filename).sort()).toEqual(['a', 'c']);

    disk['/T/in/b'] = 'b';
    const restored = run(await restore(task.toRecord()));
    restored.restart();
    await reaches(restored, 'done');
    expect(asked.slice(2)).toMatchObject([{ filename: 'b', pdir_key: 'key of in' }]);
  });

  it('repairs a destination that is gone, but not for ever', async () => {
    const { tree, service } = world({ '/T/a': 'a' });
    service.createDir.mockImplementation((name) =>
      name === 'T' ? Promise.reject(refusal(1019)) : Promise.resolve({ dir_key: 'again' }),
    );
    const task = run(await tree());
    await reaches(task, 'error');
    expect(service.createDir.mock.calls.flat()).toEqual(['T', 'Work', 'T']);
    expect(task.getFileNode().getPdirKey()).toBe('again');
  });

  it('recorded before its turn reads its local folder again', async () => {
    const { tree, asked, knowsAll, restore } = world({ '/T/a': 'a' });
    knowsAll();
    await reaches(run(await restore((await tree()).toRecord())), 'done');
    expect(asked).toMatchObject([
      { filename: 'a', pdir_key: 'key of T', file_exist_option: undefined },
    ]);
  });
});

it('restores a group paused, and goes on with what the user chose', async () => {
  const { file, asked, knowsAll, restore } = world({ '/a': 'a' });
  knowsAll();
  const group = new BelongTask({ belongInfo: { name: 'safebox' } });
  group.addSubTask(await file(true));
  const record = group.toRecord();
  group.destroy();
  const restored = await restore({
    ...record,
    childTask_: [...record.childTask_, { fileNode_: 7 }],
  });
  expect(restored.getSubTasks().map((task) => task.getState())).toEqual(['pause']);
  restored.changeState('wait');
  await reaches(restored, 'done');
  expect(asked).toMatchObject([{ pdir_key: 'work', file_exist_option: 3 }]);
});

it.each([
  ['/edit/backup/17/a.txt', '/edit/backup/17'],
  ['/edit/backup/a.txt', undefined],
  ['/edit/backups/17/a.txt', undefined],
  ['/edit/backup/../17/a.txt', undefined],
  ['/home/backup/17/a.txt', undefined],
])('takes %s for a snapshot in %s', (path, folder) => {
  expect(snapshotFolderOf(path, '/edit/backup')).toBe(folder);
});
