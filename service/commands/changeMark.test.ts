/*
 * Checks which deeds give a space another change mark, by which a client learns that its lists are
 * out of date, and which leave the mark as it is. The tests take the mark before and after a deed
 * and compare the two for equality, without looking at what a mark contains. One service with two
 * users serves all the tests, so what an earlier test made may still be there in a later one.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { TeamLevel } from '../store/teams';
import { addTeam } from '../teams/testing';
import { startTestService, type TestService, type TestUser } from '../testing';

let service: TestService;
let user: TestUser;
let other: TestUser;

beforeAll(async () => {
  service = await startTestService();
  user = await service.addUser('user');
  other = await service.addUser('other');
});
afterAll(() => service.remove());

/**
 * A folder stands for its space here. The end of the first test shows that a user gets no mark for
 * another user's folder.
 */
const markOf = async (folder = user.mainFolder, asker = user) =>
  (await asker.command('DiskUserConfigGet', { space_mark_of: folder })).space_mark;

it('has another mark after whatever shows in a list of the space, and else the same', async () => {
  const pdir_key = user.mainFolder;
  const file_id = service.addFile(pdir_key, 'a.txt').key;
  const file_list = [{ file_id }];
  // The empty answer shows that a file added straight to the store makes no activity entry.
  const { feed_list } = await user.command('GetRecentFeedDayList', {});
  expect(feed_list).toEqual([]);
  const dir = await user.command('DiskDirCreate', { pdir_key, dir_name: 'folder' });
  const old = await user.command('DiskDirCreate', { pdir_key, dir_name: 'old' });
  // Run in the order written, which matters: restore needs what delete took, the clearing needs
  // the deleted folder, and stopping needs the inbox that collect made.
  const deeds: Record<string, () => Promise<unknown>> = {
    rename: () => user.command('DiskFileRename', { file_id, filename: 'b.txt' }),
    move: () => user.command('DiskDirFileBatchMove', { file_list, dst_pdir_key: dir.dir_key! }),
    delete: () => user.command('DiskDirFileBatchDelete', { file_list }),
    restore: () =>
      user.command('DiskRecycleDirFileBatchRestore', { file_list: [{ recycle_file_id: file_id }] }),
    'delete a folder': () => user.command('DiskDirFileBatchDelete', { dir_list: [old] }),
    'clear it': () => user.command('DiskRecycleDirFileClear', { dir_list: [old] }),
    collect: () => user.command('ZyvoInboxAdd', { dir_item: dir }),
    'stop that': async () => {
      const { inbox_info } = await user.command('ZyvoInboxInfoGet', { dir_item: dir });
      const { inbox_key } = inbox_info!;
      await user.command('ZyvoInboxAccessPolicySet', { inbox_key, is_close_inbox: true });
    },
    hide: async () => {
      const days = await user.command('GetRecentFeedDayList', {});
      const { feed_id } = days.feed_list![0]!.feed_items![0]!;
      return user.command('BatchDelRecentFeedItem', { feed_id_list: [feed_id!] });
    },
  };
  for (const [name, act] of Object.entries(deeds)) {
    const before = await markOf();
    await act();
    // Asked by the new folder, while the mark before came from the main one: the two can be
    // compared because both folders lie in one space.
    expect(await markOf(dir.dir_key), name).not.toBe(before);
  }

  // Reading, and the deeds of another user in their own space, leave the mark alone, and two
  // different commands answer the same one.
  const mark = await markOf();
  await user.command('DiskDirBatchList', { dir_list: [{ dir_key: pdir_key }] });
  await other.command('DiskDirCreate', { pdir_key: other.mainFolder, dir_name: 'folder' });
  expect(await markOf()).toBe(mark);
  expect((await user.command('DiskUserInfoGet', {})).space_mark).toBe(mark);
  expect(await markOf(user.mainFolder, other)).toBeUndefined();
});

it('has another mark for a search also when that would find another note or text, and only then', async () => {
  const { changes, search, pictureWords, notes } = service.store;
  const { space } = service.store.folders.byKey(user.mainFolder)!;
  const { sha } = service.addFile(user.mainFolder, 'read.txt');
  const picture = service.addFile(user.mainFolder, 'read.jpg');
  const text = { words: 'apple', content: 'apple' };
  const head = { group_id: 1, type: 1, subtype: 0, title: 'note', summary: '', thumb: '' };
  const note = notes.add(user.tickets.uin, head, text);
  const deeds: Record<string, () => unknown> = {
    'a new note': () => notes.add(user.tickets.uin, head, text),
    'a changed note': () => notes.change(note, { ...head, title: 'other' }),
    'a document is read': () => search.saveText(sha, 'apple'),
    'a picture is read': () => pictureWords.save('text', picture.sha, 'apple'),
    'a picture is looked at': () => pictureWords.save('tags', picture.sha, 'apple'),
  };
  // The list mark is held over all the deeds: notes and recognized text change what a search
  // finds, but not what a folder list shows.
  const mark = changes.markOf(space);
  for (const [name, act] of Object.entries(deeds)) {
    const before = changes.searchMarkOf(space);
    act();
    expect(changes.searchMarkOf(space), name).not.toBe(before);
  }
  expect(changes.markOf(space)).toBe(mark);
  const before = changes.searchMarkOf(space);
  // A file and a note of the other user lie outside the space, and so must not touch its search
  // mark.
  service.addFile(other.mainFolder, 'read.txt', Buffer.from('pear'));
  notes.add(other.tickets.uin, head, text);
  expect(changes.searchMarkOf(space)).toBe(before);
});

it('tells no change of a list or library while what was cleared is freed', async () => {
  const { store } = service;
  const dir = await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name: 'old' });
  const { key } = service.addFile(dir.dir_key!, 'old.txt');
  await user.command('DiskDirFileBatchDelete', { dir_list: [dir] });
  const list = (change_mark: string) =>
    user.command('LibNewPageListGet', { lib_id: 1, change_mark });
  const { change_mark = '' } = await list('');
  const { space } = store.files.byKey(key)!;
  // Spreading runs the steps to their end within one transaction. Clearing and freeing are two
  // stages, and the mark is taken between them to watch the second alone.
  store.transaction(() => [...store.recycleBin.clearAll(space)]);
  const mark = await markOf();
  store.transaction(() => [...store.recycleBin.free(space)]);
  // Without this the test would also pass if nothing had been freed.
  expect(store.files.byKey(key)).toBeUndefined();
  expect(await markOf()).toBe(mark);
  expect(await list(change_mark)).toMatchObject({ change_mark, only_changes: true });
});

it('has another mark for a team whenever somebody may see more or less of it', async () => {
  const { uin, top, addFolder } = addTeam(service, 'design', user, [other]);
  const { teams, teamLevels, folders } = service.store;
  const folder = folders.byKey(addFolder('plans'))!;
  const member = teams.member(uin, other.tickets.uin)!;
  const group = teams.addGroup(uin, 'readers');
  // The order counts: the member joins the group before it gets a level, and the group is removed
  // last because earlier deeds use it.
  const deeds = {
    'into a group': () => teams.putIntoGroup(group, member),
    'a level': () => teamLevels.set(folder, { group: group.id }, TeamLevel.read),
    'out of it': () => teams.takeFromGroup(group, member),
    'a manager': () => teams.setLevel(member, TeamLevel.manager),
    'no group': () => teams.removeGroup(group),
  };
  for (const [name, act] of Object.entries(deeds)) {
    const before = await markOf(top);
    act();
    expect(await markOf(top), name).not.toBe(before);
  }
});
