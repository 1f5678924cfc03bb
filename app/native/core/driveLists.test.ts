/*
 * Tests `DriveLists` against a stubbed service and an in-memory cache. The service answers from
 * `content`, which a test changes to play a drive changed elsewhere, while `arrival` and
 * `beforeArrival` control when the full listing comes and what happens first. `page` collects the
 * answers of one read as pairs of joined file names and source, so the tests check both their
 * content and their order.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { encodeAnswer, type DiskDirBatchListMsgReq, type FileItem } from '@protocol';
import type { CommandCaller } from './commandCaller';
import { KeptEntries } from './database/keptEntries';
import type { DriveCacheLink } from './database/driveCacheLink';
import type { ListPage } from './database/listQuery';
import { cacheInMemory } from './database/testing';
import { DriveLists, LOCAL, SERVER } from './driveLists';

const FOLDER = 'f';

/** What the service holds, how often it was asked for all, and what happens before its answer arrives. */
let content: string[];
let asked: number;
let beforeArrival: () => void;
let arrival: Promise<void>;
/** The service was asked for one page alone. */
let pageAsked: () => void;
/**
 * The clock handed to `DriveLists`; it stands still unless a test moves it.
 */
let now: number;
let cache: DriveCacheLink;
let lists: DriveLists;

const item = (name: string): FileItem => ({ file_id: name, pdir_key: FOLDER, filename: name });

beforeEach(() => {
  [content, asked, now, beforeArrival] = [['a', 'b', 'c', 'd'], 0, 0, () => {}];
  [arrival, pageAsked] = [Promise.resolve(), () => {}];
  const caller = {
    async callForBytes() {
      asked += 1;
      const listing = { retcode: 0, dir_key: FOLDER, file_list: content.map(item) };
      // The listing is already built here, so a change made now is missing from the answer that
      // follows.
      beforeArrival();
      await arrival;
      return Buffer.from(encodeAnswer('DiskDirBatchList', { dir_list: [listing] }));
    },
    async call(name: string, { dir_list }: DiskDirBatchListMsgReq) {
      if (name === 'LibDirPathGet') return { items: [{ dir_key: FOLDER }] };
      // The delay lets the single page arrive before a full listing that waits for `pageAsked`.
      setTimeout(pageAsked, 10);
      const { start = 0, count = 0 } = dir_list![0];
      // Slices without sorting, so `content` must already be in name order to match what the cache
      // returns.
      const file_list = content.slice(start, start + count).map(item);
      return { dir_list: [{ retcode: 0, file_list, total_file_count: content.length }] };
    },
  };
  cache = cacheInMemory();
  lists = new DriveLists(
    'own',
    caller as unknown as CommandCaller,
    cache,
    () => {},
    () => now,
  );
});

async function page(start: number, count = 2): Promise<[string, number][]> {
  const answers: [string, number][] = [];
  // For names `sortReverse: true` means ascending order, see `orderOf`.
  const request = { start, count, sortField: 2, sortReverse: true };
  const query = { list: lists.folder(FOLDER), request };
  const names = ({ files }: ListPage) => files.map((file) => JSON.parse(file).filename).join('');
  await lists.read(query, (answer, source) => answers.push([names(answer), source]));
  return answers;
}

it('shows the first page of a long list while the rest is on its way, and the others then', async () => {
  // The full listing is held back until a page alone was asked for. The cache is still empty, so
  // that happens once the patience of 200 ms has run out.
  arrival = new Promise((resolve) => (pageAsked = resolve));
  // The second read finds the refresh that the first has just started and waits for it, hence one
  // request for both.
  const pages = await Promise.all([page(0), page(2)]);
  expect(pages).toEqual([
    [
      ['ab', LOCAL],
      ['ab', SERVER],
    ],
    [['cd', SERVER]],
  ]);
  expect(asked).toBe(1);
});

it('asks again when its own change overtook the answer', async () => {
  beforeArrival = () => {
    // Disarms itself first, so that the second request isn't overtaken as well.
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
  // Comes from the kept "abcd"; the service's new state would have given "bc".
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
  // Only the last answer counts, as the outdated cached page may be shown before it.
  expect((await page(2)).at(-1)).toEqual(['bc', SERVER]);
});

it('asks for a later page anew when the drive was changed while its list was being kept', async () => {
  const keep = cache.call.bind(cache);
  cache.call = (method, ...args) => {
    // `refresh` has already passed its check for changes and accepts the answer, but notes the
    // time in the map that `driveChanged` has just replaced. The list therefore doesn't count as
    // fresh.
    if (method === 'save') lists.driveChanged();
    return keep(method, ...args);
  };
  await page(0);
  cache.call = keep;
  content = ['0', 'a', 'b', 'c', 'd'];
  expect((await page(2)).at(-1)).toEqual(['bc', SERVER]);
});

it('shows its own changes before the service is asked', async () => {
  await page(0);
  lists.renamed({ dirs: [], files: [{ ...item('a'), filename: 'z' }] });
  lists.added(FOLDER, { dirs: [], files: [item('bb')] });
  lists.moved({ dirs: [], files: [item('c')] }, 'elsewhere');
  // a became z, bb came and c left, which gives b, bb, d, z. The service still holds a to d, so
  // only the first answer can show this.
  expect((await page(0, 9))[0]).toEqual(['bbbdz', LOCAL]);
});

it('writes a long list once for many changes', async () => {
  content = Array.from({ length: 100 }, (_, index) => String(index + 100));
  await page(0);
  // The spy still calls the real `keep`, so the lists are stored as usual.
  const written = vi.spyOn(KeptEntries, 'keep');
  for (const name of content) {
    lists.removed({ dirs: [], files: [item(name)] });
    lists.added(FOLDER, { dirs: [], files: [item(`${name}x`)] });
  }
  expect((await page(0))[0]).toEqual(['100x101x', LOCAL]);
  // With what the service answered then.
  expect(written.mock.calls.filter(([, , , entries]) => entries.places.length > 0)).toHaveLength(2);
});

it('shows the first page of a long list as it is now before all that has changed in it', async () => {
  // 6000 files are above the limit of 5000 from which a page alone is asked for even though the
  // cache answered in time.
  content = Array.from({ length: 6000 }, (_, index) => String(index + 1000));
  await page(0);
  content = ['0', ...content];
  arrival = new Promise((resolve) => (pageAsked = resolve));
  // First the remembered page, then the one the service cut alone, and last the one from the full
  // listing, released by that single request.
  expect(await page(0)).toEqual([
    ['10001001', LOCAL],
    ['01000', SERVER],
    ['01000', SERVER],
  ]);
});
