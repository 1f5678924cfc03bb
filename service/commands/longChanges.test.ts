/*
 * Checks that copies, moves, deletions and restorings done in steps stay correct when a crash or
 * another command comes between two steps. Before each test a fresh service gets a tree of three
 * nested folders, each with more files than one step takes. A test holds the steps of a change
 * itself, takes some of them with advance, interferes, and lets finish run the rest. What counts
 * in the end is mostly what whatShows reads through the user's own commands.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resultCodes } from '@protocol';
import type { ServiceCore } from '../part';
import type { Rights } from '../rights';
import type { Steps } from '../store/commits';
import type { DriveFile } from '../store/files';
import { ITEMS_OF_STEP, type Folder } from '../store/folders';
import { startTestService, type TestService, type TestUser } from '../testing';
import type { Actor, CommandContext } from './command';
import { copyItems } from './copyItems';
import { libraryCommands } from './libraries';
import { MOST_ITEMS_IN_SPACE } from './limits';
import { moveItems } from './moveItems';

/**
 * The 20 files beyond one step's worth make sure that a change can be interrupted in the middle of
 * a folder.
 */
const filesOfFolder = ITEMS_OF_STEP + 20;
const filesOfTree = 3 * filesOfFolder;

let service: TestService;
let user: TestUser;
let actor: Actor;
let top: Folder;
let tree: Folder;
let deepest: Folder;
let vault: Folder;

/**
 * Without a data folder this starts an empty service with a new user; with one it opens the same
 * data again and signs the existing user in, as after a restart.
 */
async function start(dataFolder?: string): Promise<void> {
  let core: ServiceCore;
  service = await startTestService({
    dataFolder,
    // The core is handed over while the service starts, which is why it is surely set when the
    // actor is built below.
    moreParts(started) {
      core = started;
      // The vault refuses reading but allows the rest, so items can be moved in and out while
      // their content stays closed to the caller.
      core.rights.define('vault', { allows: ({ need }) => need !== 'read' });
      return [];
    },
  });
  user = await (dataFolder ? service.signInUser('mira') : service.addUser('mira'));
  // The actor lets tests call the changes directly and keep their steps, which a command sent by
  // the user would run to the end.
  actor = { ...core!, caller: { uin: user.tickets.uin, session: '', proof: {} } };
}

beforeEach(async () => {
  await start();
  const { store } = service;
  top = store.folders.byKey(user.mainFolder)!;
  vault = store.folders.byId(store.spaces.add('vault', user.tickets.uin, 'vault').top_folder)!;
  store.transaction(() => {
    tree = store.folders.add(top, 'tree');
    const middle = store.folders.add(tree, 'middle');
    deepest = store.folders.add(middle, 'deepest');
    // Every file has a size of 1, so in the expectations below the bytes of the tree equal its
    // number of files.
    for (const { key } of [tree, middle, deepest]) {
      for (let number = 0; number < filesOfFolder; number += 1) {
        service.addFile(key, `secret ${number}.jpg`, 1);
      }
    }
  });
});
afterEach(() => service.remove());

const batch = () => ({ dir_list: [{ dir_key: tree.key }] });
const bin = () => service.store.recycleBin;
/**
 * Reads the folder again, because the variable keeps the record from the setup. It gives undefined
 * once the folder has been freed.
 */
const treeNow = () => service.store.folders.byKey(tree.key)!;

function advance(steps: Steps<unknown>, count: number): void {
  // Requiring that no step is the last one proves that the work is really unfinished when a test
  // interferes.
  for (let step = 0; step < count; step += 1) expect(steps.next().done).toBe(false);
}

/**
 * Also takes steps that advance has already begun; they go on from where they stopped.
 */
function finish<Result>(steps: Steps<Result>): Promise<Result> {
  return service.store.commits.inSlices(steps);
}

/**
 * The entries are only the folders in the bin. Files that were deleted singly do not appear in
 * this number.
 */
async function whatShows() {
  const { file_total: files, used_space: bytes } = await user.command('DiskUserInfoGet', {});
  const { dir_list: entries = [] } = await user.command('DiskRecycleList', {});
  return { files, bytes, entries: entries.length };
}

/** Answers the steps that free its room. */
function clearAll(space: number): Steps {
  // The bins of these tests are small enough for clearAll to end with its first step. That only
  // clears the entries; the steps of free, which are returned, remove the content.
  expect(bin().clearAll(space).next().done).toBe(true);
  return bin().free(space);
}

async function deleteTree(): Promise<Folder> {
  await user.command('DiskDirFileBatchDelete', batch());
  return treeNow();
}

// The numbers are the files, bytes and bin entries expected after the restart. Only the copy is
// undone; the other changes must show their final state although they stopped after three steps.
// The deletion without a bin has a lifetime of 0 and so leaves no bytes, and the move leaves the
// bytes charged to the user while the drive shows no files.
it.each([
  ['copy', async () => copyItems(actor, batch(), top.key, 'copied'), filesOfTree, filesOfTree, 0],
  ['deletion', async () => bin().putFolder(tree, 60_000), 0, filesOfTree, 1],
  ['deletion without a bin', async () => bin().putFolder(tree, 0), 0, 0, 0],
  [
    'restoring',
    async () => bin().restoreFolder(await deleteTree(), top),
    filesOfTree,
    filesOfTree,
    0,
  ],
  ['clearing', async () => clearAll((await deleteTree()).space), 0, 0, 0],
  ['move', async () => moveItems(actor, batch(), vault.key, 'any space'), 0, filesOfTree, 0],
])('leaves no half of a %s that was broken off', async (_, begin, files, bytes, entries) => {
  advance(await begin(), 3);
  // Closing the service with the steps abandoned and opening the same data folder again plays the
  // crash.
  await service.close();
  await start(service.dataFolder);
  expect(await whatShows()).toEqual({ files, bytes, entries });
});

it('counts what is cleared as free at once, and nothing of it twice', async () => {
  const early = service.addFile(top.key, 'early', 5);
  bin().putFile(early, 60_000);
  const clearing = clearAll((await deleteTree()).space);
  const shown = async () => ({ ...(await whatShows()), ...service.store.spaces.byId(top.space) });
  const nothing = { files: 0, bytes: 0, entries: 0, used_space: 0, items: 0 };
  // The numbers are compared before every step and once after the last, so room that was given
  // back a second time during the freeing would show as a wrong value.
  do expect(await shown()).toMatchObject(nothing);
  while (!clearing.next().done);
  expect(await shown()).toMatchObject(nothing);
});

it.each([
  ['the bin is cleared', () => user.command('DiskRecycleClear', {})],
  ['chosen entries are', () => user.command('DiskRecycleDirFileClear', batch())],
  [
    'a bin is opened whose entries have ended',
    () => {
      // Puts the end of every entry far into the past, so that opening the list is what clears the
      // bin.
      service.store.database.exec('UPDATE recycle_bin SET expires = 1');
      return user.command('DiskRecycleList', {});
    },
  ],
])('shows room as free when %s, and frees it afterwards', async (_, clear) => {
  await deleteTree();
  // Holding back the start of background work separates the two halves: the numbers must be zero
  // while the folder still exists. The steps that the command passed on are then taken from the
  // mock and run by hand.
  const begin = vi.spyOn(service.store.commits, 'begin').mockResolvedValue();
  await clear();
  expect(await whatShows()).toEqual({ files: 0, bytes: 0, entries: 0 });
  expect(treeNow()).toBeDefined();
  await finish(begin.mock.lastCall![0]);
  expect(treeNow()).toBeUndefined();
});

it('clears nothing that is deleted while a large bin is being cleared', async () => {
  const remove = (file: DriveFile) => bin().putFile(file, 60_000);
  // A thousand entries are more than clearAll takes in its first step, so there is a moment
  // between two steps in which another file can be deleted.
  const early = Array.from({ length: 1000 }, (_, number) => service.addFile(top.key, `${number}`));
  service.store.transaction(() => early.forEach(remove));
  // Gives all present entries an early time of deletion, which sets them clearly apart from the
  // one that follows.
  service.store.database.exec('UPDATE recycle_bin SET deleted = 1');
  const clearing = bin().clearAll(top.space);
  advance(clearing, 1);
  remove(service.addFile(top.key, 'late'));
  await finish(clearing);
  const { file_list } = await user.command('DiskRecycleList', {});
  expect(file_list).toMatchObject([{ filename: 'late' }]);
});

it('answers who clears the bin, and lists that, however long it takes to free', async () => {
  let isFreed = false;
  // A freeing that does not end by itself shows that neither the clearing command nor the listing
  // waits for it. Setting the flag at the end of the test lets the loop stop.
  vi.spyOn(bin(), 'free').mockImplementation(function* () {
    while (!isFreed) yield;
  });
  await user.command('DiskDirFileBatchDelete', batch());
  await user.command('DiskRecycleClear', {});
  expect(await whatShows()).toEqual({ files: 0, bytes: 0, entries: 0 });
  isFreed = true;
});

it('counts nothing of a copy that a crash has broken off, also before that is freed', async () => {
  advance(copyItems(actor, batch(), top.key, 'copied'), 3);
  // The steps of the copy are dropped without being finished. Clearing the drafts alone must take
  // them out of the numbers, with no freeing run before the check.
  bin().clearDrafts();
  expect(await whatShows()).toEqual({ files: filesOfTree, bytes: filesOfTree, entries: 0 });
});

it('shows nothing of a copy before it is whole, and drops it when its target goes', async () => {
  const target = service.store.folders.add(top, 'target');
  const copy = copyItems(actor, batch(), target.key, 'copied');
  advance(copy, 3);
  expect(await whatShows()).toMatchObject({ files: filesOfTree, entries: 0 });
  await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: target.key }] });
  const clears = service.store.database.prepare(
    "SELECT 1 FROM recycle_bin WHERE state = 'cleared'",
  );
  // Goes on until the copy itself has noticed that its target is gone and has marked what it made
  // as cleared, which is the state between giving up and freeing.
  while (!clears.get()) advance(copy, 1);
  // Only what is in the bin counts, also before the copy is freed.
  expect(service.store.spaces.byId(top.space)).toMatchObject({ used_space: filesOfTree });
  expect((await finish(copy)).dir_list).toMatchObject([{ retcode: resultCodes.folderGone }]);
  // The one entry is the deleted target, not the copy.
  expect(await whatShows()).toEqual({ files: filesOfTree, bytes: filesOfTree, entries: 1 });
});

it('copies a tree as it was when others move things in it meanwhile, without what they delete', async () => {
  const { database, folders, files, recycleBin } = service.store;
  const [early, target] = [folders.add(tree, 'early'), folders.add(top, 'target')];
  const moved = service.addFile(early.key, 'moved.txt', 1);
  const copies = database.prepare("SELECT count(*) FROM files WHERE name = 'moved.txt'").pluck();
  const copy = copyItems(actor, batch(), target.key, 'copied');
  // The second moved.txt appears when the copy has handled the folder early. From then on, what
  // moves into or out of that folder can no longer be noticed by reading it again.
  while (copies.get() === 1) advance(copy, 1);

  expect(copies.get()).toBe(2);
  // Goes from a folder that is already copied to one further down, where a copy that read the
  // present state could take it a second time.
  files.move(moved, deepest, moved.name);
  // The opposite direction: deepest now lies in a folder that is already done, and a copy that
  // followed the present tree could miss it.
  await finish(moveItems(actor, { dir_list: [{ dir_key: deepest.key }] }, early.key, 'same space'));
  // A deleted file has to be left out, while the next one only moves elsewhere and still belongs
  // to the copy.
  recycleBin.putFile(files.inFolder(deepest.id, 'secret 7.jpg')!, 60_000);
  files.move(files.inFolder(deepest.id, 'secret 8.jpg')!, top, 'elsewhere.jpg');

  await finish(copy);
  const made = folders.inFolder(target.id, 'tree')!;
  // The moved file adds one and the deleted file takes one away, so the total equals filesOfTree
  // again. The three folders are early, middle and deepest.
  expect(folders.size(made.id)).toMatchObject({ folders: 3, files: filesOfTree });
  expect(folders.inFolder(folders.inFolder(made.id, 'middle')!.id, 'deepest')).toBeDefined();
});

it('copies no more of a folder that closes to the caller meanwhile', async () => {
  const { database, folders } = service.store;
  const middle = folders.inFolder(tree.id, 'middle')!;
  let closed = 0;
  // Only allows is replaced; the other members still come from the real rights through the
  // prototype. No folder is closed until the variable gets the id of one.
  const rights = Object.create(actor.rights) as Rights;
  rights.allows = (caller, need, item) =>
    item.id !== closed && actor.rights.allows(caller, need, item);
  const copy = copyItems({ ...actor, rights }, batch(), top.key, 'copied');
  const files = database.prepare('SELECT count(*) FROM files').pluck();
  // All files of the top folder of the tree and one step of middle's. The last 20 files of middle
  // then stay out, but deepest is still open and is copied whole, which adds filesOfFolder once
  // more.
  const copied = filesOfFolder + ITEMS_OF_STEP;
  while ((files.get() as number) < filesOfTree + copied) advance(copy, 1);
  closed = middle.id;
  await finish(copy);
  expect(await whatShows()).toMatchObject({ files: filesOfTree + copied + filesOfFolder });
});

it('drops a copy for which others have left no room meanwhile', async () => {
  const copy = copyItems(actor, batch(), top.key, 'copied');
  advance(copy, 3);
  // Fills every space up to its limit in the database while the copy is under way, so the room
  // that was there at its start is gone when it ends.
  service.store.database.prepare('UPDATE spaces SET items = ?').run(MOST_ITEMS_IN_SPACE);
  expect((await finish(copy)).dir_list).toMatchObject([{ retcode: resultCodes.tooManyItems }]);
  expect(await whatShows()).toEqual({ files: filesOfTree, bytes: filesOfTree, entries: 0 });
});

it('loses nothing of a folder that is restored while it is deleted, and the bin emptied', async () => {
  const deletion = bin().putFolder(tree, 60_000);
  advance(deletion, 3);
  const restoring = bin().restoreFolder(treeNow(), top);
  advance(restoring, 1);
  await user.command('DiskRecycleClear', {});
  // Both works go on side by side, the deletion after its third step and the restoring after its
  // first, with the bin emptied in between. The folder must still come back complete.
  await Promise.all([finish(deletion), finish(restoring)]);
  expect(await whatShows()).toEqual({ files: filesOfTree, bytes: filesOfTree, entries: 0 });
});

/** Restores a folder beside the one that was made for a file of it, which holds more than one step takes. */
async function restoreBesideStandIn(above: Folder): Promise<Steps> {
  const { folders, files } = service.store;
  const old = folders.add(above, 'old');
  const early = service.addFile(old.key, 'early.txt', 1);
  // The file goes into the bin before its folder and so has an entry of its own. Restoring it
  // afterwards needs a folder in the old place, which oldPlace provides while the old folder is
  // still in the bin.
  bin().putFile(early, 60_000);
  await finish(bin().putFolder(old, 60_000));
  const entry = bin().entryOf(files.byKey(early.key)!);
  const standIn = bin().oldPlace(entry, service.store.spaces.byId(old.space)!);
  bin().restoreFile(files.byKey(early.key)!, standIn);
  const inner = folders.add(standIn, 'inner');
  service.store.transaction(() => {
    for (let number = 1; number < filesOfFolder; number += 1) {
      service.addFile(standIn.key, `late ${number}`, 1);
      service.addFile(inner.key, `late ${number}`, 1);
    }
    service.addFile(inner.key, 'last', 1);
  });
  return bin().restoreFolder(folders.byKey(old.key)!, above);
}

// The last value is what one round leaves charged to the user: nothing after a deletion with the
// bin cleared, or both full folders when they went to the vault.
it.each([
  ['deleted', (above: Folder) => bin().putFolder(above, 60_000), 0],
  [
    'moved to another space',
    (above: Folder) =>
      moveItems(actor, { dir_list: [{ dir_key: above.key }] }, vault.key, 'any space'),
    2 * filesOfFolder,
  ],
])(
  'leaves nothing of a restored folder behind when the one above it is %s meanwhile',
  async (_, change, bytes) => {
    // Each round lets the other change get one step further before the restoring runs, from not
    // begun to 11 steps, to try many ways of interleaving the two. Calling next on steps that have
    // ended does no harm.
    for (let lead = 0; lead < 12; lead += 1) {
      const above = service.store.folders.add(top, `above ${lead}`);
      const restoring = await restoreBesideStandIn(above);
      const following = change(above) as Steps;
      for (let step = 0; step < lead; step += 1) following.next();
      await finish(restoring);
      await finish(following);
      await user.command('DiskRecycleClear', {});
      // The lead is part of the compared value so that a failure tells which round it was. The
      // bytes in the vault add up over the rounds, hence lead + 1.
      expect([lead, await whatShows()]).toEqual([
        lead,
        { files: filesOfTree, bytes: filesOfTree + (lead + 1) * bytes, entries: 0 },
      ]);
    }
  },
);

it.each([
  ['stood in for a restored one', 'old', ['old'], ['mine', 'old', 'old(1)']],
  ['was restored', 'old(1)', [], ['mine']],
])('leaves a folder that %s its new name', async (_case, name, made, names) => {
  const { folders } = service.store;
  const above = folders.add(top, name);
  const restoring = await restoreBesideStandIn(above);
  advance(restoring, 3);
  const dir_key = folders.inFolder(above.id, name)!.key;
  await user.command('DiskDirAttrModify', { dir_key, dst_dir_name: 'mine' });
  for (const dir_name of made) {
    await user.command('DiskDirCreate', { pdir_key: above.key, dir_name });
  }
  await finish(restoring);
  expect(folders.list(above.id, 'name').map((folder) => folder.name)).toEqual(names);
});

it('keeps what is moved out of a folder while that is deleted', async () => {
  const deletion = bin().putFolder(tree, 60_000);
  // After one step the tree is in the bin but its content has not been dealt with, so deepest can
  // still be moved out and must survive with its files.
  advance(deletion, 1);
  await finish(moveItems(actor, { dir_list: [{ dir_key: deepest.key }] }, top.key, 'same space'));
  await user.command('DiskRecycleClear', {});
  await finish(deletion);
  // The clearing command may still be freeing in the background, so the numbers are polled.
  await expect.poll(whatShows).toEqual({ files: filesOfFolder, bytes: filesOfFolder, entries: 0 });
});

it('keeps what is deleted in the drive while its folder leaves that', async () => {
  const { files, folders } = service.store;
  const move = moveItems(actor, batch(), vault.key, 'any space');
  advance(move, 1);
  // The parent of deepest is middle, so a single file and a whole folder are deleted from a tree
  // that is already on its way to the vault.
  const { key: file_id } = files.inFolder(deepest.parent!, 'secret 7.jpg')!;
  await user.command('DiskDirFileBatchDelete', {
    dir_list: [{ dir_key: deepest.key }],
    file_list: [{ file_id }],
  });
  await finish(move);
  const bin = await user.command('DiskRecycleList', { count: 10 });
  expect([bin.dir_list, bin.file_list]).toMatchObject([[{}], [{}]]);
  await user.command('DiskRecycleDirFileBatchRestore', {
    dir_list: [{ recycle_dir_key: deepest.key }],
    file_list: [{ recycle_file_id: file_id }],
  });
  // The drive shows the files of deepest and the single one, while the bytes still cover the whole
  // tree, because the vault is charged to the same user. The old parent has left the drive, so
  // deepest comes back in the top folder.
  expect(await whatShows()).toEqual({ files: filesOfFolder + 1, bytes: filesOfTree, entries: 0 });
  expect(folders.byKey(deepest.key)!.parent).toBe(top.id);
});

it('restores no folder into its own content while that follows it into the bin', async () => {
  const deletion = bin().putFolder(tree, 60_000);
  advance(deletion, 1);
  const restoring = user.command('DiskRecycleDirFileBatchRestore', {
    dir_list: [{ recycle_dir_key: tree.key }],
    dst_pdir_key: deepest.key,
  });
  await expect(restoring).rejects.toMatchObject({ ret: resultCodes.folderGone });
  await finish(deletion);
  expect(await whatShows()).toEqual({ files: 0, bytes: filesOfTree, entries: 1 });
});

it('tells who moves pictures into a group that it is deleted meanwhile', async () => {
  const { group_id } = await user.command('LibCreatePicGroup', { group_name: 'sea' });
  const account = service.store.accounts.byUin(user.tickets.uin)!;
  const context = { ...actor, account, head: {} } as CommandContext;
  const items = ['a.jpg', 'b.jpg'].map((name) => ({ file_id: service.addFile(top.key, name).key }));
  const request = { dst_group_id: group_id, items };
  // The command is called directly, not through the user, so that the group can be deleted between
  // its steps. The refusal therefore arrives as it was thrown, with a code.
  const move = libraryCommands.LibBatchMovePicToGroup!(context, request) as Steps;
  advance(move, items.length + 1);
  await user.command('LibDeletePicGroup', { group_id });
  await expect(finish(move)).rejects.toMatchObject({ code: resultCodes.pictureGroupGone });
});

it('leaves no trace of a tree in the drive that it left, and takes it back', async () => {
  const file_id = service.addFile(deepest.key, 'picture.jpg', Buffer.from('bytes')).key;
  const file_list = [{ file_id }];
  await user.command('DiskFileRename', { file_id, filename: 'secret.jpg' });
  await user.command('DiskDirAttrModify', { dir_key: deepest.key, dst_dir_name: 'secret' });
  await user.command('LibSetGroupCover', { group_id: 1, file_id });
  const [listed] = (await user.command('DiskFileBatchQuery', { file_list })).file_list!;
  const download = await user.command('DiskFileBatchDownload', { file_list, download_type: 16 });
  const addresses = [listed.ext_info!.thumb_url!, download.file_list![0].download_url!];
  const statuses = () => Promise.all(addresses.map(async (each) => (await fetch(each)).status));
  // The order is recent activity, search, library and picture groups; each answer is reduced to
  // whether it mentions the word secret anywhere.
  const views = () =>
    Promise.all([
      user.command('GetRecentFeedDayList', {}),
      user.command('FileSearchbyKeyWord', { keyword: 'secret' }),
      user.command('LibNewPageListGet', { lib_id: 2 }),
      user.command('LibGetPicGroup', {}),
    ]).then((answers) => answers.map((answer) => JSON.stringify(answer).includes('secret')));
  expect(await views()).toEqual([true, true, true, true]);
  expect(await statuses()).toEqual([200, 200]);

  // The ordinary command may not leave the space and reports that for the item, so the test calls
  // moveItems itself.
  const ordinary = await user.command('DiskDirFileBatchMove', {
    ...batch(),
    dst_pdir_key: vault.key,
  });
  expect(ordinary.dir_list).toMatchObject([{ retcode: resultCodes.otherSpace }]);
  await finish(moveItems(actor, batch(), vault.key, 'any space'));
  expect(await views()).toEqual([false, false, false, false]);
  // The thumbnail address is no longer known, and the download address is refused since the vault
  // does not allow reading.
  expect(await statuses()).toEqual([404, 403]);
  expect(service.store.spaces.byId(top.space)).toMatchObject({ used_space: 0, items: 0 });

  await finish(moveItems(actor, batch(), top.key, 'any space'));
  // Search, library and group show the tree again, but its old activity stays away. The download
  // address works again, while the old thumbnail address stays dead.
  expect(await views()).toEqual([false, true, true, true]);
  expect(await statuses()).toEqual([404, 200]);
});
