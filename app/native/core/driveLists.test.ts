import { beforeEach, expect, it } from 'vitest';
import { encodeAnswer, type FileItem } from '../../../protocol';
import type { CommandCaller } from './commandCaller';
import { DriveCache, type ListPage } from './database/driveCache';
import type { DriveCacheLink } from './database/driveCacheLink';
import { DriveLists, LOCAL, SERVER } from './driveLists';

const FOLDER = 'f';

/** What the service holds, how often it was asked, and what happens before its answer arrives. */
let content: string[];
let asked: number;
let beforeArrival: () => void;
let now: number;
let lists: DriveLists;

const item = (name: string): FileItem => ({ file_id: name, pdir_key: FOLDER, filename: name });

beforeEach(() => {
  [content, asked, now, beforeArrival] = [['a', 'b', 'c', 'd'], 0, 0, () => {}];
  const cache = new DriveCache();
  cache.open('');
  const link = {
    async call(name: keyof DriveCache, ...args: unknown[]) {
      const result = (cache[name] as (...args: unknown[]) => unknown).apply(cache, args);
      cache.flush();
      return result;
    },
  };
  const caller = {
    async callForBytes() {
      asked += 1;
      const listing = { retcode: 0, dir_key: FOLDER, file_list: content.map(item) };
      beforeArrival();
      return Buffer.from(encodeAnswer('DiskDirBatchList', { dir_list: [listing] }));
    },
    call: async () => ({ items: [{ dir_key: FOLDER }] }),
  };
  lists = new DriveLists(
    caller as unknown as CommandCaller,
    link as unknown as DriveCacheLink,
    () => {},
    () => now,
  );
});

async function page(start: number, count = 2): Promise<[string, number][]> {
  const answers: [string, number][] = [];
  const request = { start, count, sortField: 2, sortReverse: true };
  const query = { list: lists.folder(FOLDER), request };
  const names = ({ files }: ListPage) => files.map((file) => JSON.parse(file).filename).join('');
  await lists.read(query, (answer, source) => answers.push([names(answer), source]));
  return answers;
}

it('asks again when its own change overtook the answer', async () => {
  beforeArrival = () => {
    beforeArrival = () => {};
    content = ['b', 'c', 'd'];
    lists.removed({ dirs: [], files: [item('a')] });
  };
  expect(await page(0)).toEqual([['bc', SERVER]]);
  expect(asked).toBe(2);
});

it('cuts all pages from one state of the list, until it is asked for anew', async () => {
  await page(0);
  content = ['0', 'a', 'b', 'c', 'd'];
  expect(await page(2)).toEqual([['cd', SERVER]]);
  expect(asked).toBe(1);
  expect(await page(0)).toEqual([
    ['ab', LOCAL],
    ['0a', SERVER],
  ]);
  expect(await page(2)).toEqual([['bc', SERVER]]);
});

it.each([
  { what: 'was changed in another way', change: () => lists.driveChanged() },
  { what: 'was listed long ago', change: () => (now += 3_600_000) },
])('asks for a later page anew when the drive $what', async ({ change }) => {
  await page(0);
  content = ['0', 'a', 'b', 'c', 'd'];
  change();
  expect((await page(2)).at(-1)).toEqual(['bc', SERVER]);
});

it('shows its own changes before the service is asked', async () => {
  await page(0);
  lists.renamed({ dirs: [], files: [{ ...item('a'), filename: 'z' }] });
  lists.added(FOLDER, { dirs: [], files: [item('bb')] });
  lists.moved({ dirs: [], files: [item('c')] }, 'elsewhere');
  expect((await page(0, 9))[0]).toEqual(['bbbdz', LOCAL]);
});
