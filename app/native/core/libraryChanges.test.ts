/*
 * Runs `DriveLists` on an in-memory cache against a test service and compares the library pages it
 * shows with the service's own answers. `startLists` joins the two: a question goes through the
 * test user's `command`, is noted if a whole list came back, may be held back, and arrives as
 * encoded bytes. The tests then change the drive behind the lists' back, let answers overtake one
 * another, or report changes that the service has not heard of.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { encodeAnswer, type LibNewPageListGetMsgReq } from '@protocol';
import { startTestService, type TestUser } from '@service/testing';
import type { CommandCaller } from './commandCaller';
import type { ListPage } from './database/listQuery';
import { cacheInMemory } from './database/testing';
import { DriveLists } from './driveLists';

const DOCUMENTS = 1;
const PICTURES = 2;
/**
 * `a.txt` fills three of the six places, so half of the rolls give it and names often meet in one
 * folder.
 */
const names = ['a.txt', 'a.txt', 'a.txt', 'b.txt', 'a.jpg', 'c.zip'];

/** A client's lists. `whole` learns by which marks they asked for a whole one; `arrival` holds answers back. */
function startLists(user: TestUser, whole: string[], arrival = () => Promise.resolve()) {
  const caller = {
    async callForBytes(name: 'LibNewPageListGet', request: LibNewPageListGetMsgReq) {
      const answer = await user.command(name, request);
      // What is noted is the mark that was sent, so the length of `whole` is the number of whole
      // lists that were fetched.
      if (!answer.only_changes) whole.push(request.change_mark!);
      // The service has answered by now. Holding `arrival` back delays the delivery alone, and the
      // answer still tells of the time before whatever happens meanwhile.
      await arrival();
      return Buffer.from(encodeAnswer(name, answer));
    },
  };
  return new DriveLists('own', caller as unknown as CommandCaller, cacheInMemory(), () => {});
}

it('keeps libraries as the service has them by what has changed alone, whoever changed it', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const user = await service.addUser('mira');
  const { store } = service;
  const whole: string[] = [];
  const lists = startLists(user, whole);

  // A fixed seed makes the rolls the same in each run, so a failure can be repeated. The state
  // stays between 1 and 0x7ffffffe, so the index is in range: the first state is 7 * 48271 =
  // 337897, whose share of the range is about 0.00016, which picks the first side. An empty list
  // would give undefined.
  let state = 7;
  const roll = <Side>(sides: readonly Side[]): Side => {
    state = (state * 48271) % 0x7fffffff;
    return sides[Math.floor((state / 0x7fffffff) * sides.length)]!;
  };
  const top = store.folders.byKey(user.mainFolder)!;
  const rowsOf = (table: string) =>
    store.database
      .prepare<[number], { key: string }>(
        `SELECT key FROM ${table} WHERE space = ? AND recycled IS NULL AND key != '${top.key}'`,
      )
      .all(top.space);
  // The main folder is left out by `rowsOf` and added here, so there is something to roll even
  // without other folders.
  const anyFolder = () => roll([user.mainFolder, ...rowsOf('folders').map(({ key }) => key)]);
  const anyFile = () => roll(rowsOf('files')).key;
  let serial = 0;
  const bring = () => {
    const name = roll(names);
    const folder = anyFolder();
    // A name that is taken in the folder gets the next number in front, such as `12 a.txt`.
    const isThere = store.files.inFolder(store.folders.byKey(folder)!.id, name);
    service.addFile(folder, isThere ? `${(serial += 1)} ${name}` : name, Buffer.from(`${serial}`));
  };
  const makeFolder = () =>
    user.command('DiskDirCreate', { pdir_key: anyFolder(), dir_name: `${(serial += 1)}` });
  // `bring` stands here three times among ten deeds, which makes up for the files that the
  // deletions take away.
  const deeds: (() => unknown)[] = [
    bring,
    bring,
    bring,
    makeFolder,
    () =>
      user.command('DiskFileRename', {
        file_id: anyFile(),
        filename: `${(serial += 1)}${roll(names)}`,
      }),
    () =>
      user.command('DiskDirFileBatchMove', {
        dir_list: rowsOf('folders')
          .slice(-1)
          .map(({ key }) => ({ dir_key: key })),
        file_list: [{ file_id: anyFile() }],
        dst_pdir_key: user.mainFolder,
      }),
    () => {
      const folder = store.folders.byKey(anyFolder())!;
      // The roll may give the main folder, which has no parent and is passed over. The others are
      // renamed in the store itself, without a command.
      if (folder.parent !== null) store.folders.rename(folder.id, `${(serial += 1)}`);
    },
    async () => {
      // The client hears of its own deed only after it has listed the library.
      const file_id = anyFile();
      // Looked up before the move, which changes the folder that the store would name.
      const pdir_key = store.folders.byId(store.files.byKey(file_id)!.folder!)!.key;
      const items = { dirs: [], files: [{ file_id, pdir_key }] };
      const dst_pdir_key = user.mainFolder;
      await user.command('DiskDirFileBatchMove', { file_list: [{ file_id }], dst_pdir_key });
      // The refresh already brings the move from the service. Reporting it again afterwards must
      // leave the list as it is.
      await lists.refresh({ list: lists.library(DOCUMENTS) });
      lists.moved(items, user.mainFolder);
    },
    () => user.command('DiskDirFileBatchDelete', { file_list: [{ file_id: anyFile() }] }),
    () =>
      user.command('DiskDirFileBatchDelete', {
        dir_list: rowsOf('folders')
          .slice(0, 1)
          .map(({ key }) => ({ dir_key: key })),
      }),
  ];
  for (let number = 0; number < 8; number += 1) await makeFolder();
  for (let number = 0; number < 30; number += 1) bring();
  for (let round = 0; round < 60; round += 1) {
    await roll(deeds)();
    // Deleting a folder can take several files at once. One new file is enough to keep `anyFile`
    // from rolling over an empty list in the next round.
    if (rowsOf('files').length < 10) bring();
    if (rowsOf('folders').length < 5) await makeFolder();
    for (const lib_id of [DOCUMENTS, PICTURES]) {
      let last: ListPage | undefined;
      const request = { start: 0, count: 1000, sortField: 2, sortReverse: true };
      await lists.read({ list: lists.library(lib_id), request }, (page) => (last = page));
      // Asked past `caller` and without a mark: it gives the whole list to compare with and leaves
      // no trace in `whole`.
      const { FileItem_items: items } = await user.command('LibNewPageListGet', {
        lib_id,
        sort_type: 2,
      });
      expect(last!.files.map((text) => JSON.parse(text) as unknown)).toEqual(items);
    }
  }
  // Only the first question for each needed the whole list.
  expect(whole).toEqual(['', '']);
});

it('keeps the newer of two answers, whichever comes first', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const user = await service.addUser('mira');
  let arrival = Promise.resolve();
  const lists = startLists(user, [], () => arrival);
  const query = { list: lists.library(DOCUMENTS) };
  const namesIn = ({ files }: ListPage) => files.map((file) => JSON.parse(file).filename as string);
  // The first pass asks with no list kept yet, the second when one is there that the answer has to
  // be merged into.
  for (const isKnown of [false, true]) {
    if (isKnown) await lists.refresh(query);
    const { key } = service.addFile(user.mainFolder, `old ${isKnown}.txt`);
    let arrive = () => {};
    arrival = new Promise((resolve) => (arrive = resolve));
    // Set up after the refresh above, so the first recorded result belongs to the late question.
    const asked = vi.spyOn(user, 'command');
    const late = lists.refresh(query);
    // The service must have answered with the old name before the file is renamed, or the late
    // answer would not be an outdated one.
    await expect.poll(() => asked.mock.settledResults[0]?.type).toBe('fulfilled');
    // The late question already waits for the earlier promise, so this lets just the next one
    // through.
    arrival = Promise.resolve();
    await user.command('DiskFileRename', { file_id: key, filename: `new ${isKnown}.txt` });
    await lists.refresh(query);
    arrive();
    expect(namesIn(await late)).toContain(`new ${isKnown}.txt`);
    asked.mockRestore();
  }
});

it('shows its own changes before the service is asked, whatever that says of the time before them', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const user = await service.addUser('mira');
  const lists = startLists(user, []);
  const list = lists.library(DOCUMENTS);
  const request = { start: 0, count: 9, sortField: 2, sortReverse: true };
  const files = ['a', 'b', 'c'].map((name) => {
    const { key: file_id } = service.addFile(user.mainFolder, `${name}.txt`);
    return { file_id, pdir_key: user.mainFolder };
  });
  const shown = async () => {
    const pages: string[] = [];
    await lists.read({ list, request }, (page) => {
      pages.push(page.files.map((file) => JSON.parse(file).filename as string).join(' '));
    });
    return pages;
  };
  // Fills the cache; without a kept list there would be nothing to show before the service
  // answers.
  await shown();
  const [a, b, c] = files;
  lists.renamed({ dirs: [], files: [{ ...a, filename: 'z.txt' }] });
  // Moving takes nothing out of a library, so `a` (now `z.txt`) and `b` stay, while `c` goes with
  // `removed`: `b.txt z.txt` is left.
  lists.moved({ dirs: [], files: [a!, b!] }, 'elsewhere');
  lists.removed({ dirs: [], files: [c!] });
  expect((await shown())[0]).toBe('b.txt z.txt');
  // The service knows nothing of all that.
  expect(await shown()).toEqual(['a.txt b.txt c.txt', 'a.txt b.txt c.txt']);
});
