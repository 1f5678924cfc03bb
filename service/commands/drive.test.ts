/*
 * Runs the commands of a drive against a started test service: listing, naming, moving, copying,
 * the recycle bin, libraries, search, recent activity and settings. Items are made by commands or
 * put straight into the store, and the outcome is mostly read back by commands, as a client would
 * see it. A new user for each test keeps the items of one test out of the next, while the service
 * and its clock are shared. That clock moves only forward, and tests push it on where minutes or
 * days matter.
 */
import { createHash } from 'node:crypto';
import { afterAll, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { resultCodes, type CommandAnswer, type CommandMessages } from '@protocol';
import { textDocument } from '../seed/contents';
import { startTestService, type TestService, type TestUser } from '../testing';

let service: TestService;
let user: TestUser;
/**
 * Noon in local time on the first of June, as months count from 0. The minutes that tests add
 * therefore stay within one day.
 */
let now = new Date(2026, 5, 1, 12).getTime();
let users = 0;

beforeAll(async () => {
  // Answers a later millisecond at each call, so two deeds in a row don't get the same time and
  // orders by time are definite.
  service = await startTestService({ now: () => (now += 1) });
});
afterAll(() => service.remove());
beforeEach(async () => {
  // The number goes on over all tests, so names don't collide in the shared service. The recycle
  // bin test uses it again to sign in the same user.
  user = await service.addUser(`user${(users += 1)}`);
});

async function makeFolder(name: string, parent = user.mainFolder): Promise<string> {
  const folder = await user.command('DiskDirCreate', { pdir_key: parent, dir_name: name });
  return folder.dir_key!;
}

/** The folder's content as names: folders with a slash, then files. */
async function content(folder = user.mainFolder, options = {}): Promise<string[]> {
  // Sorts by name unless the options say otherwise: they are spread last and so replace what
  // stands before them.
  const answer = await user.command('DiskDirBatchList', {
    dir_list: [{ dir_key: folder, sort_field: 1, ...options }],
  });
  const { dir_list, file_list } = answer.dir_list![0];
  return [...dir_list!.map((item) => `${item.dir_name}/`), ...file_list!.map((f) => f.filename!)];
}

/**
 * Compares the code alone; the wording of a refusal may change without breaking these tests.
 */
const refusedWith = (code: number) => expect.objectContaining({ ret: code });

describe('listing', () => {
  it('pages through folders and then files in the order asked', async () => {
    // Made out of order on purpose. The expected list ignores case, as A comes before b2, and
    // compares numbers by value, as b2 comes before b10 and 9 before 10.
    for (const name of ['b10', 'b2', 'A']) await makeFolder(name);
    for (const name of ['10.txt', '9.txt', 'z.txt']) service.addFile(user.mainFolder, name);
    const all = ['A/', 'b2/', 'b10/', '9.txt', '10.txt', 'z.txt'];
    expect(await content()).toEqual(all);
    // Start counts over folders and files together: with three folders, 2 and 2 give the last
    // folder and the first file.
    expect(await content(user.mainFolder, { start: 2, count: 2 })).toEqual(all.slice(2, 4));
    expect(await content(user.mainFolder, { start: 4, count: 9 })).toEqual(all.slice(4));
    // Reversing turns the order within the folders but leaves them ahead of the files, so the
    // first two are still folders.
    expect(await content(user.mainFolder, { reverse_order: true, count: 2 })).toEqual([
      'b10/',
      'b2/',
    ]);
    expect(await content(user.mainFolder, { get_type: 1 })).toEqual(all.slice(0, 3));
  });

  it('puts the listing of a long folder together from pieces of one moment', async () => {
    // The names count up from 0, so the order of making is also the expected order by name, with
    // 999 before 1000.
    const names = Array.from({ length: 4500 }, (_, number) => `${number}.txt`);
    // One transaction around all the files spares 4500 single commits.
    service.store.transaction(() => {
      for (const name of names) service.addFile(user.mainFolder, name);
    });
    expect(await content()).toEqual(names);
    const part = { start: 1000, count: 2500 };
    // Start 1000 with count 2500 ends before index 3500, so the part begins and ends in the middle
    // of the list.
    expect(await content(user.mainFolder, part)).toEqual(names.slice(1000, 3500));

    const library = await user.command('LibNewPageListGet', { lib_id: 1, sort_type: 2 });
    expect(library.FileItem_items!.map((file) => file.filename)).toEqual(names);
    expect(library.finish_flag).toBe(true);

    const moment = service.store.snapshot();
    await makeFolder('later');
    // The main folder holds 4500 files by now, so the 0 is a count of folders: the snapshot
    // doesn't see the one made after it was taken.
    expect(moment.folders.count(moment.folders.byKey(user.mainFolder)!.id)).toBe(0);
    moment.close();
  });

  it('answers for each folder by itself', async () => {
    const folder = await makeFolder('kept');
    // No folder has the first key. Its failure stands in its own place of the answer, and the
    // second folder is listed all the same.
    const { dir_list } = await user.command('DiskDirBatchList', {
      dir_list: [{ dir_key: 'f'.repeat(32) }, { dir_key: folder }],
    });
    expect(dir_list!.map((listing) => listing.retcode)).toEqual([resultCodes.folderGone, 0]);
  });

  it('finds the way from the top and the size of a tree', async () => {
    const outer = await makeFolder('outer');
    const inner = await makeFolder('inner', outer);
    service.addFile(inner, 'a.bin', 70);
    service.addFile(outer, 'b.bin', 7);
    const { items } = await user.command('LibDirPathGet', { dir_key: inner });
    // The way starts with the main folder. The root above it shows up as that folder's parent, but
    // has no item of its own.
    expect(items!.map((item) => [item.dir_key, item.pdir_key])).toEqual([
      [user.mainFolder, user.rootFolder],
      [outer, user.mainFolder],
      [inner, outer],
    ]);
    // The folder asked for isn't counted itself: inner is the one folder, and 70 and 7 bytes from
    // both levels make 77.
    expect(await user.command('DiskDirQuery', { dir_key: outer })).toEqual({
      total_dir_count: 1,
      total_file_count: 2,
      total_file_size: 77,
    });
  });
});

describe('names', () => {
  // Names that mean something to a database, a page, a path, a URL or a script object, or that are
  // hard to display. They have to come back unchanged, down to the spaces at both ends.
  it.each([
    "'; DROP TABLE files; --",
    '<img src=x onerror=alert(1)>',
    '..\\..\\windows',
    '%2e%2e%2f',
    'a:b?*"|',
    ' leading and trailing ',
    '.hidden',
    '\u202Egpj.exe',
    '👩‍👩‍👧 相册 é',
    '__proto__',
    'x'.repeat(255),
  ])('keeps %j exactly as it is', async (name) => {
    const folder = await makeFolder(name);
    const file = service.addFile(user.mainFolder, 'file');
    // The file gets the same name as the folder beside it, which is allowed: names are taken among
    // folders or among files, not across both.
    await user.command('DiskFileRename', { file_id: file.key, filename: name });
    expect((await content()).sort()).toEqual([`${name}/`, name].sort());
    expect(await content(folder)).toEqual([]);
    const { search_result_list } = await user.command('FileSearchbyKeyWord', { keyword: name });
    // The folder and the file: the odd characters do no harm in a keyword either.
    expect(search_result_list).toHaveLength(2);
  });

  // The last name has 86 characters of 3 bytes in UTF-8, which makes 258 bytes, while 255 times x
  // is kept above. The limit thus counts bytes, not characters.
  it.each([
    ['', resultCodes.nameEmpty],
    ['.', resultCodes.nameNotAllowed],
    ['..', resultCodes.nameNotAllowed],
    ['a/b', resultCodes.nameNotAllowed],
    ['a\nb', resultCodes.nameNotAllowed],
    ['a\0b', resultCodes.nameNotAllowed],
    ['文'.repeat(86), resultCodes.nameTooLong],
  ])('refuses %j', async (name, code) => {
    const folder = await makeFolder('folder');
    const file = service.addFile(user.mainFolder, 'file');
    // Making a folder, renaming a folder and renaming a file have to refuse the name with the same
    // code.
    await expect(makeFolder(name)).rejects.toEqual(refusedWith(code));
    await expect(
      user.command('DiskDirAttrModify', { dir_key: folder, dst_dir_name: name }),
    ).rejects.toEqual(refusedWith(code));
    await expect(
      user.command('DiskFileRename', { file_id: file.key, filename: name }),
    ).rejects.toEqual(refusedWith(code));
    // A refused name leaves nothing behind: no new folder, and both items under their old names.
    expect(await content()).toEqual(['folder/', 'file']);
  });

  it('refuses a taken name, or answers the folder that has it when asked to merge', async () => {
    const folder = await makeFolder('same');
    await expect(makeFolder('same')).rejects.toEqual(refusedWith(resultCodes.folderNameTaken));
    // Option 2 asks for the merge. The answer has the key of the existing folder, so the client
    // can go on as if it had made it.
    const merged = await user.command('DiskDirCreate', {
      pdir_key: user.mainFolder,
      dir_name: 'same',
      file_exist_option: 2,
    });
    expect(merged.dir_key).toBe(folder);
  });
});

describe('moving and copying', () => {
  it('numbers taken names and keeps keys when moving', async () => {
    const target = await makeFolder('target');
    service.addFile(target, 'a.txt');
    const file = service.addFile(user.mainFolder, 'a.txt');
    const folder = await makeFolder('sub');
    await makeFolder('sub', target);
    const answer = await user.command('DiskDirFileBatchMove', {
      dir_list: [{ dir_key: folder }],
      file_list: [{ file_id: file.key }, { file_id: 'gone' }],
      dst_pdir_key: target,
    });
    // The unknown key gets its own code and doesn't stop the others from being moved.
    expect(answer.file_list!.map((result) => result.retcode)).toEqual([0, resultCodes.fileGone]);
    // The number goes before the extension for a file and to the end for a folder. What was in the
    // target first keeps its name.
    expect(await content(target)).toEqual(['sub/', 'sub(1)/', 'a.txt', 'a(1).txt']);
    expect(await content()).toEqual(['target/']);
    expect(service.store.files.byKey(file.key)!.name).toBe('a(1).txt');
  });

  it.each(['DiskDirFileBatchDelete', 'DiskDirFileBatchMove'] as const)(
    'leaves what was put elsewhere where it is when %s means its old folder',
    async (command) => {
      const [old, kept, target] = [
        await makeFolder('old'),
        await makeFolder('kept'),
        await makeFolder('target'),
      ];
      const dir_list = [{ dir_key: await makeFolder('sub', old), pdir_key: old }];
      const files = ['a', 'b', 'c'].map((name) => service.addFile(old, name).key);
      // The folder is named in capitals here, and still has to be recognized as the same key.
      const file_list = files.map((file_id) => ({ file_id, pdir_key: old.toUpperCase() }));
      const moved = { dir_list, file_list: file_list.slice(0, 1), dst_pdir_key: kept };
      // Puts sub and a into kept and then b into target, so that c alone is still in the old
      // folder when the command under test comes.
      await user.command('DiskDirFileBatchMove', moved);
      await user.command('DiskDirFileBatchMove', {
        file_list: [file_list[1]],
        dst_pdir_key: target,
      });

      const request = { dir_list, file_list, dst_pdir_key: target };
      const answer = await user.command(command, request);
      const codes = [...answer.dir_list!, ...answer.file_list!].map(({ retcode }) => retcode);
      // What is already in the target has arrived there.
      const { movedAway } = resultCodes;
      const inTarget = command === 'DiskDirFileBatchMove' ? 0 : movedAway;
      // In the order sent: sub and a lie in kept and are left there, b depends on the command, and
      // c is still in old and so is moved or deleted.
      expect(codes).toEqual([movedAway, movedAway, inTarget, 0]);
      expect(await content(kept)).toEqual(['sub/', 'a']);
      expect(await content(old)).toEqual([]);
      // Without the folder it is meant wherever it lies.
      await user.command(command, { ...request, dir_list: [{ dir_key: dir_list[0].dir_key }] });
      // The folder sub is gone from kept now, while a stays, because its old folder is still named
      // in the request.
      expect(await content(kept)).toEqual(['a']);
    },
  );

  it('never puts a folder into itself', async () => {
    const outer = await makeFolder('outer');
    const inner = await makeFolder('inner', outer);
    for (const command of ['DiskDirFileBatchMove', 'DiskDirFileBatchCopy'] as const) {
      // Both the folder itself and one below it are tried as target. Moving there would cut the
      // tree off from the top, and copying would have it grow into itself.
      for (const dst_pdir_key of [outer, inner]) {
        const { dir_list } = await user.command(command, {
          dir_list: [{ dir_key: outer }],
          dst_pdir_key,
        });
        expect(dir_list![0].retcode).toBe(resultCodes.folderIntoItself);
      }
    }
    expect(await content(inner)).toEqual([]);
  });

  it('copies a tree under new keys, and nothing when the space does not suffice', async () => {
    const outer = await makeFolder('outer');
    const inner = await makeFolder('inner', outer);
    const file = service.addFile(inner, 'pic.jpg', 5000);
    const copy = () =>
      user.command('DiskDirFileBatchCopy', {
        dir_list: [{ dir_key: outer }],
        dst_pdir_key: user.mainFolder,
      });
    await copy();
    expect(await content()).toEqual(['outer/', 'outer(1)/']);
    const used = await user.command('DiskUserInfoGet', {});
    // Twice 5000 bytes. The four folders are outer, inner and a copy of each.
    expect(used).toMatchObject({ used_space: 10_000, dir_total: 4, file_total: 2 });
    const pictures = await user.command('LibNewPageListGet', { lib_id: 2 });
    const keys = pictures.FileItem_items!.map((item) => item.file_id);
    // The set has both listed keys and the original's. A size of 2 means that the original is
    // among them and the copy has a key of its own.
    expect(new Set([...keys, file.key]).size).toBe(2);

    // With 10,000 bytes used, 12,000 leave room for 2000, and the next copy would need 5000.
    service.store.database
      .prepare('UPDATE accounts SET total_space = 12000 WHERE uin = ?')
      .run(user.tickets.uin);
    await expect(copy()).rejects.toEqual(refusedWith(resultCodes.noSpaceLeft));
    // No partly filled folder may be left in view after the refusal.
    expect(await content()).toEqual(['outer/', 'outer(1)/']);
  });

  it('keeps the depth of folders within its limit', async () => {
    let deepest = user.mainFolder;
    // Fifty levels below the main folder are accepted; the one after them is the first to be
    // refused.
    for (let level = 1; level <= 50; level += 1) deepest = await makeFolder(`${level}`, deepest);
    await expect(makeFolder('51', deepest)).rejects.toEqual(refusedWith(resultCodes.tooDeep));
  });
});

describe('the recycle bin', () => {
  it('takes a folder as one entry, out of all views, and puts it back where it was', async () => {
    const parent = await makeFolder('parent');
    const folder = await makeFolder('trip', parent);
    const picture = service.addFile(folder, 'pic.jpg', 300);
    await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: folder }] });

    expect(await content(parent)).toEqual([]);
    expect((await user.command('LibNewPageListGet', { lib_id: 2 })).FileItem_items).toEqual([]);
    const query = { file_list: [{ file_id: picture.key }] };
    expect((await user.command('DiskFileBatchQuery', query)).file_list).toEqual([]);
    await expect(makeFolder('new', folder)).rejects.toEqual(refusedWith(resultCodes.folderGone));
    // Deleted files still take up space until they are cleared from the bin.
    expect((await user.command('DiskUserInfoGet', {})).used_space).toBe(300);

    // The folder trip was deleted before its parent and so remains an entry of its own. That is
    // why parent counts 0 bytes and trip 300.
    await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: parent }] });
    const bin = await user.command('DiskRecycleList', { count: 100 });
    expect(bin.dir_list!.map((item) => [item.dir_name, item.space])).toEqual([
      ['parent', 0],
      ['trip', 300],
    ]);
    expect(bin.file_list).toEqual([]);
    expect(bin.finish_flag).toBe(true);

    await user.command('DiskRecycleDirFileBatchRestore', {
      dir_list: [{ recycle_dir_key: folder, recycle_dir_name: 'trip' }],
    });
    // Parent was in the bin as well, yet the restored folder is found under it again: restoring
    // brings back the way to the old place, too.
    const { items } = await user.command('LibDirPathGet', { dir_key: folder });
    expect(items!.map((item) => item.dir_name)).toEqual(['全部', 'parent', 'trip']);
    expect(await content(folder)).toEqual(['pic.jpg']);
  });

  it.each([
    ['inner', 'outer'],
    ['outer', 'inner'],
  ])('makes one folder again of items that come back before it, %s first', async (...order) => {
    const outer = await makeFolder('outer');
    const inner = await makeFolder('inner', outer);
    const keys: Record<string, string> = { outer, inner };
    const file = service.addFile(inner, 'a.txt', 1).key;
    service.addFile(inner, 'b.txt', 2);
    // The file goes first, then inner, then outer. This makes three separate entries, of which
    // none contains another.
    await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id: file }] });
    for (const dir_key of [inner, outer]) {
      await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key }] });
    }
    const restore = (request: object) => user.command('DiskRecycleDirFileBatchRestore', request);
    // Both folders are still deleted, so new ones have to be made for the file. The restored
    // originals must later become one with these.
    await restore({ file_list: [{ recycle_file_id: file }] });
    const { file_list } = await user.command('DiskFileBatchQuery', {
      file_list: [{ file_id: file }],
    });
    // Another b.txt in the newly made folder: when the original inner comes back with its own
    // b.txt, one of the two has to be numbered.
    service.addFile(file_list![0].pdir_key!, 'b.txt', 3);
    for (const name of order) await restore({ dir_list: [{ recycle_dir_key: keys[name] }] });
    // Looked up by the original keys. Whichever folder came back first, there is one outer with
    // one inner, and no file is lost.
    expect([await content(), await content(outer), await content(inner)]).toEqual([
      ['outer/'],
      ['inner/'],
      ['a.txt', 'b.txt', 'b(1).txt'],
    ]);
  });

  describe('while the folder of a restored file is still deleted', () => {
    let trip: string;
    let restore: (request: object) => Promise<unknown>;
    beforeEach(async () => {
      trip = await makeFolder('trip');
      restore = (request) => user.command('DiskRecycleDirFileBatchRestore', request);
    });

    /** Answers the folder that was made for the file. */
    async function restoreFileFirst(): Promise<string> {
      // The file is deleted by itself before its folder, so it can be restored while the folder
      // stays in the bin.
      const file_id = service.addFile(trip, 'a.txt').key;
      await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id }] });
      await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: trip }] });
      await restore({ file_list: [{ recycle_file_id: file_id }] });
      // The file's new parent is asked for, as the restore command isn't relied on to tell which
      // folder it has put the file in.
      const { file_list } = await user.command('DiskFileBatchQuery', { file_list: [{ file_id }] });
      return file_list![0].pdir_key!;
    }
    const share = (dir_key: string) => user.command('ZyvoShareAddV2', { dir_list: [{ dir_key }] });

    // Three ways in which somebody may already be using the made folder by its key. It may then
    // not be merged into the folder that comes back.
    it.each([
      [
        'an upload',
        (pdir_key: string) =>
          user.command('DiskFileUpload', {
            pdir_key,
            filename: 'b.txt',
            file_size: 1,
            file_sha: 'b'.repeat(40),
          }),
      ],
      ['a link', share],
      ['visitors', (dir_key: string) => user.command('ZyvoInboxAdd', { dir_item: { dir_key } })],
    ])('leaves the one that was made for it to %s', async (_, use) => {
      const made = await restoreFileFirst();
      await use(made);
      await restore({ dir_list: [{ recycle_dir_key: trip }] });
      // The original stands beside the made folder under a number, and the made one still has its
      // file under the old key.
      expect([await content(), await content(made)]).toEqual([['trip/', 'trip(1)/'], ['a.txt']]);
    });

    it('opens nothing that comes there by a link to the deleted one', async () => {
      // The link is made before the deletion and so means the original folder, not the one made
      // later for the file.
      const { share_key } = await share(trip);
      service.addFile(await restoreFileFirst(), 'private.txt');
      await restore({ dir_list: [{ recycle_dir_key: trip }] });
      const shared = await user.command('ZyvoShareDirList', { share_key, dir_key: trip });
      // The link works again after the restoring, but shows neither the restored file nor
      // private.txt.
      expect(shared.file_list).toEqual([]);
    });
  });

  it('keeps what was deleted after the list that the user had before them', async () => {
    const remove = async (name: string) => {
      const { key } = service.addFile(user.mainFolder, name, 10);
      await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id: key }] });
    };
    const list = () => user.command('DiskRecycleList', { count: 1 });
    // The time is 0 as long as the bin is empty.
    expect((await list()).latest_dtime).toBe(0);
    await remove('z');
    await remove('y');
    const { latest_dtime, total_count } = await list();
    // The page holds one item, but the total counts both.
    expect(total_count).toBe(2);
    // Deleted after the list was read, so the user hasn't seen it there. Clearing with the time of
    // that list has to spare it.
    await remove('a');
    await user.command('DiskRecycleClear', { latest_dtime });
    expect((await list()).file_list).toMatchObject([{ filename: 'a' }]);
    // Without a time the whole bin is cleared.
    await user.command('DiskRecycleClear', {});
    expect((await list()).file_list).toEqual([]);
  });

  it('pages folders before files, and frees the space of what ends or is cleared', async () => {
    const folder = await makeFolder('folder');
    const files = ['a', 'b', 'c'].map((name) => service.addFile(user.mainFolder, name, 10));
    await user.command('DiskDirFileBatchDelete', {
      dir_list: [{ dir_key: folder }],
      file_list: files.map((file) => ({ file_id: file.key })),
    });
    const page = async (start: number) => {
      const answer = await user.command('DiskRecycleList', { start, count: 2, sort_field: 2 });
      const names = [
        ...answer.dir_list!.map((item) => item.dir_name),
        ...answer.file_list!.map((item) => item.filename),
      ];
      return [names, answer.finish_flag];
    };
    // Folders and files share one count: the first page of two has the folder and one file, the
    // second the remaining two files.
    expect(await page(0)).toEqual([['folder', 'a'], false]);
    expect(await page(2)).toEqual([['b', 'c'], true]);

    await user.command('DiskRecycleDirFileClear', { file_list: [{ file_id: files[0].key }] });
    // Three files of 10 bytes were in the bin, and one of them has been cleared for good.
    expect((await user.command('DiskUserInfoGet', {})).used_space).toBe(20);
    // The user signs in anew after this jump of 31 days. With the 2 days that follow, 33 have gone
    // by since the deletion, and the rest of the bin has ended by itself.
    now += 31 * 24 * 60 * 60 * 1000;
    user = await service.signInUser(`user${users}`);
    await page(0);
    now += 2 * 24 * 60 * 60 * 1000;
    expect(await page(0)).toEqual([[], true]);
    expect((await user.command('DiskUserInfoGet', {})).used_space).toBe(0);
  });
});

describe('libraries', () => {
  it('pages on from the last file although others come and go', async () => {
    const files = [5, 4, 3, 2, 1].map((size) =>
      service.addFile(user.mainFolder, `${size}.mp4`, size),
    );
    // Sorted by size, as the expected names show. The version of one page is the starting point of
    // the next.
    const page = (local_version?: string) =>
      user.command('LibNewPageListGet', { lib_id: 4, sort_type: 4, count: 2, local_version });
    const first = await page();
    expect(first.FileItem_items!.map((item) => item.filename)).toEqual(['1.mp4', '2.mp4']);
    // Takes away a file of the first page and adds a smaller one, so the files before the second
    // page are no longer those the client has seen.
    await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id: files[4].key }] });
    service.addFile(user.mainFolder, '0.mp4', 0);
    const second = await page(first.server_version);
    expect(second.FileItem_items!.map((item) => item.filename)).toEqual(['3.mp4', '4.mp4']);
    const last = await page(second.server_version);
    expect(last.FileItem_items!.map((item) => item.filename)).toEqual(['5.mp4']);
    expect([first, second, last].map((answer) => answer.finish_flag)).toEqual([false, false, true]);
  });

  it('puts files of one time in the order of their keys, as clients do', async () => {
    const keys = [1, 2, 3, 4, 5].map((name) => service.addFile(user.mainFolder, `${name}.mp4`).key);
    // Gives all files the same time, so that their order rests on the second criterion alone.
    service.store.database.exec('UPDATE files SET modified = 1000');
    const listed: string[] = [];
    // Follows the pages of two until one says it is the last. A wrong order among equal times
    // would repeat or skip files at the page borders.
    for (let local_version: string | undefined, isDone = false; !isDone;) {
      const wanted = { lib_id: 4, sort_type: 1, is_desc_order: true, count: 2, local_version };
      const page = await user.command('LibNewPageListGet', wanted);
      listed.push(...page.FileItem_items!.map((item) => item.file_id!));
      [local_version, isDone] = [page.server_version, page.finish_flag!];
    }
    // The keys ascend although the order by time is descending.
    expect(listed).toEqual(keys.sort());
  });

  it('finds a page by an index for its order, however many other files there are', async () => {
    const { database } = service.store;
    // Only listens: the statements still run, and their text is kept for the plans below.
    const prepare = vi.spyOn(database, 'prepare');
    onTestFinished(() => prepare.mockRestore());
    for (const sort_type of [0, 1, 2, 3, 4]) {
      for (const group_id of [0, 1]) {
        await user.command('LibNewPageListGet', { lib_id: 2, sort_type, group_id, count: 1 });
      }
    }
    const texts = prepare.mock.calls.map(([text]) => text);
    // Picks the statements that read a page and leaves out whatever else the command prepares.
    const pages = texts.filter((text) => text.includes('LIMIT @count'));
    const values = { space: 1, library: 2, group: 1, count: 1 };
    const plans = pages.map((text) =>
      JSON.stringify(database.prepare(`EXPLAIN QUERY PLAN ${text}`).all(values)),
    );
    // Five orders, each with and without a group. The count has to be checked first, since an
    // empty list of plans would pass the next line.
    expect(plans).toHaveLength(10);
    expect(plans.filter((plan) => !/INDEX (library|group)_by/.test(plan))).toEqual([]);
  });

  it('keeps every picture in exactly one group', async () => {
    const [first, second] = ['1.jpg', '2.png'].map((name) =>
      service.addFile(user.mainFolder, name),
    );
    const { group_id } = await user.command('LibCreatePicGroup', { group_name: '旅行' });
    await user.command('LibBatchMovePicToGroup', {
      dst_group_id: group_id,
      items: [{ file_id: first.key }],
    });
    const groups = async () =>
      (await user.command('LibGetPicGroup', {})).groups!.map((group) => [
        group.group_id,
        group.total_count,
        group.file_item?.file_id,
      ]);
    // The first picture has left group 1 for the new one. Each group is shown with its count and
    // one of its pictures.
    expect(await groups()).toEqual([
      [1, 1, second.key],
      [group_id, 1, first.key],
    ]);
    await expect(user.command('LibCreatePicGroup', { group_name: '旅行' })).rejects.toEqual(
      refusedWith(resultCodes.pictureGroupNameTaken),
    );
    await expect(user.command('LibDeletePicGroup', { group_id: 1 })).rejects.toEqual(
      refusedWith(resultCodes.pictureGroupFixed),
    );
    await user.command('LibDeletePicGroup', { group_id });
    // Deleting a group doesn't delete its pictures: they fall back into group 1, which has both
    // again.
    expect(await groups()).toEqual([[1, 2, second.key]]);

    // Another machine may still show the deleted one, and delete it again.
    await user.command('LibCreatePicGroup', { group_name: '工作' });
    // A group was made in between so that a reused id would be noticed: the second deletion would
    // then hit the wrong group.
    await expect(user.command('LibDeletePicGroup', { group_id })).rejects.toEqual(
      refusedWith(resultCodes.pictureGroupGone),
    );
  });
});

it('finds documents by what they say, after the hits in names', async () => {
  // The text is written with an escaped ampersand, and the summary below has the plain character.
  const text = await textDocument('Budget for the 海边 trip, 100% &amp; more');
  service.addFile(user.mainFolder, 'a.docx', text);
  // A keyword of 0% would match the 1000 in here if the percent sign were taken as a wildcard.
  service.addFile(user.mainFolder, 'b.txt', Buffer.from('nothing of the kind, 1000'));
  await makeFolder('海边');
  const search = async (type: number, keyword: string) => {
    const answer = await user.command('FileSearchbyKeyWord', { type, keyword });
    return answer.search_result_list!.map(({ dir_item, file_item, search_high_light_info }) => [
      dir_item?.dir_name ?? file_item?.filename,
      search_high_light_info?.summary,
    ]);
  };
  expect(await search(0, '海边')).toEqual([['海边', '']]);
  const summary = 'Budget for the 海边 trip, 100% & more';
  // The text of a document is read some time after it was added, so the search is repeated until
  // it finds it.
  await expect.poll(() => search(10, '海边'), { timeout: 15_000 }).toEqual([['a.docx', summary]]);
  // The document says Budget with a capital, so the search by content ignores case.
  expect(await search(10, 'budget')).toEqual([['a.docx', summary]]);
  expect(await search(10, '0%')).toEqual([['a.docx', expect.stringContaining('100%')]]);
});

describe('recent activity', () => {
  // Sends the content within the command itself. It is the same for all files, so these tests
  // differ by name, folder and time alone.
  const upload = (
    filename: string,
    pdir_key = user.mainFolder,
    more?: CommandMessages['DiskFileUpload']['request'],
  ) => {
    const content = Buffer.from('content');
    return user.command('DiskFileUpload', {
      ...{ pdir_key, filename, file_size: content.length, ...more },
      file_sha: createHash('sha1').update(content).digest('hex'),
      file_data: content.toString('base64'),
    });
  };

  it('shows pictures that were uploaded in one go together, though they name no batch', async () => {
    for (const name of ['a.jpg', 'b.txt', 'c.txt', 'd.png', 'e.jpg']) await upload(name);
    // A pause of ten minutes ends the group, so the next picture gets an entry of its own.
    now += 10 * 60_000;
    await upload('later.jpg');
    const { feed_list } = await user.command('GetRecentFeedDayList', {});
    const entries = feed_list![0].feed_items!.map(({ feed_detail }) =>
      feed_detail!.file_list!.map((file) => file.filename).join(),
    );
    // The newest comes first. The group of pictures stands before c.txt because its last picture
    // came after it, and each document is told by itself.
    expect(entries).toEqual(['later.jpg', 'a.jpg,d.png,e.jpg', 'c.txt', 'b.txt']);
  });

  it('tells once a day of a document that is saved again and again, and anew once that was hidden', async () => {
    const save = () => upload('letter.txt', user.mainFolder, { file_exist_option: 3 });
    const entries = async () =>
      (await user.command('GetRecentFeedDayList', {})).feed_list!.flatMap(({ feed_items }) =>
        feed_items!.map(({ feed_id }) => feed_id!),
      );
    for (let times = 0; times < 3; times += 1) {
      // The saves lie ten minutes apart, which was enough to separate pictures above, but a
      // document saved again stays one entry.
      now += 10 * 60_000;
      await save();
    }
    const feed_id_list = await entries();
    expect(feed_id_list).toHaveLength(1);
    await user.command('BatchDelRecentFeedItem', { feed_id_list });
    expect(await entries()).toEqual([]);
    // The hidden entry must not swallow later saves: this one makes a new entry that is visible.
    await save();
    expect(await entries()).toHaveLength(1);
  });

  it('lists the rest of what an entry counted, without what has come since', async () => {
    // The entry shows ten items, so three remain to be fetched by its version.
    for (let number = 1; number <= 13; number += 1) await upload(`${number}.jpg`);
    const { feed_list } = await user.command('GetRecentFeedDayList', {});
    const [{ feed_id, version }] = feed_list![0].feed_items!;
    await upload('later.jpg');
    const listed: string[] = [];
    // Starts with the version from the day list as if it were the answer to an earlier page.
    let page: CommandAnswer<'PageGetRecentFeedDetail'> = { server_version: version };
    while (!page.finish_flag) {
      const local_version = page.server_version;
      page = await user.command('PageGetRecentFeedDetail', { feed_id, local_version, count: 2 });
      listed.push(...page.feed_info!.file_list!.map((file) => file.filename!));
    }
    // Two pages, of two and of one. The picture uploaded after the list was read doesn't appear,
    // as the version ends at the thirteenth.
    expect(listed).toEqual(['11.jpg', '12.jpg', '13.jpg']);
  });

  it('tells of an uploaded folder once, and not of each document in it', async () => {
    const make = async (dir_name: string, pdir_key: string, create_type: number) =>
      (await user.command('DiskDirCreate', { pdir_key, dir_name, create_type })).dir_key!;
    // The top folder and the one below it are made with different types, as parts of one folder
    // upload.
    const top = await make('Project', user.mainFolder, 2);
    const below = await make('sources', top, 3);
    for (const name of ['a.txt', 'b.txt', 'c.txt']) {
      // Forty seconds lie between the files, and they are still told as part of the folder.
      now += 40_000;
      await upload(name, below);
    }
    now += 10 * 60_000;
    await upload('later.txt', below);
    const { feed_list } = await user.command('GetRecentFeedDayList', {});
    const names = feed_list![0].feed_items!.map(
      ({ feed_detail: { dir_list, file_list } = {} }) =>
        dir_list?.[0]?.dir_name ?? file_list?.[0]?.filename,
    );
    // Neither sources nor the three files have entries of their own. The file that came ten
    // minutes later is no longer part of the upload and has one.
    expect(names).toEqual(['later.txt', 'Project']);
  });

  it('tells once of a film, however often its player asks for the address', async () => {
    const { key: file_id } = service.addFile(user.mainFolder, 'film.mp4');
    for (let times = 0; times < 3; times += 1) await user.command('DiskFileCloudPlay', { file_id });
    const { feed_list } = await user.command('GetRecentFeedDayList', {});
    expect(feed_list![0].feed_items).toMatchObject([{ feed_desc: '播放', file_total_num: 1 }]);
  });

  it('shows what was done day by day and forgets what is deleted or hidden', async () => {
    const first = await makeFolder('first');
    // One day on, so that the first folder is listed under another day than what follows.
    now += 24 * 60 * 60 * 1000;
    await makeFolder('second');
    // Adding the file straight to the store makes no entry; the renaming below is the first that
    // is told of it.
    const file = service.addFile(user.mainFolder, 'a.txt');
    await user.command('DiskFileRename', { file_id: file.key, filename: 'b.txt' });
    const days = async () =>
      (await user.command('GetRecentFeedDayList', {})).feed_list!.map((day) =>
        day.feed_items!.map((item) => [
          item.feed_desc,
          item.feed_detail!.dir_list![0]?.dir_name ?? item.feed_detail!.file_list![0].filename,
        ]),
      );
    // Days and the entries within them go from new to old. The entry shows the name the file has
    // now.
    expect(await days()).toEqual([
      [
        ['重命名', 'b.txt'],
        ['新建', 'second'],
      ],
      [['新建', 'first']],
    ]);
    await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: first }] });
    const { feed_list } = await user.command('GetRecentFeedDayList', {});
    await user.command('BatchDelRecentFeedItem', {
      feed_id_list: [feed_list![0].feed_items![0].feed_id!],
    });
    // The earlier day held nothing but the deleted folder and so disappears as a whole, while
    // hiding took the renaming out of the later one.
    expect(await days()).toEqual([[['新建', 'second']]]);
  });
});

it('keeps settings and the independent password of the user', async () => {
  await user.command('CloudConfigSet', { item: [{ key: 'ZV_SERVICE_TERMS_AGREED', value: '1' }] });
  const { item } = await user.command('CloudConfigGet', {
    item: [{ key: 'never' }, { key: 'ZV_SERVICE_TERMS_AGREED' }],
  });
  // A setting that was not set is answered with an empty value in its place, so the answers keep
  // the order of the question.
  expect(item!.map(({ value }) => value)).toEqual(['', '1']);

  const pwd_md5 = '0123456789abcdef0123456789abcdef';
  await user.command('PwdAdd', { pwd_md5 });
  expect((await user.command('DiskUserInfoGet', {})).is_pwd_open).toBe(true);
  // The answer has the token and nothing else, of at least 40 characters without spaces.
  expect(await user.command('PwdVerify', { pwd_md5, is_get_pwd_token: true })).toEqual({
    pwd_token: expect.stringMatching(/^\S{40,}$/),
  });
  const wrong = { pwd_md5: 'f'.repeat(32) };
  await expect(user.command('PwdDelete', wrong)).rejects.toEqual(
    refusedWith(resultCodes.wrongIndependentPassword),
  );
  // Guesses at another machine hold up only that one.
  const guesser = await service.signInUser(user.tickets.account);
  // Five wrong tries from a second sign-in of the same account. Their refusals are swallowed, as
  // the next call is what counts.
  for (let count = 0; count < 5; count += 1) {
    await guesser.command('PwdVerify', wrong).catch(() => {});
  }
  // Even the right password is turned away there now, with the seconds left to wait.
  await expect(guesser.command('PwdVerify', { pwd_md5 })).rejects.toMatchObject({
    ret: resultCodes.tooManyTries,
    message: expect.stringMatching(/请在 \d 秒后重试/),
  });
  // The first sign-in isn't held up by those tries and can still remove the password.
  await user.command('PwdDelete', { pwd_md5 });
  expect((await user.command('DiskUserInfoGet', {})).is_pwd_open).toBe(false);
});
