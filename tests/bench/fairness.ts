/*
 * Measures the longest wait of one user while another copies, deletes or unpacks very many files.
 * The data is prepared with a service inside this process, which is closed before a separate
 * process takes over the same data folder and address. There `busy` signs in to the prepared
 * account and `other` registers anew. `measureWorks` then runs the jobs one after another while
 * `other` keeps asking, and the data folder is removed at the end.
 */
import { rmSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';
import { openSession, startTestService, type TestUser } from '../../service/testing';
import { forgedZip } from '../samples/archives';
import type { Figure } from './index';
import { longestWait } from './transfer/longestWait';
import { startOwnService } from './transfer/ownService';

const FILES = 100_000;
const LONGEST_WAIT = 200;
const ENTRIES = 60_000;

/** How long others wait while one account handles very many files, with the service in its own process. */
export const cases = {
  // The same 100,000 files lie in a single folder, or ten each in 10,000 folders.
  folder: () => measureTree(1),
  tree: () => measureTree(10_000),
  archives: measureArchive,
};

async function* measureTree(folders: number): AsyncGenerator<Figure> {
  const { dir_list, ...place } = await prepare(folders);
  yield* withService(place, async function* (user, other) {
    // The order matters: the copy needs the tree still in place, the deletion moves the tree to
    // the bin, and only then is there something to empty.
    yield* measureWorks(other, `${FILES} in ${folders}`, {
      copy: () => user.command('DiskDirFileBatchCopy', { dir_list, dst_pdir_key: user.mainFolder }),
      deletion: () => user.command('DiskDirFileBatchDelete', { dir_list }),
      'emptying the bin': () => user.command('DiskRecycleClear', {}),
    });
    const { file_total: left } = await user.command('DiskUserInfoGet', {});
    // Proves that the jobs did their work: with the tree gone, exactly the files of the copy must
    // remain.
    if (left !== FILES) throw new Error(`The copy should be left, but there are ${left} files`);
  });
}

async function* measureArchive(): AsyncGenerator<Figure> {
  const service = await startTestService();
  // 7919 has no common factor with 60,000, so each file number occurs once, but out of order: 0,
  // 7919, 15838 and so on. Twelve folders take 5,000 entries each.
  const entries = Array.from({ length: ENTRIES }, (_, number) => ({
    name: `folder ${number % 12}/文件 ${(number * 7919) % ENTRIES}.txt`,
    content: `${number}`,
  }));
  const { mainFolder } = await service.addUser('busy');
  const file_id = service.addFile(mainFolder, 'many.zip', forgedZip(entries)).key;
  const { dataFolder, address } = service;
  await service.close();
  yield* withService({ dataFolder, address }, (user, other) => {
    // An answer with a `task_id` means that the work goes on, so progress is asked for until the
    // status is 0. Without one there is nothing to wait for. Each question waits for the answer to
    // the one before.
    const finish = async ({ task_id }: { task_id?: string }) => {
      const ask = () =>
        user.command('FilePreviewCompressedFileProgressQuery', { file_id, task_id });
      while (task_id && (await ask()).decompress_status !== 0);
    };
    const oneFolder = { decompress_type: 1, cur_dir_file_path: '/folder 0' };
    const order = { src_file_id: file_id, dst_pdir_key: mainFolder, ...oneFolder };
    return measureWorks(other, `${ENTRIES} entries`, {
      listing: () => user.command('FilePreviewCompressedFileListGet', { file_id }).then(finish),
      'unpacking a twelfth': () =>
        user.command('FilePreviewCompressedFileDecompress', order).then(finish),
    });
  });
}

async function* withService(
  { dataFolder, address }: { dataFolder: string; address: string },
  use: (user: TestUser, other: TestUser) => AsyncIterable<Figure>,
): AsyncGenerator<Figure> {
  const service = await startOwnService(address, dataFolder);
  try {
    const user = await openSession(address, 'sign-in', 'busy');
    yield* use(user, await openSession(address, 'register', 'other'));
  } finally {
    // The service must have stopped before its data folder is deleted.
    await service.stop();
    rmSync(dataFolder, { recursive: true, force: true });
  }
}

async function* measureWorks(
  other: TestUser,
  amount: string,
  works: Record<string, () => Promise<unknown>>,
): AsyncGenerator<Figure> {
  // Three seconds without any job give the wait that the machine and the service cause by
  // themselves; it goes into the notes for comparison.
  const least = await longestWait(other, delay(3000));
  for (const [name, work] of Object.entries(works)) {
    const start = performance.now();
    // `work()` starts the job at once, and its promise tells `longestWait` how long to go on
    // asking.
    const figure = await longestWait(other, work());
    const seconds = ((performance.now() - start) / 1000).toFixed(1);
    yield {
      name: `others' longest wait, ms: ${name}, ${amount}`,
      figure,
      aim: LONGEST_WAIT,
      better: 'lower',
      note: `it took ${seconds} s; while nobody works ${least.toFixed(0)} ms`,
    };
  }
}

async function prepare(folders: number) {
  const service = await startTestService();
  const { store, dataFolder, address } = service;
  const user = await service.addUser('busy');
  const tree = store.folders.add(store.folders.byKey(user.mainFolder)!, 'tree');
  store.transaction(() => {
    for (let number = 0; number < folders; number += 1) {
      const { key } = store.folders.add(tree, `folder ${number}`);
      // `folders` must divide `FILES`. Three folders would get 33,334 files each, 100,002 in all,
      // and the count after the copy would fail.
      for (let file = 0; file < FILES / folders; file += 1) {
        service.addFile(key, `${number} ${file}.${file % 2 ? 'jpg' : 'txt'}`);
      }
    }
  });
  // The folder and the address must be free before the service in its own process starts on them.
  await service.close();
  return { dataFolder, address, dir_list: [{ dir_key: tree.key }] };
}
