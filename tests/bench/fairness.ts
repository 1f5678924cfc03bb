import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { loadavg } from 'node:os';
import { openSession, startTestService, type TestUser } from '../../service/testing';
import type { Figure } from './index';

const FILES = 100_000;
const LONGEST_WAIT = 200;

/** How long others wait while one account changes 100,000 files, with the service in its own process. */
export async function measure(): Promise<Figure[]> {
  return [...(await measureTree(1)), ...(await measureTree(10_000))];
}

async function measureTree(folders: number): Promise<Figure[]> {
  const { dataFolder, address, dir_list } = await prepare(folders);
  const program = spawn(process.execPath, ['--import', 'tsx', 'service/index.ts'], {
    env: { ...process.env, ZYVO_SERVICE: address, ZYVO_SERVICE_DATA: dataFolder },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  try {
    await once(program.stdout, 'data', { signal: AbortSignal.timeout(60_000) });
    const user = await openSession(address, 'sign-in', 'busy');
    const other = await openSession(address, 'register', 'other');
    const works = {
      copy: () => user.command('DiskDirFileBatchCopy', { dir_list, dst_pdir_key: user.mainFolder }),
      deletion: () => user.command('DiskDirFileBatchDelete', { dir_list }),
      'emptying the bin': () => user.command('DiskRecycleClear', {}),
    };
    const figures: Figure[] = [];
    for (const [name, work] of Object.entries(works)) {
      const start = performance.now();
      const figure = await longestWait(other, work());
      const seconds = ((performance.now() - start) / 1000).toFixed(1);
      figures.push({
        name: `others' longest wait, ms: ${name}, ${FILES} in ${folders}`,
        figure,
        aim: LONGEST_WAIT,
        better: 'lower',
        note: `it took ${seconds} s, load ${loadavg()[0].toFixed(0)}`,
      });
    }
    const { file_total: left } = await user.command('DiskUserInfoGet', {});
    if (left !== FILES) throw new Error(`The copy should be left, but there are ${left} files`);
    return figures;
  } finally {
    if (program.kill()) await once(program, 'exit');
    rmSync(dataFolder, { recursive: true, force: true });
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
      for (let file = 0; file < FILES / folders; file += 1) {
        service.addFile(key, `${number} ${file}.${file % 2 ? 'jpg' : 'txt'}`);
      }
    }
  });
  await service.close();
  return { dataFolder, address, dir_list: [{ dir_key: tree.key }] };
}

/** The other keeps making folders, each of which has to be committed, until the work is done. */
async function longestWait(other: TestUser, work: Promise<unknown>): Promise<number> {
  let isDone = false;
  let longest = 0;
  const keepAsking = async () => {
    while (!isDone) {
      const start = performance.now();
      await other.command('DiskDirCreate', { pdir_key: other.mainFolder, dir_name: `${start}` });
      longest = Math.max(longest, performance.now() - start);
    }
  };
  await Promise.all([work.finally(() => (isDone = true)), keepAsking()]);
  return longest;
}
