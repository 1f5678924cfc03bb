/*
 * Checks where an upload ends up that is to replace a file: which file's place it takes, in which
 * folder and under which name, and when it is refused. A save has two halves, the announcement and
 * the sending of its content, so that a test can move, delete or hide the file between them. The
 * outcome is read back through the service's own commands, mostly as a folder's names with their
 * SHA-1. The users, the service and the clock of `./testing` are shared, which is why tests make
 * folders, groups or users of their own.
 */
import { randomBytes } from 'node:crypto';
import { expect, it } from 'vitest';
import {
  resultCodes,
  type DiskFileUploadMsgReq,
  type DiskFileUploadMsgRsp,
  type ReplacedFile,
} from '@protocol';
import { addGroup } from '../groups/testing';
import { createSafebox } from '../safebox/testing';
import type { TestUser } from '../testing';
import { ben, clock, mira, sendBlock, service, sha1 } from './testing';

/**
 * Goes along with whatever `announce` sends. The test of two equal uploads sends its command
 * without it, and there the second file becomes `a(1)` instead of replacing `a`.
 */
const REPLACE = 3;

/**
 * An upload that is announced but not sent. The content stays at hand so that a test can look for
 * its SHA-1 in a listing afterwards.
 */
interface Sending {
  content: Buffer;
  /** Answers what the sender is told of the file. */
  end(): Promise<DiskFileUploadMsgRsp | undefined>;
}

/**
 * Random bytes give each save a SHA-1 of its own, which tells the saves apart in a listing. `more`
 * is spread last, so its `pdir_key` wins over the main folder. A refused announcement rejects
 * here.
 */
async function announce(user: TestUser, more: DiskFileUploadMsgReq): Promise<Sending> {
  const content = randomBytes(100);
  const file = { file_size: content.length, file_sha: sha1(content) };
  const announced = await user.command('DiskFileUpload', {
    pdir_key: user.mainFolder,
    file_exist_option: REPLACE,
    ...file,
    ...more,
  });
  // The content goes as a single block from offset 0. A refusal at this point doesn't reject: the
  // answer merely has no file, so tests expect undefined. Calling it again sends the same block
  // under the same key.
  const end = async () => (await sendBlock(user, announced.check_key, 0, content)).file;
  return { content, end };
}

/**
 * Maps names to SHA-1. Compared with `toEqual`, it also proves that no further file lies in the
 * folder; folders in it don't show.
 */
async function contentsOf(user: TestUser, folder: string): Promise<Record<string, string>> {
  const request = { dir_list: [{ dir_key: folder }] };
  const { dir_list: [listing] = [] } = await user.command('DiskDirBatchList', request);
  return Object.fromEntries(listing.file_list!.map((file) => [file.filename, file.file_sha]));
}

async function makeFolder(name: string): Promise<string> {
  const request = { pdir_key: mira.mainFolder, dir_name: name };
  return (await mira.command('DiskDirCreate', request)).dir_key!;
}

/**
 * The file is put there without an upload. `first` is the SHA-1 of the version that a sender
 * starts from, and tests put it at the head of `file_sha`.
 */
async function addLetter(name: string) {
  const folder = await makeFolder(name);
  const first = Buffer.from(`Dear ${name}`);
  const { key } = service.addFile(folder, 'letter', first);
  return { folder, key, first: sha1(first) };
}

// Both saves know only `first`. When the second ends, the file already has the content of the
// first save, which is not in its list, so `fileToReplace` finds nothing to replace and a numbered
// file arises.
it('keeps the texts of two who save at once, and tells both of the second file', async () => {
  const { folder, key, first } = await addLetter('both');
  const replaced_file = { file_id: key, file_sha: [first], anywhere: true };
  const save = () => announce(mira, { pdir_key: folder, filename: 'letter', replaced_file });
  const [one, other] = [await save(), await save()];
  expect(await one.end()).toMatchObject({ file_id: key, filename: 'letter' });
  const end = await other.end();
  expect(end).toMatchObject({ filename: 'letter(1)', pdir_key: folder });
  expect(end?.file_id).not.toBe(key);
  // Sending the last block once more must give the same answer and no third file, as the listing
  // below confirms.
  expect(await other.end()).toEqual(end);
  expect(await contentsOf(mira, folder)).toEqual({
    letter: sha1(one.content),
    'letter(1)': sha1(other.content),
  });
  const besideLetter = async () => {
    const request = { file_list: [{ file_id: key }] };
    return (await mira.command('DiskFileBatchDownload', request)).file_list![0]!.beside ?? [];
  };
  expect(await besideLetter()).toEqual([{ file_id: end?.file_id, filename: 'letter(1)' }]);
  // A file is replaced only if its present SHA-1 is the arriving one or in the sender's list. So
  // `known` has to grow by each save: the second round would otherwise not recognize what the
  // first one wrote.
  const known = [first, sha1(one.content)];
  // The second file is still told of after one more save of the letter, and no longer after two.
  for (const beside of [1, 0]) {
    const next = await announce(mira, {
      pdir_key: folder,
      filename: 'letter',
      replaced_file: { ...replaced_file, file_sha: known },
    });
    known.push(sha1(next.content));
    expect(await next.end()).toMatchObject({ file_id: key });
    expect(await besideLetter()).toHaveLength(beside);
  }
});

// The last save lists the contents of Ben and of `lost`, but not that of the letter, so
// `earlierSave` looks among the files beside it. Ben's is passed over because its uploader is
// another, `other` because its SHA-1 isn't listed. `lost` fits and is replaced, which leaves four
// files of five saves.
it('has a save take the place of the one before, which became a second file unheard, and of no other', async () => {
  const { key: pdir_key } = await addGroup(service, 'letters', mira, [ben]);
  const first = Buffer.from('Dear all');
  const { key: file_id } = service.addFile(pdir_key, 'letter', first);
  const save = async (user: TestUser, ...known: string[]) => {
    const replaced_file = { file_id, file_sha: [sha1(first), ...known], anywhere: true };
    const { content, end } = await announce(user, { pdir_key, filename: 'letter', replaced_file });
    return { sha: sha1(content), name: (await end())?.filename };
  };
  const elsewhere = await save(mira);
  const bens = await save(ben);
  const lost = await save(mira);
  const other = await save(mira);
  const next = await save(mira, bens.sha, lost.sha);
  expect(next.name).toBe(lost.name);
  expect(await contentsOf(mira, pdir_key)).toEqual({
    letter: elsewhere.sha,
    [bens.name!]: bens.sha,
    [other.name!]: other.sha,
    [next.name!]: next.sha,
  });
});

// A deleted file can't be replaced, so `lost` becomes a new file, and its name is free again. The
// next save finds it by its SHA-1. `copy` has the same content but didn't come from a save of this
// document, so it must stay as it is.
it('has it do so too where the document was deleted meanwhile, and spares a deliberate copy', async () => {
  const { folder, key, first } = await addLetter('gone');
  await mira.command('DiskDirFileBatchDelete', { file_list: [{ file_id: key }] });
  const save = async (...known: string[]) => {
    const replaced_file = { file_id: key, file_sha: [first, ...known], anywhere: true };
    const sending = await announce(mira, { pdir_key: folder, filename: 'letter', replaced_file });
    await sending.end();
    return sending.content;
  };
  const lost = await save();
  service.addFile(folder, 'copy', lost);
  const next = await save(sha1(lost));
  expect(await contentsOf(mira, folder)).toEqual({ letter: sha1(next), copy: sha1(lost) });
});

// Each row has its title, what is added to `replaced_file`, a change made between announcement and
// end, and the names expected afterwards, first in the folder `away` and then in the original one.
// Names are joined by commas; an empty text means an empty folder.
it.each<
  [
    string,
    Pick<ReplacedFile, 'anywhere'>,
    (key: string, away: string) => Promise<unknown>,
    string[],
  ]
>([
  [
    'follows a file that is moved and renamed',
    { anywhere: true },
    async (file_id, dst_pdir_key) => {
      // The sender still says `letter` at the end, yet the file keeps `brief`: when a file is
      // followed, its present name counts, not the one that was sent.
      await mira.command('DiskFileRename', { file_id, filename: 'brief' });
      await mira.command('DiskDirFileBatchMove', { file_list: [{ file_id }], dst_pdir_key });
    },
    ['brief', ''],
  ],
  [
    'stays in its folder when only that name was to be replaced',
    {},
    (file_id, dst_pdir_key) =>
      mira.command('DiskDirFileBatchMove', { file_list: [{ file_id }], dst_pdir_key }),
    ['letter', 'letter'],
  ],
  [
    'becomes a file of its own when the other is deleted',
    { anywhere: true },
    (file_id) => mira.command('DiskDirFileBatchDelete', { file_list: [{ file_id }] }),
    ['', 'letter'],
  ],
  [
    'spares an unrelated file that has taken the name',
    { anywhere: true },
    async (file_id) => {
      // The folder has to be asked for before the deletion, since this function gets only the
      // file's key and the other folder.
      const { file_list: [item] = [] } = await mira.command('DiskFileBatchQuery', {
        file_list: [{ file_id }],
      });
      await mira.command('DiskDirFileBatchDelete', { file_list: [{ file_id }] });
      // The name now belongs to another file. The upload looks for its file by key and not by
      // name, so it leaves this one alone and gets a number.
      service.addFile(item.pdir_key!, 'letter', Buffer.from('unrelated'));
    },
    ['', 'letter,letter(1)'],
  ],
])('%s while it is sent', async (name, where, change, [moved, stayed]) => {
  const { folder, key, first } = await addLetter(name);
  const away = await makeFolder(`${name}, away`);
  const replaced_file = { file_id: key, file_sha: [first], ...where };
  const { end, content } = await announce(mira, {
    pdir_key: folder,
    filename: 'letter',
    replaced_file,
  });
  // The announcement was made for the old state. Destination and file to replace must therefore be
  // settled anew at the end.
  await change(key, away);
  const { file_id, pdir_key } = (await end())!;
  const [here, there] = [await contentsOf(mira, folder), await contentsOf(mira, away)];
  expect([Object.keys(there).join(), Object.keys(here).join()]).toEqual([moved, stayed]);
  // Only the first row ends in the old file. In the second one a `letter` lies in `away` too, but
  // that is the untouched original, and the save is a new file in the folder.
  const isFollowed = moved === 'brief';
  expect([file_id === key, pdir_key]).toEqual([isFollowed, isFollowed ? away : folder]);
  expect(Object.values(isFollowed ? there : here)).toContain(sha1(content));
});

it('follows no file into the safebox or out of it, but tells where to send it', async () => {
  const { folder, key, first } = await addLetter('hidden');
  const { top } = await createSafebox(mira, 'open1');
  const save = (pdir_key: string) => {
    const in_safebox = pdir_key === top;
    const replaced_file = { file_id: key, file_sha: [first], anywhere: true, in_safebox };
    return announce(mira, { pdir_key, filename: 'letter', replaced_file });
  };
  // Both are announced while the file still lies outside, one to end soon after the move, the
  // other after the clock has moved on.
  const [begun, ended] = [await save(folder), await save(folder)];
  await mira.command('SafeBoxMoveIn', { file_list: [{ file_id: key }] });
  const sealed = { ret: resultCodes.safeTokenEnded };
  await expect(save(folder)).rejects.toMatchObject(sealed);
  expect(await ended.end()).toBeUndefined();
  const inside = await save(top);
  expect(await inside.end()).toMatchObject({ file_id: key, pdir_key: top });

  // Ten minutes later the save into the safebox is refused as well, although the same one has just
  // succeeded.
  clock.now += 600_000;
  for (const place of [folder, top]) await expect(save(place)).rejects.toMatchObject(sealed);
  expect(await begun.end()).toBeUndefined();
  expect(await contentsOf(mira, folder)).toEqual({});

  const { files, folders } = service.store;
  // Moves the file out directly in the store. The sender still takes it for one in the safebox, so
  // the answer is now `otherSpace` instead of `safeTokenEnded`.
  files.move(files.byKey(key)!, folders.byKey(folder)!, 'letter');
  await expect(save(top)).rejects.toMatchObject({ ret: resultCodes.otherSpace });
});

it.each<[string, (user: TestUser, dir_key: string, file_id: string) => Promise<unknown>]>([
  [
    'with its folder',
    (user, dir_key) => user.command('SafeBoxMoveIn', { dir_list: [{ dir_key }] }),
  ],
  [
    'and whose old folder is gone for good',
    async (user, dir_key, file_id) => {
      await user.command('SafeBoxMoveIn', { file_list: [{ file_id }] });
      await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key }] });
      await user.command('DiskRecycleClear', {});
    },
  ],
])('lays no save of a file open that has gone into the safebox %s', async (how, goIn) => {
  // Each row needs a user with a new safebox; the first becomes `with-its-folder`.
  const user = await service.addUser(how.replaceAll(' ', '-'));
  await createSafebox(user, 'open1');
  const work = { pdir_key: user.mainFolder, dir_name: 'Work' };
  const { dir_key: pdir_key = '' } = await user.command('DiskDirCreate', work);
  const first = Buffer.from('Dear Ann');
  const { key: file_id } = service.addFile(pdir_key, 'letter', first);
  await goIn(user, pdir_key, file_id);
  const save = (in_safebox?: boolean) => {
    const replaced_file = { file_id, file_sha: [sha1(first)], anywhere: true, in_safebox };
    // The old folder's key is sent on purpose, even where that folder is gone. The safebox must be
    // considered before the folder is looked up, or the refusal would be a different one.
    return announce(user, { pdir_key, filename: 'letter', replaced_file });
  };
  const sealed = { ret: resultCodes.safeTokenEnded };
  await expect(save(false)).rejects.toMatchObject(sealed);
  // Older clients don't say what they take it for.
  for (const known of [true, undefined]) expect((await save(known)).end).toBeTypeOf('function');
  clock.now += 600_000;
  for (const known of [false, true, undefined])
    await expect(save(known)).rejects.toMatchObject(sealed);
});

// The file no longer has a folder to which a save could follow it. So a sender who doesn't say
// where they take it to be is refused here, while in the test before they were let through.
it.each(['its folder', 'it'])(
  'lays no save of a file open that was deleted in the safebox, with %s',
  async (what) => {
    // The length makes the names differ: `sealed-10` and `sealed-2`.
    const user = await service.addUser(`sealed-${what.length}`);
    const { top, safe_token } = await createSafebox(user, 'open1');
    const work = { pdir_key: user.mainFolder, dir_name: 'Work' };
    const { dir_key = '' } = await user.command('DiskDirCreate', work);
    const first = Buffer.from('Dear Ann');
    const { key: file_id } = service.addFile(dir_key, 'letter', first);
    const save = (pdir_key: string, in_safebox?: boolean) => {
      const replaced_file = { file_id, file_sha: [sha1(first)], anywhere: true, in_safebox };
      return announce(user, { pdir_key, filename: 'letter', replaced_file });
    };
    const begun = await save(user.mainFolder, false);
    const items = what === 'it' ? { file_list: [{ file_id }] } : { dir_list: [{ dir_key }] };
    await user.command('SafeBoxMoveIn', items);
    await user.command('SafeBoxDirFileBatchDel', { safe_req: items, safe_token });

    expect(await begun.end()).toBeUndefined();
    for (const known of [false, undefined]) {
      const sealed = { ret: resultCodes.safeTokenEnded };
      await expect(save(user.mainFolder, known)).rejects.toMatchObject(sealed);
    }
    // Whoever knows that it was in the safebox may save it again, and it comes back there.
    expect(await (await save(top, true)).end()).toMatchObject({ pdir_key: top });
  },
);

it('tells the members of a group who has changed a file there and when, and whether they may replace it', async () => {
  const group = await addGroup(service, 'trip', mira, [ben]);
  const { key: file_id } = service.addFile(group.key, 'plan', Buffer.from('plan'));
  // Sets the time of the change apart from that of the file's creation, so `upload_time` can only
  // come from the upload.
  clock.now += 60_000;
  // Without `replaced_file` the file is found by its name in the folder.
  const plan = { pdir_key: group.key, filename: 'plan', file_attr_mtime: 1000 };
  await (await announce(mira, plan)).end();
  const request = { file_list: [{ file_id }] };
  const [forMira, forBen] = await Promise.all(
    [mira, ben].map(async (user) => (await user.command('DiskFileBatchQuery', request)).file_list),
  );
  const ext_info = {
    upload_uin: mira.tickets.uin,
    upload_nickname: 'mira',
    upload_time: clock.now,
  };
  expect(forMira).toMatchObject([{ may_replace: true, ext_info }]);
  expect(forBen).toMatchObject([{ may_replace: false, ext_info, file_mtime: 1000 }]);
});

it.each([
  ['saves', true],
  ['replaces', false],
])(
  "leaves a member's document theirs when the group's owner %s it, and names the owner",
  async (how, anywhere) => {
    const tom = await service.addUser(`tom-${how}`);
    const group = await addGroup(service, 'trip', mira, [ben, tom]);
    const letter = { pdir_key: group.key, filename: 'letter' };
    const first = await announce(ben, letter);
    const { file_id } = (await first.end())!;
    const replaced_file = { file_id, file_sha: [sha1(first.content)], anywhere };
    const hers = await announce(mira, { ...letter, replaced_file });
    await hers.end();
    const seenBy = async (user: TestUser) =>
      (await user.command('DiskFileBatchQuery', { file_list: [{ file_id }] })).file_list![0];
    const ext_info = { owner_uin: ben.tickets.uin, upload_uin: mira.tickets.uin };
    const file_sha = sha1(hers.content);
    expect(await seenBy(ben)).toMatchObject({ file_sha, ext_info, may_replace: true });
    expect(await seenBy(tom)).toMatchObject({ file_sha, ext_info, may_replace: false });

    // Tom and Ben both name the present content, so it is the missing right that gives Tom a
    // separate file. He has to go first: after Ben's save, the content would be unknown to him as
    // well.
    const next = { ...letter, replaced_file: { file_id, file_sha: [file_sha], anywhere } };
    expect((await (await announce(tom, next)).end())?.file_id).not.toBe(file_id);
    expect((await (await announce(ben, next)).end())?.file_id).toBe(file_id);
  },
);

// Both uploads have the same SHA-1, so cancelling one must not take the content from the other.
// Repeating an announcement, under the sender's own name for it or the `file_id` answered, finds
// the same upload again.
it('goes on with one of two equal uploads when the other is cancelled', async () => {
  const content = randomBytes(100);
  const pdir_key = await makeFolder('equal');
  const file = { pdir_key, filename: 'a', file_size: 100, file_sha: sha1(content) };
  const send = (file_id: string) => mira.command('DiskFileUpload', { ...file, file_id });
  const [one, other] = [await send('first'), await send('second')];
  expect((await send('second')).check_key).toBe(other.check_key);
  expect((await send(other.file_id!)).check_key).toBe(other.check_key);
  await mira.command('DiskTempFileBatchDelete', { file_list: [{ file_id: one.file_id }] });
  const third = await send('third');
  for (const { check_key } of [other, third]) {
    const answer = await sendBlock(mira, check_key, 0, content);
    expect(answer).toMatchObject({ retcode: 0, processed: 100 });
  }
  expect(Object.keys(await contentsOf(mira, pdir_key))).toEqual(['a', 'a(1)']);
});

// `mine` is no key of the drive but the sender's name for the document. Saving under it twice must
// lead to one file, beside its neighbour in `away` although `folder` is sent.
it('brings a new document beside another, wherever that is, and knows it again by what its sender calls it', async () => {
  const { folder, key: beside } = await addLetter('company');
  const away = await makeFolder('away');
  await mira.command('DiskDirFileBatchMove', {
    file_list: [{ file_id: beside }],
    dst_pdir_key: away,
  });
  const sent: string[] = [];
  const save = async () => {
    const replaced_file = { file_id: 'mine', file_sha: ['', ...sent], anywhere: true, beside };
    const saving = await announce(mira, { pdir_key: folder, filename: 'plan', replaced_file });
    // Added after the announcement, so the second save lists the first one's content and may
    // replace it.
    sent.push(sha1(saving.content));
    return saving;
  };
  // Nobody hears of the first end, nor of the name that others have given it.
  const first = await (await save()).end();
  await mira.command('DiskFileRename', { file_id: first?.file_id, filename: 'our plan' });
  const second = await (await save()).end();
  expect(second).toMatchObject({ file_id: first?.file_id, pdir_key: away, filename: 'our plan' });
  expect(await contentsOf(mira, away)).toMatchObject({ 'our plan': sent.at(-1) });
  // The neighbour and one new document; a third entry would mean that the second save wasn't
  // recognized.
  expect(Object.keys(await contentsOf(mira, away))).toHaveLength(2);
  expect(await contentsOf(mira, folder)).toEqual({});
});

// The new document follows its neighbour's place but keeps the name that was sent. The user is a
// new one, so their main folder can be expected to be empty at the end.
it('leaves no new document outside whose neighbour has gone into the safebox', async () => {
  const user = await service.addUser('keeper');
  const { top } = await createSafebox(user, 'open1');
  const { key: beside } = service.addFile(user.mainFolder, 'secret', Buffer.from('secret'));
  await user.command('SafeBoxMoveIn', { file_list: [{ file_id: beside }] });
  const save = (pdir_key: string, in_safebox: boolean) => {
    const replaced_file = { file_id: 'mine', file_sha: [''], anywhere: true, beside, in_safebox };
    return announce(user, { pdir_key, filename: 'plan', replaced_file });
  };
  const sealed = { ret: resultCodes.safeTokenEnded };
  await expect(save(user.mainFolder, false)).rejects.toMatchObject(sealed);
  const inside = await save(top, true);
  expect(await inside.end()).toMatchObject({ filename: 'plan', pdir_key: top });
  expect(await contentsOf(user, user.mainFolder)).toEqual({});
});
