/*
 * Runs the saving of a link into a guest's folder from end to end: an owner and a guest give
 * commands to a test service, and the tests then look into its store. Some cases close the service
 * in the middle and start another on the same data folder, to see the task go on from its stored
 * state. Others change the link or the copies between two asks, or from within a save through
 * `startWatched`. Asking for progress marks a finished task as heard, so it matters whether a test
 * waits with `endOfSave` or polls the store.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, it, onTestFinished, vi } from 'vitest';
import { resultCodes } from '@protocol';
import { DEEPEST_FOLDER } from '../commands/limits';
import type { ServiceCore } from '../part';
import { SLICE_TIME } from '../store/waitingWorks';
import { startTestService, type TestService, type TestUser } from '../testing';

/**
 * Enough for a close or a second ask to fall into the middle of the copying.
 */
const FILES = 10_000;

/** No folder fits into it any more. */
function addDeepest({ store: { folders } }: TestService, { mainFolder }: TestUser) {
  let deepest = folders.byKey(mainFolder)!;
  // `deepest` moves down with each new folder and ends DEEPEST_FOLDER levels below the main one.
  // Files still fit in there, which lets a test have one refused folder among saved files.
  for (let level = 0; level < DEEPEST_FOLDER; level += 1) deepest = folders.add(deepest, 'deep');
  return deepest;
}

async function addTrip(service: TestService, owner: TestUser): Promise<string> {
  const made = { pdir_key: owner.mainFolder, dir_name: 'trip' };
  const { dir_key = '' } = await owner.command('DiskDirCreate', made);
  // One transaction around the loop spares a commit for each of the 10,000 files.
  service.store.transaction(() => {
    for (let number = 0; number < FILES; number += 1) service.addFile(dir_key, `${number}.bin`, 1);
  });
  return dir_key;
}

/**
 * Polls until the answer is 100, which also marks the task as heard. A failed task makes the query
 * throw, so this rejects with the refusal that the task ended with.
 */
async function endOfSave(guest: TestUser, task: object): Promise<void> {
  while ((await guest.command('ZyvoShareSaveProgressQuery', task)).status !== 100);
}

it('saves a folder once when the service restarts just after its copy has appeared', async () => {
  let service = await startTestService();
  onTestFinished(() => service.remove());
  const [owner, guest] = await Promise.all([service.addUser('mira'), service.addUser('tom')]);
  const dir_key = await addTrip(service, owner);
  const { share_key } = await owner.command('ZyvoShareAddV2', {
    dir_list: [{ dir_key }],
    file_list: [{ file_id: service.addFile(owner.mainFolder, 'plan.bin', 1).key }],
  });
  const dst_pdir_key = guest.mainFolder;
  const task = await guest.command('ZyvoSharePartSaveData', { share_key, dst_pdir_key });
  const target = service.store.folders.byKey(dst_pdir_key)!;
  // Stops at the first turn in which the copied folder shows, so that the close comes as early
  // after it as possible.
  while (service.store.folders.count(target.id) === 0) await nextTurn();

  await service.close();
  service = await startTestService({ dataFolder: service.dataFolder });
  const back = await service.signInUser('tom');
  await endOfSave(back, task);
  // A task that began from the start again would leave a second folder here.
  expect(service.store.folders.count(target.id)).toBe(1);
  // Each file counts 1: 10,000 in the trip and `plan.bin` make 10,001.
  expect(await back.command('DiskUserInfoGet', {})).toMatchObject({ used_space: FILES + 1 });
}, 120_000);

it('saves a link once into each folder, however often that is asked while it goes on', async () => {
  let service = await startTestService();
  onTestFinished(() => service.remove());
  const [owner, guest] = await Promise.all([service.addUser('mira'), service.addUser('tom')]);
  const dir_key = await addTrip(service, owner);
  const { share_key } = await owner.command('ZyvoShareAddV2', { dir_list: [{ dir_key }] });
  const other = await guest.command('DiskDirCreate', {
    pdir_key: guest.mainFolder,
    dir_name: 'other',
  });
  // The main folder stands here twice on purpose: the first two asks have to share one task, and
  // the third gets its own.
  const targets = [guest.mainFolder, guest.mainFolder, other.dir_key];
  const ask = (user: TestUser) =>
    Promise.all(
      targets.map((dst_pdir_key) =>
        user.command('ZyvoSharePartSaveData', { share_key, dst_pdir_key }),
      ),
    );
  const tasks = await ask(guest);
  await service.close();
  service = await startTestService({ dataFolder: service.dataFolder });
  const back = await service.signInUser('tom');
  // The tasks are still open after the restart, and `findSame` knows an open one by its link and
  // target alone, so the same keys come back.
  expect(await ask(back)).toEqual(tasks);
  for (const task of tasks) await endOfSave(back, task);
  const { folders } = service.store;
  const namesIn = (key?: string) =>
    folders.list(folders.byKey(key!)!.id, 'name').map(({ name }) => name);
  expect(targets.map(namesIn)).toEqual([['other', 'trip'], ['other', 'trip'], ['trip']]);
  // Six asks have started two tasks, and a use is counted only where a task starts.
  expect(service.store.shares.byKey(share_key!)!.saves).toBe(2);
  // After its end it is another wish.
  expect((await ask(back))[0]).not.toEqual(tasks[0]);
}, 120_000);

it.each([
  ['no second copy of what lies there', 'nothing', false],
  ['another copy of what they have deleted', 'the copy is deleted', true],
  ['another copy of what has grown since', 'the link grows', true],
])('gives %s to who asks again and never heard that it had come', async (_what, deed, isAnew) => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const [owner, guest] = await Promise.all([service.addUser('mira'), service.addUser('tom')]);
  const { folders, tasks } = service.store;
  const trip = await addTrip(service, owner);
  const { share_key } = await owner.command('ZyvoShareAddV2', { dir_list: [{ dir_key: trip }] });
  const dst_pdir_key = guest.mainFolder;
  const ask = () => guest.command('ZyvoSharePartSaveData', { share_key, dst_pdir_key });
  const unheard = await ask();
  // Looks into the store because a progress query would set `isHeard`, and then the next ask would
  // start a new task in all three cases.
  await expect.poll(() => tasks.byId(Number(unheard.save_session_key))!.status).toBe('done');
  const [{ key: dir_key }] = folders.list(folders.byKey(dst_pdir_key)!.id, 'name');
  const dir_list = [{ dir_key, pdir_key: dst_pdir_key }];
  // With the copy gone from the target, `findSame` no longer takes the finished task for an
  // answer.
  if (deed === 'the copy is deleted') await guest.command('DiskDirFileBatchDelete', { dir_list });
  // The link still names the same folder, so the orders differ only in their size, which now takes
  // in one file more.
  if (deed === 'the link grows') service.addFile(trip, 'new.bin', 1);

  const again = await ask();
  expect(again.save_session_key !== unheard.save_session_key).toBe(isAnew);
  await endOfSave(guest, again);
  // Once the end has been heard, asking again is a new wish even though nothing has changed.
  expect(await ask()).not.toEqual(again);
});

it('saves notes once for who asks again and never heard that they had come', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const [owner, guest] = await Promise.all([service.addUser('mira'), service.addUser('tom')]);
  const text = { note_type: 2, item_htmltext: { note_html_content: '<p>plan</p>' } };
  const { note_id } = await owner.command('NoteAdd', text);
  const { share_key } = await owner.command('ZyvoShareAddV2', { note_list: [note_id!] });
  const wish = { share_key, dst_pdir_key: guest.mainFolder };
  // Waits for the end without a progress query, so the guest hasn't heard of it. The key is
  // returned in the shape that such a query takes, for the one test step that does want to hear.
  const save = async () => {
    const { save_session_key } = await guest.command('ZyvoSharePartSaveData', wish);
    const { tasks } = service.store;
    await expect.poll(() => tasks.byId(Number(save_session_key))!.status).toBe('done');
    return { save_session_key };
  };
  const copies = async () => (await guest.command('NotePageListGet', {})).items!;

  await save();
  // Gets the first task again, as its note is still there and nobody has heard of it; hence one
  // copy.
  const heard = await save();
  expect(await copies()).toHaveLength(1);
  // From here on the task counts as heard, so the next save makes the second copy.
  await guest.command('ZyvoShareSaveProgressQuery', heard);
  await save();
  expect(await copies()).toHaveLength(2);
  for (const { note_basic_info } of await copies())
    await guest.command('NoteDelete', { note_ids: [note_basic_info!.note_id!] });
  // The last task is unheard, but its note has been deleted, so `findSame` passes it over and one
  // fresh copy comes.
  await save();
  expect(await copies()).toHaveLength(1);
});

it('saves the notes of a link also where one of its folders is refused', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const [owner, guest] = await Promise.all([service.addUser('mira'), service.addUser('tom')]);
  const text = { note_type: 2, item_htmltext: { note_html_content: '<p>plan</p>' } };
  const { note_id } = await owner.command('NoteAdd', text);
  const made = { pdir_key: owner.mainFolder, dir_name: 'trip' };
  const { dir_key } = await owner.command('DiskDirCreate', made);
  const link = { dir_list: [{ dir_key }], note_list: [note_id!] };
  const { share_key } = await owner.command('ZyvoShareAddV2', link);
  const deepest = addDeepest(service, guest);
  const wish = { share_key, dst_pdir_key: deepest.key };
  const task = await guest.command('ZyvoSharePartSaveData', wish);
  // The folder's refusal is held back until the notes are through and only then fails the task.
  // Thrown earlier, it would cost the guest the note.
  await expect(endOfSave(guest, task)).rejects.toMatchObject({ ret: resultCodes.tooDeep });
  expect((await guest.command('NotePageListGet', {})).items).toHaveLength(1);
});

/** A service that tells of each saved item within its commit. */
const startWatched = (saved: (core: ServiceCore) => void) =>
  startTestService({
    // Serves only as a way to the core: it wraps `rights.record` and adds no part. The real method
    // runs first, so the callback finds the item already recorded.
    moreParts(core) {
      const record = core.rights.record.bind(core.rights);
      core.rights.record = (...told) => {
        record(...told);
        if (told[1].action === 'saved') saved(core);
      };
      return [];
    },
  });

it('tells of a refused folder also when the service has restarted since', async () => {
  // Only `performance` is faked, so the test can move that clock while timers and polling go on as
  // usual.
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  let service = await startWatched(({ tasks }) => {
    // Lets a whole slice's time pass with each saved item, so that the copying pauses after it.
    vi.advanceTimersByTime(SLICE_TIME);
    // Put off to a later turn, so the tasks are closed after the step that saved the item and not
    // inside it.
    setImmediate(() => void tasks.close());
  });
  onTestFinished(() => service.remove());
  const [owner, guest] = await Promise.all([service.addUser('mira'), service.addUser('tom')]);
  const made = { pdir_key: owner.mainFolder, dir_name: 'trip' };
  const { dir_key } = await owner.command('DiskDirCreate', made);
  const files = ['a', 'b', 'c', 'd'].map((name) => service.addFile(owner.mainFolder, name, 1));
  const link = { dir_list: [{ dir_key }], file_list: files.map(({ key }) => ({ file_id: key })) };
  const { share_key } = await owner.command('ZyvoShareAddV2', link);
  const deepest = addDeepest(service, guest);
  const wish = { share_key, dst_pdir_key: deepest.key };
  const task = await guest.command('ZyvoSharePartSaveData', wish);
  const savedFiles = () => service.store.files.count(deepest.id);
  await expect.poll(savedFiles).toBeGreaterThan(0);
  await service.close();
  // This service has no hook, so the task can run through to its end.
  service = await startTestService({ dataFolder: service.dataFolder });
  const back = await service.signInUser('tom');
  // The order is the folder, then four files. After the first file `done` is 2, so the restarted
  // task never tries the folder again, and its refusal can come only from the stored `hindrance`.
  await expect(endOfSave(back, task)).rejects.toMatchObject({ ret: resultCodes.tooDeep });
  expect(savedFiles()).toBe(files.length);
});

it.each([
  ['deletes items that are still to come', undefined, ['a', 'c']],
  ['ends the link', '部分文件转存失败:分享链接不存在或已被取消', ['a']],
])('tells what came of a saving during which the maker %s', async (deed, text, saved) => {
  // The service has to start before there is a link to act on, so the hook calls whatever this
  // variable holds at that moment.
  let meanwhile = () => {};
  const service = await startWatched(() => meanwhile());
  onTestFinished(() => service.remove());
  const [owner, guest] = await Promise.all([service.addUser('mira'), service.addUser('tom')]);
  const files = ['a', 'b', 'c'].map((name) => service.addFile(owner.mainFolder, name, 1));
  const file_list = files.map(({ key }) => ({ file_id: key }));
  const { share_key } = await owner.command('ZyvoShareAddV2', { file_list });
  const { recycleBin, shares } = service.store;
  meanwhile = () => {
    // Clears itself first, so the deed is done once, when the first file has been saved.
    meanwhile = () => {};
    if (deed === 'ends the link') shares.remove(shares.byKey(share_key!)!.id);
    else recycleBin.putFile(files[1], 1000);
  };
  const wish = { share_key, dst_pdir_key: guest.mainFolder };
  const task = await guest.command('ZyvoSharePartSaveData', wish);
  const failure = await endOfSave(guest, task).catch((error: Error) => error.message);
  // Where no text is given the save has to succeed: `endOfSave` then resolves to undefined, which
  // `text &&` passes on as the expected value. A deleted `b` is no hindrance, as `isDeleted` holds
  // for it. With the link removed `b` still exists, so its refusal counts and is told with the
  // reason for the link's end.
  expect(failure).toEqual(text && expect.stringContaining(text));
  const top = service.store.folders.byKey(guest.mainFolder)!.id;
  expect(service.store.files.list(top, 'name').map(({ name }) => name)).toEqual(saved);
});

it('saves no note of a link that ends before it has come to that', async () => {
  // `share_key` is declared further down, which works because the callback first runs during the
  // save, when it has its value.
  const service = await startWatched(({ store: { shares } }) => {
    const share = shares.byKey(share_key!)!;
    // A time long past, so the link has expired from the next check on.
    shares.setLimits(share.id, { ...share, expires: 1 });
  });
  onTestFinished(() => service.remove());
  const [owner, guest] = await Promise.all([service.addUser('mira'), service.addUser('tom')]);
  const text = { note_type: 2, item_htmltext: { note_html_content: '<p>plan</p>' } };
  const { note_id } = await owner.command('NoteAdd', text);
  // Items are copied before notes, so this file is what sets off the hook. `saveNotes` then checks
  // the link before its first note and throws.
  const file_list = [{ file_id: service.addFile(owner.mainFolder, 'plan.txt', 1).key }];
  const { share_key } = await owner.command('ZyvoShareAddV2', { file_list, note_list: [note_id!] });
  const wish = { share_key, dst_pdir_key: guest.mainFolder };
  const task = await guest.command('ZyvoSharePartSaveData', wish);
  await expect(endOfSave(guest, task)).rejects.toMatchObject({ ret: resultCodes.shareExpired });
  expect((await guest.command('NotePageListGet', {})).items).toEqual([]);
});
