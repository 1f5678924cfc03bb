/*
 * Checks what a data folder keeps, frees or repairs when a service starts on it again. Most tests
 * prepare a state, close the service, change the folder behind its back and start another service
 * on it. `restart` replaces the shared `service`, so a store taken from it earlier belongs to a
 * closed one and has to be fetched anew. The last group goes further: it gives the database a
 * version from the future and looks at whether the form kept before that update may be taken back.
 */
import { createHash } from 'node:crypto';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import Sqlite from 'better-sqlite3';
import sharp from 'sharp';
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { resultCodes } from '@protocol';
import { startPastDays } from './contents/pastDays';
import { addGroup } from './groups/testing';
import type { ServiceCore } from './part';
import { Unreadable } from './readers';
import type { Steps } from './store/commits';
import { openDatabase } from './store/database';
import { readDetails, type DriveFile } from './store/files';
import { keepFormerForm } from './store/formerForm';
import { NewerDatabase } from './store/migrations';
import { RecycleBin } from './store/recycleBin';
import { startTestService, type TestService, type TestUser } from './testing';
import { BlobStore } from './transfer/blobStore';
import { lacksDiskRoom } from './transfer/diskRoom';

const day = 24 * 60 * 60 * 1000;

let service: TestService;
let user: TestUser;

beforeEach(async () => {
  service = await startTestService({ log: () => {} });
  user = await service.addUser('mira');
});
afterEach(() => service.remove());

async function restart({
  daysAhead = 0,
  restBeforeReading = Infinity,
  meanwhile = (): unknown => undefined,
  log = console.error,
}): Promise<void> {
  // Closing comes first, so that `meanwhile` has the database file to itself. It may read the
  // file, change it or raise its version before the next service opens it.
  await service.close();
  meanwhile();
  const now = () => Date.now() + daysAhead * day;
  const { dataFolder } = service;
  service = await startTestService({ dataFolder, restBeforeReading, now, log });
  // Behind what the tidying of the start does first.
  await service.store.commits.run(() => {});
}

/** A bin so large that freeing it lasts until then. */
function freeBinUntil(isFreed: () => boolean): void {
  // The real method is taken before the spy replaces it; otherwise the generator below would call
  // itself.
  const tidy = Object.getOwnPropertyDescriptor(RecycleBin.prototype, 'tidy')!.value as () => Steps;
  const tidying = vi.spyOn(RecycleBin.prototype, 'tidy').mockImplementation(function* (
    this: RecycleBin,
  ) {
    // The empty steps let other commits in between for as long as the test wants; after that the
    // real tidying runs.
    while (!isFreed()) yield;
    yield* tidy.call(this);
  });
  onTestFinished(() => tidying.mockRestore());
}

/** Answers whether its content lies on the disk. */
async function clearWithoutFreeing(): Promise<() => boolean> {
  const { key, sha } = service.addFile(user.mainFolder, 'a.txt', Buffer.from('a'));
  await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id: key }] });
  // The state is set in the table and not by a command, so the bin counts as cleared while the
  // content still lies on the disk.
  service.store.database.exec("UPDATE recycle_bin SET state = 'cleared'");
  // The path is worked out now, so the answer still holds after a restart has replaced `service`.
  const path = service.contentPath(sha);
  return () => existsSync(path);
}

it('lets people in while a large bin is still being freed, and then frees the disk', async () => {
  const takesRoom = await clearWithoutFreeing();
  let isFreed = false;
  freeBinUntil(() => isFreed);
  await restart({});
  await service.signInUser('mira');
  expect(takesRoom()).toBe(true);
  isFreed = true;
  await expect.poll(takesRoom).toBe(false);
});

it('frees the disk at once where it lacked room, but of nothing that somebody still has', async () => {
  // Called for its effect and not for its answer: no disk has endless room, and what is cleared
  // after such a lack is freed at once.
  lacksDiskRoom(service.dataFolder, Infinity);
  const group = await addGroup(service, 'trip', user, []);
  const add = (content: string, folder = user.mainFolder) =>
    service.addFile(folder, `${content}.txt`, Buffer.from(content));
  const takesRoom = ({ sha }: DriveFile) => existsSync(service.contentPath(sha));
  const cleared = ['gone', 'held'].map((content) => add(content));
  // "held" is added to both the user's folder and the group's, and equal bytes have one digest and
  // thus one content. Clearing the user's copy must leave it there for the group.
  const shared = ['gone from the group', 'held'].map((content) => add(content, group.key));
  const file_list = cleared.map(({ key }) => ({ file_id: key }));
  await user.command('DiskDirFileBatchDelete', { file_list });
  await user.command('DiskRecycleDirFileClear', { file_list });
  await expect.poll(() => cleared.map(takesRoom)).toEqual([false, true]);
  await user.command('ShareDirDirFileBatchDelete', {
    owner: group.owner,
    file_list: [{ file_id: shared[0].key }],
  });
  await expect.poll(() => shared.map(takesRoom)).toEqual([false, true]);

  // Bound before the spy is set, since the mocked clock would otherwise call itself.
  const now = performance.now.bind(performance);
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + 2 * day);
  onTestFinished(() => clock.mockRestore());
  const waitsForTheHour = await clearWithoutFreeing();
  // Even with this freeing run to its end, the content stays: two days on, the lack of room no
  // longer counts.
  const { commits, recycleBin, spaces } = service.store;
  await commits.inSlices(recycleBin.free(spaces.driveOf(user.tickets.uin).id));
  expect(waitsForTheHour()).toBe(true);
});

it('leaves a drive to its owner alone that others could read', async () => {
  const { dataFolder } = service;
  const paths = () => [
    dataFolder,
    ...readdirSync(dataFolder).map((name) => join(dataFolder, name)),
  ];
  // 0o077 covers what the group and others may do: 0o755 leaves 0o055 and is listed, 0o700 leaves
  // 0 and is not.
  const open = () => paths().filter((path) => statSync(path).mode & 0o077);
  service.addFile(user.mainFolder, 'a.txt', Buffer.from('secret'));
  await restart({ meanwhile: () => paths().forEach((path) => chmodSync(path, 0o755)) });
  // Makes sure that the write-ahead log and the contents are among the paths looked at; otherwise
  // the empty list below would prove little.
  expect(readdirSync(dataFolder)).toEqual(expect.arrayContaining(['drive.db-wal', 'blobs']));
  expect(open()).toEqual([]);
});

it('keeps the recycle bin and the sign-ins over starts with a wrong date', async () => {
  const { key } = service.addFile(user.mainFolder, 'a.txt');
  await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id: key }] });
  // The date leaps a year ahead, stays wrong for a day and comes back. Neither that nor 20 days
  // that really pass may cost the file or the sign-in.
  for (const daysAhead of [365, 366, 0, 20]) await restart({ daysAhead });
  const { recycleBin, spaces, tickets } = service.store;
  const drive = spaces.driveOf(user.tickets.uin).id;
  expect([...recycleBin.listFiles(drive)]).toMatchObject([{ key }]);
  expect(tickets.find('refresh', user.tickets.refresh_ticket)).toBeDefined();
  // Only after these two starts, a week apart, must the deleted file be gone.
  for (const daysAhead of [40, 47]) await restart({ daysAhead });
  await expect.poll(() => service.store.files.byKey(key)).toBeUndefined();
});

it('starts although something deleted cannot be cleared away', async () => {
  const { key } = service.addFile(user.mainFolder, 'a.txt');
  await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id: key }] });
  const log = vi.fn();
  await restart({
    log,
    meanwhile() {
      const database = openDatabase(join(service.dataFolder, 'drive.db'));
      // Marking the bin as cleared makes the next start try to delete the file, and the trigger
      // aborts that. Its message is what the log is searched for.
      database.exec(`UPDATE recycle_bin SET state = 'cleared';
        CREATE TRIGGER stuck BEFORE DELETE ON files BEGIN SELECT raise(ABORT, 'stuck'); END`);
      database.close();
    },
  });
  await service.signInUser('mira');
  expect(log).toHaveBeenCalledWith(expect.stringContaining('stuck'));
});

it('clears up what a crash has left: stray contents and half a key', async () => {
  const kept = service.contentPath(
    service.addFile(user.mainFolder, 'kept', Buffer.from('kept')).sha,
  );
  // Forty hex digits have the form of a SHA-1 digest, but no file in the store has this one.
  const stray = service.contentPath('f'.repeat(40));
  const key = join(service.dataFolder, 'download.key');
  mkdirSync(dirname(stray), { recursive: true });
  writeFileSync(stray, 'stray');
  // An empty file is what remains of a key whose writing was cut short. A whole one has 32 bytes.
  writeFileSync(key, '');
  await restart({});
  // The stray content need not be gone before this second start.
  await restart({});
  expect([existsSync(kept), existsSync(stray)]).toEqual([true, false]);
  expect(readFileSync(key)).toHaveLength(32);
});

it("leaves nothing of a purged document's text in the database", async () => {
  const text = 'a secret word '.repeat(5000);
  const { key } = service.addFile(user.mainFolder, 'a.txt', Buffer.from(text));
  const search = () => user.command('FileSearchbyKeyWord', { keyword: 'secret', type: 10 });
  // Waits until the search finds the text. Without this, the last check would also pass for a text
  // that had never reached the database.
  await expect.poll(search, { timeout: 15_000 }).toMatchObject({ search_result_list: [{}] });
  await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id: key }] });
  await user.command('DiskRecycleClear', {});
  await expect.poll(() => service.store.files.byKey(key)).toBeUndefined();
  let stored = '';
  await restart({
    // Read while no service runs: closing the last connection moves the write-ahead log into this
    // file. As latin1 every byte becomes one character, so the words would be found among binary
    // data too.
    meanwhile: () => (stored = readFileSync(join(service.dataFolder, 'drive.db'), 'latin1')),
  });
  expect(stored.includes('secret word')).toBe(false);
});

it('lists no empty file whose content could not be written', async () => {
  // A folder lies where the content of no bytes would be written, so writing it must fail. The
  // upload then has to leave no file in the list.
  mkdirSync(service.contentPath(createHash('sha1').digest('hex')), { recursive: true });
  const upload = user.command('DiskFileUpload', { pdir_key: user.mainFolder, filename: 'empty' });
  await expect(upload).rejects.toMatchObject({ ret: resultCodes.serviceFault });
  expect((await user.command('DiskUserInfoGet', {})).file_total).toBe(0);
});

it('gives pictures of former times the day on which they were taken, which is no work to lose', async () => {
  const photo = sharp({ create: { width: 4, height: 3, channels: 3, background: 'teal' } });
  const exif = { IFD2: { DateTimeOriginal: '2012:03:04 05:06:07' } };
  const taken = await photo.clone().withExif(exif).jpeg().toBuffer();
  // Both are named .jpg, but only the first carries a date; the PNG has none to find.
  const keys = [taken, await photo.png().toBuffer()].map(
    (content, index) => service.addFile(user.mainFolder, `${index}.jpg`, content).key,
  );
  const database = join(service.dataFolder, 'drive.db');
  await restart({
    meanwhile() {
      const older = openDatabase(database);
      keepFormerForm(older);
      // Puts every stored content on the list of pictures whose day is still to be read.
      older.exec('INSERT INTO undated SELECT sha FROM files');
      older.close();
    },
  });
  // Stands for a machine so busy that readings run out of time. Such a failure must not take a
  // picture off the list, or the next start would no longer find its day.
  const read = vi.fn().mockRejectedValue(new Unreadable('Reading it takes too much time', true));
  const blobs = new BlobStore(join(service.dataFolder, 'blobs'));
  const core = { store: service.store, blobs, readers: { read } } as unknown as ServiceCore;
  const onBusyMachine = startPastDays(core, 0);
  await expect.poll(() => read.mock.calls.length).toBe(2);
  await onBusyMachine.close!();

  await restart({ restBeforeReading: 0 });
  const { files, libraries } = service.store;
  await expect.poll(() => libraries.undated(1), { timeout: 30_000 }).toEqual([]);
  // Months count from 0, so 2 is March. The picture without a date leaves the list too, but gains
  // no `take_time`.
  expect(keys.map((key) => readDetails(files.byKey(key)!))).toEqual([
    { take_time: new Date(2012, 2, 4, 5, 6, 7).getTime() },
    {},
  ]);
  // The former database is still there, so dating pictures did not count as work that going back
  // would lose.
  expect(existsSync(`${database}.former`)).toBe(true);
});

describe('after a newer service has brought the database up to date', () => {
  const path = () => join(service.dataFolder, 'drive.db');
  /** What counts as stored when the former service begins. */
  let stored: string[];

  // Goes through an update and back. The first restart keeps the former form, then `work` happens
  // in the running service, and then the file is made to look newer. Opening it has to bring the
  // former form back or throw `NewerDatabase`, which rejects this call.
  async function updateAndGoBack(work: () => unknown = () => undefined): Promise<void> {
    await restart({
      meanwhile() {
        const older = openDatabase(path());
        keepFormerForm(older);
        older.close();
      },
    });
    user = await service.signInUser('mira');
    await work();
    await restart({
      meanwhile() {
        const newer = new Sqlite(path());
        // Version 999 is beyond what this service knows, and without its notes table the file
        // could not pass for the former form.
        newer.exec('DROP TABLE notes; PRAGMA user_version = 999');
        newer.close();
        const former = openDatabase(path());
        // Listed before the service starts, so nothing that its start clears away can hide a wrong
        // entry.
        stored = former.prepare<[], string>('SELECT sha FROM contents').pluck().all();
        former.close();
      },
    });
  }

  it('takes the former form back, with all that is in it and those who have signed in since', async () => {
    const { key } = service.addFile(user.mainFolder, 'a.txt');
    const { tasks } = service.store;
    const ended = tasks.add({ kind: 'unpack', uin: user.tickets.uin, caller: '', input: '' });
    tasks.setStatus(ended, 'done');
    // Dates the task to 1970, so that the next service forgets it as long ended. Its removal must
    // not stand in the way of going back.
    service.store.database.exec('UPDATE tasks SET created = 0');
    await updateAndGoBack(async () => {
      await user.command('DiskUserInfoGet', {});
      await expect.poll(() => service.store.tasks.byId(ended)).toBeUndefined();
    });
    expect(service.store.files.byKey(key)).toBeDefined();
    // `user` signed in anew after the former form was kept, so this ticket has to be carried over
    // into it.
    expect(service.store.tickets.find('refresh', user.tickets.refresh_ticket)).toBeDefined();
    // Needs the notes, whose table the newer form had dropped.
    await (await service.signInUser('mira')).command('NoteGroupList', {});
  });

  it('counts no content as stored that has been removed meanwhile', async () => {
    const { sha } = service.addFile(user.mainFolder, 'a.txt', Buffer.from('a'));
    const unused = 'b'.repeat(40);
    // No file has this content, so the service removes it after the former form was kept with it.
    // Going back must not list it again, as its bytes are no longer there.
    service.store.uploads.addContent(unused, 1, '');
    await updateAndGoBack(() =>
      expect.poll(() => service.store.uploads.isKnownContent(unused)).toBe(false),
    );
    expect(stored).toEqual([sha]);
  });

  it('takes it back also when a large bin is looked at and freed meanwhile', async () => {
    const takesRoom = await clearWithoutFreeing();
    // Turns the cleared bin into one that is still kept but expired long ago, so the list is asked
    // for while its files are due to go.
    service.store.database.exec("UPDATE recycle_bin SET state = 'kept', expires = 0");
    let isFreed = false;
    freeBinUntil(() => isFreed);
    await updateAndGoBack(async () => {
      await user.command('DiskRecycleList', {});
      isFreed = true;
      return expect.poll(takesRoom).toBe(false);
    });
    expect(stored).toEqual([]);
  });

  it('takes it back also when a task is forgotten that had ended days before', async () => {
    const { database } = service.store;
    // Adds one finished task from 1970 for each account, without passing through the service.
    database.exec(
      `INSERT INTO tasks (kind, uin, caller, input, status, created)
         SELECT 'save-share', uin, '{}', '{}', 'done', 0 FROM accounts`,
    );
    // Goes through `service` at each call, because the restart has put another in its place.
    const count = () => service.store.database.prepare('SELECT count(*) FROM tasks').pluck().get();
    await updateAndGoBack(() => expect.poll(count).toBe(0));
  });

  it('refuses it once there is work that would be lost', async () => {
    // A folder made after the former form was kept exists only in the newer one and would be lost.
    const create = () =>
      user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name: 'new' });
    await expect(updateAndGoBack(create)).rejects.toThrow(NewerDatabase);
    // The refusal leaves the file as it was, with its newer version, for a service that can read
    // it.
    expect(new Sqlite(path()).pragma('user_version', { simple: true })).toBe(999);
  });
});
