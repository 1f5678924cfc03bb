/*
 * Checks that long answers give way to other requests and still come out whole. The tests freeze
 * performance.now and move it forward by hand with the work done, so the results do not depend on
 * the speed of the machine. They then count how much work happens before the event loop moves on.
 * One shared service holds a folder with slightly more files than one part, and the spies are
 * taken off after each test.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, expect, it, vi } from 'vitest';
import { startTestService, type TestService, type TestUser } from '../testing';
import type { Actor } from './command';
import { PART_LENGTH, readInTurns } from './longAnswer';

/**
 * 1005 files do not fit into one part, so the answers have to cross the border between two.
 */
const many = PART_LENGTH + 5;

let service: TestService;
let user: TestUser;
let keys: string[];

beforeAll(async () => {
  service = await startTestService();
  user = await service.addUser('mira');
  const content = Buffer.from('picture');
  const first = service.addFile(user.mainFolder, '0.jpg', content);
  const { files, folders } = service.store;
  const folder = folders.byKey(user.mainFolder)!;
  // Index 0 stands for the file that was added first, and the other 1004 are copies of it, so the
  // keys match the files of the folder one to one.
  keys = service.store.transaction(() =>
    Array.from({ length: many }, (_, index) =>
      index ? files.copy(first, folder, `${index}.jpg`, first.uploader).key : first.key,
    ),
  );
});
afterEach(() => vi.restoreAllMocks());
afterAll(() => service.remove());

const selection = () => keys.map((file_id) => ({ file_id }));
const times = <Item>(item: Item) => new Array<Item>(many).fill(item);

/** Each check of a right seems to take a millisecond. Answers the most of them in one turn. */
function watchTurns(): () => number {
  let [clock, inTurn, most] = [performance.now(), 0, 0];
  const { spaces } = service.store;
  const byId = spaces.byId.bind(spaces);
  vi.spyOn(performance, 'now').mockImplementation(() => clock);
  vi.spyOn(spaces, 'byId').mockImplementation((id) => {
    // The first check of a turn schedules the reset. It runs only when the event loop gets on, so
    // checks made without giving way add up.
    if (inTurn === 0) setImmediate(() => (inTurn = 0));
    clock += 1;
    inTurn += 1;
    most = Math.max(most, inTurn);
    return byId(id);
  });
  return () => most;
}

it.each([
  ['records', () => user.command('DiskFileBatchQuery', { file_list: selection() })],
  ['addresses', () => user.command('DiskFileBatchDownload', { file_list: selection() })],
  ['sizes', () => user.command('LibGetDirDetail', { dir_list: times(user.mainFolder) })],
  [
    'listings',
    () =>
      user.command('DiskDirBatchList', { dir_list: times({ dir_key: user.mainFolder, count: 1 }) }),
  ],
])('lets others have their turns while it gives the %s of a selection', async (_, ask) => {
  const mostInTurn = watchTurns();
  expect(Object.values(await ask()).flat()).toHaveLength(many);
  // A hundred checks would be 100 milliseconds of the mocked clock without a pause.
  expect(mostInTurn()).toBeLessThan(100);
});

it('lets others have their turns however many long readings there are', async () => {
  // Twenty readings of 5 steps make 100 steps. Each step costs 20 milliseconds of the mocked
  // clock, and no more than one may run between two turns, so the readings must share a turn
  // instead of having one slice each.
  let [clock, steps, most, isDone] = [performance.now(), 0, 0, false];
  vi.spyOn(performance, 'now').mockImplementation(() => clock);
  const read = () =>
    readInTurns({ store: service.store } as Actor, function* () {
      for (let step = 0; step < 5; step += 1) {
        clock += 20;
        steps += 1;
        yield;
      }
    });
  const readings = Promise.all(Array.from({ length: 20 }, read)).then(() => (isDone = true));
  while (!isDone) {
    const before = steps;
    await nextTurn();
    most = Math.max(most, steps - before);
  }
  await readings;
  expect([steps, most]).toEqual([100, 1]);
});

it('lets others have their turns while it packs a selection', async () => {
  const mostInTurn = watchTurns();
  const request = { pdir_list: [{ file_list: selection() }] };
  const offer = await user.command('DiskFilePackageDownload', request);
  const headers = { cookie: `${offer.cookie_name}=${offer.cookie_value}` };
  const archive = await (await fetch(offer.download_url!, { headers })).text();
  // The file names hold only numbers, so each match is the content of one packed file.
  expect(archive.match(/picture/g)).toHaveLength(many);
  expect(mostInTurn()).toBeLessThan(100);
}, 60_000);

it('lets others have their turns while it searches texts', async () => {
  const reader = await service.addUser('noah');
  // Fifty hits against a bound of 30 checks force the search to pause at least once.
  for (let number = 0; number < 50; number += 1) {
    const { sha } = service.addFile(reader.mainFolder, `${number}.txt`);
    service.store.search.saveText(sha, 'a word');
  }
  const mostInTurn = watchTurns();
  const answer = await reader.command('FileSearchbyKeyWord', { keyword: 'word', type: 10 });
  expect(answer.search_result_list).toHaveLength(50);
  expect(mostInTurn()).toBeLessThan(30);
});

it('gives a long page of a library, and then the rest', async () => {
  // The first page asks for 1003 entries, more than one part, and leaves 2 for the second request,
  // which goes on from the version that the first returned.
  const first = await user.command('LibNewPageListGet', { lib_id: 2, count: many - 2 });
  const local_version = first.server_version;
  const rest = await user.command('LibNewPageListGet', { lib_id: 2, local_version });
  expect([first.finish_flag, rest.finish_flag]).toEqual([false, true]);
  expect(rest.FileItem_items).toHaveLength(2);
  const listed = [...first.FileItem_items!, ...rest.FileItem_items!];
  expect(listed.map(({ file_id }) => file_id)).toEqual(keys);
});
