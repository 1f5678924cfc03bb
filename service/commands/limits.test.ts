/*
 * Checks the limits on copied items, items in a space or folder, and storage, by sending commands
 * to a test service. The service is shared by all tests, while each test gets a new user and so a
 * drive of its own. Limits too high to reach by commands are approached by writing to the database
 * or by replacing a method of the store, and such replacements are undone when the test finishes.
 */
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { resultCodes } from '@protocol';
import { startTestService, type TestService, type TestUser } from '../testing';
import { MOST_COPIED_ITEMS, MOST_ITEMS_IN_FOLDER, MOST_ITEMS_IN_SPACE } from './limits';

let service: TestService;
let user: TestUser;
let users = 0;

beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.remove());
beforeEach(async () => {
  // The running number keeps the names distinct, as earlier users stay in the shared service.
  user = await service.addUser(`user${(users += 1)}`);
});

const drive = () => service.store.spaces.driveOf(user.tickets.uin);
const refusedWith = (ret: number) => ({ ret });

async function makeFolder(name: string, parent = user.mainFolder): Promise<string> {
  return (await user.command('DiskDirCreate', { pdir_key: parent, dir_name: name })).dir_key!;
}

function copyFolder(dir_key: string) {
  const request = { dir_list: [{ dir_key }], dst_pdir_key: user.mainFolder };
  return user.command('DiskDirFileBatchCopy', request);
}

it('copies a file once, however often it is named', async () => {
  const { key } = service.addFile(user.mainFolder, 'a.txt');
  const answer = await user.command('DiskDirFileBatchCopy', {
    file_list: Array.from({ length: 3000 }, () => ({ file_id: key })),
    dst_pdir_key: user.mainFolder,
  });
  // Each of the 3000 entries reports success, yet the drive holds just the original and one copy.
  expect(answer.file_list!.filter(({ retcode }) => retcode === 0)).toHaveLength(3000);
  expect(drive().items).toBe(2);
});

it('refuses a copy that would make too many items', async () => {
  const key = await makeFolder('many');
  const { id, space } = service.store.folders.byKey(key)!;
  // Fills the folder with one statement, as a command for each item would take far too long.
  // Together with the folder itself, the copy would come to one item more than MOST_COPIED_ITEMS.
  service.store.database
    .prepare(
      `WITH RECURSIVE numbers (n) AS (VALUES (1) UNION ALL SELECT n + 1 FROM numbers WHERE n < ?)
       INSERT INTO folders (key, space, parent, name, name_order, created, modified)
       SELECT n, ?, ?, n, '', 0, 0 FROM numbers`,
    )
    .run(MOST_COPIED_ITEMS, space, id);
  await expect(copyFolder(key)).rejects.toMatchObject(refusedWith(resultCodes.tooManyItems));
}, 60_000);

it('takes no more items than a space may hold, until some are gone for good', async () => {
  const dir_key = await makeFolder('outer');
  await makeFolder('inner', dir_key);
  // Leaves room for exactly one item. The copy needs two, for the outer and the inner folder, and
  // is refused; a single new folder still fits and takes the last place.
  service.store.database
    .prepare('UPDATE spaces SET items = ? WHERE id = ?')
    .run(MOST_ITEMS_IN_SPACE - 1, drive().id);
  const tooMany = refusedWith(resultCodes.tooManyItems);
  await expect(copyFolder(dir_key)).rejects.toMatchObject(tooMany);
  await makeFolder('last');
  await expect(makeFolder('more')).rejects.toMatchObject(tooMany);
  const upload = { pdir_key: user.mainFolder, filename: 'empty' };
  // An upload without content needs a place as well.
  await expect(user.command('DiskFileUpload', upload)).rejects.toMatchObject(tooMany);

  await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key }] });
  // Deleted items still count while they lie in the recycle bin.
  await expect(makeFolder('more')).rejects.toMatchObject(tooMany);
  // Nobody waits until they are freed.
  const freeing = vi.spyOn(service.store.recycleBin, 'free').mockImplementation(function* () {});
  // The store is shared, so the method must be back before the next test.
  onTestFinished(() => freeing.mockRestore());
  // With `free` doing nothing, the room must come from the clearing itself. It gives back two
  // places, outer and inner, so two folders fit and the third is refused.
  await user.command('DiskRecycleClear', {});
  await makeFolder('more');
  await makeFolder('and more');
  await expect(makeFolder('too many')).rejects.toMatchObject(tooMany);
});

it('keeps the space of announced uploads for them', async () => {
  service.store.database
    .prepare('UPDATE accounts SET total_space = 1000 WHERE uin = ?')
    .run(user.tickets.uin);
  const file = { pdir_key: user.mainFolder, file_size: 600, file_sha: 'a'.repeat(40) };
  const announce = (filename: string) => user.command('DiskFileUpload', { ...file, filename });
  const { file_id } = await announce('first');
  // Announcing the same file again reserves nothing more; otherwise 600 and 600 would already
  // exceed the 1000.
  await announce('first');
  // Another name needs its own 600, which makes 1200 of 1000. Once the first upload is dropped,
  // the same request passes.
  await expect(announce('second')).rejects.toMatchObject(refusedWith(resultCodes.noSpaceLeft));
  await user.command('DiskTempFileBatchDelete', { file_list: [{ file_id }] });
  await announce('second');
});

it('restores nothing into a folder that is full', async () => {
  const file_id = service.addFile(user.mainFolder, 'a.txt').key;
  await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id }] });
  service.store.database
    .prepare('UPDATE spaces SET items = ? WHERE id = ?')
    .run(MOST_ITEMS_IN_FOLDER + 1, drive().id);
  // Makes the folder look full without filling it.
  const count = vi.spyOn(service.store.files, 'count').mockReturnValue(MOST_ITEMS_IN_FOLDER);
  onTestFinished(() => count.mockRestore());
  const { file_list } = await user.command('DiskRecycleDirFileBatchRestore', {
    file_list: [{ recycle_file_id: file_id }],
  });
  // The command itself succeeds; the refusal stands in the entry of the item.
  expect(file_list).toMatchObject([{ retcode: resultCodes.tooManyItems }]);
});
