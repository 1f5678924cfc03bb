/*
 * Drives uploads, downloads, archives and small pictures over HTTP against a running test service.
 * Most tests announce a content, send its blocks under the `check_key` they were given, and look
 * at the folder's listing or the data folder afterwards. The service, its users mira and ben and
 * the clock are shared, so files stay for later tests: ben's `empty` and mira's `kept` are used
 * again further down, and the order matters. Tests that stop a service start one of their own.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, it, vi } from 'vitest';
import { fromBuffer } from 'yauzl';
import { resultCodes, type DiskFileUploadMsgReq } from '@protocol';
import { ActivityAction } from '../store/activity';
import { post, startTestService, type TestService, type TestUser } from '../testing';
import { BlobStore } from './blobStore';
import { lacksDiskRoom } from './diskRoom';
import { IncomingFile } from './incomingFile';
import { ben, clock, mira, sendBlock, service, sha1 } from './testing';

const blockSize = 1 << 20;

/**
 * `more` is spread last, so a test can replace the folder or digest as well as add options.
 */
function announce(user: TestUser, name: string, content: Buffer, more: DiskFileUploadMsgReq = {}) {
  return user.command('DiskFileUpload', {
    pdir_key: user.mainFolder,
    filename: name,
    file_size: content.length,
    file_sha: sha1(content),
    ...more,
  });
}

/**
 * Without a `check_key` no bytes are wanted and the loop is skipped. Block answers are not looked
 * at: a refused upload shows in what `find` returns. That looks in the main folder, so after an
 * upload to another folder the result does not tell of it.
 */
async function upload(user: TestUser, name: string, content: Buffer, more?: DiskFileUploadMsgReq) {
  const { check_key } = await announce(user, name, content, more);
  for (let from = 0; check_key && from < content.length; from += blockSize) {
    await sendBlock(user, check_key, from, content.subarray(from, from + blockSize));
  }
  return find(user, name);
}

/**
 * Lists the main folder only, and gives undefined when no file there has the name.
 */
async function find(user: TestUser, name: string) {
  const { dir_list: [listing] = [] } = await user.command('DiskDirBatchList', {
    dir_list: [{ dir_key: user.mainFolder }],
  });
  return listing.file_list!.find(({ filename }) => filename === name);
}

/**
 * The file must lie in the main folder. The address and the cookie belong together; for an
 * ordinary download neither opens the content alone.
 */
async function addressOf(user: TestUser, name: string, type = 0) {
  const { file_list: [item] = [] } = await user.command('DiskFileBatchDownload', {
    file_list: [{ file_id: (await find(user, name))!.file_id }],
    download_type: type,
  });
  return { url: item.download_url!, cookie: `${item.cookie_name}=${item.cookie_value}` };
}

it('says of a file that nobody has read yet whether it can fit, and keeps no place for it', async () => {
  // A user of her own, since the limit of 10 bytes would stop the uploads of other tests.
  const user = await service.addUser('vera');
  service.store.accounts.setTotalSpace(user.tickets.uin, 10);
  // No digest is sent, as the file has not been read yet.
  const ask = (file_size: number) =>
    user.command('DiskFileUpload', { pdir_key: user.mainFolder, filename: 'film', file_size });
  await expect(ask(11)).rejects.toMatchObject({ ret: resultCodes.noSpaceLeft });
  // Each ask would fill the whole drive, so the second passes only if the first has kept no place.
  // The empty answer also holds no `check_key`.
  expect([await ask(10), await ask(10)]).toEqual([{}, {}]);
  // A client that has crashed asks anew for what has its place.
  await announce(user, 'film', randomBytes(10));
  expect(await ask(10)).toEqual({});
});

it('lets a file be read for a full drive when what it replaces may have the same content', async () => {
  const user = await service.addUser('rosa');
  const content = randomBytes(10);
  const { file_id, file_sha = '' } = (await upload(user, 'film', content))!;
  // Set after the upload, so the drive is exactly full: 10 of 10 bytes.
  service.store.accounts.setTotalSpace(user.tickets.uin, 10);
  // Names the file to be replaced by id and digest, but gives no digest for the new content unless
  // `more` brings one.
  const replace = (file_size: number, more = {}) =>
    user.command('DiskFileUpload', {
      ...{ pdir_key: user.mainFolder, filename: 'film', file_size },
      ...{ file_exist_option: 3, replaced_file: { file_id, file_sha: [file_sha] }, ...more },
    });
  const refusal = { ret: resultCodes.noSpaceLeft };
  // Nine bytes cannot be the ten that are stored, so this would be a new content, for which there
  // is no room.
  await expect(replace(9)).rejects.toMatchObject(refusal);
  // By its name alone no file is known to have that content already.
  await expect(replace(10, { replaced_file: undefined })).rejects.toMatchObject(refusal);
  expect(await replace(10)).toEqual({});
  // With the digest the content proves to be the same. The file takes the new time but keeps its
  // id and stays at version 1.
  const again = await replace(10, { file_sha, file_attr_mtime: 5 });
  expect(again).toMatchObject({ file_exist: true, file_id });
  expect(await find(user, 'film')).toMatchObject({ file_mtime: 5, file_version: 1 });
});

it('takes blocks in any order, and makes the file with the last one', async () => {
  const content = randomBytes(3 * blockSize + 5);
  const { check_key: key = '', file_exist } = await announce(mira, 'a', content);
  expect(file_exist).toBe(false);
  // Index 3 is the tail of 5 bytes, and index 1 is the block that closes the last gap.
  const order = [3, 0, 2, 1];
  const answers = [];
  for (const index of order) {
    const block = content.subarray(index * blockSize, (index + 1) * blockSize);
    answers.push((await sendBlock(mira, key, index * blockSize, block)).processed);
    if (index !== 1) expect(await find(mira, 'a')).toBeUndefined();
  }
  // `processed` counts the bytes that lie without a gap from the start: none after the tail, one
  // block after block 0, still one after block 2, and all after block 1.
  expect(answers).toEqual([0, blockSize, blockSize, content.length]);
  expect(await find(mira, 'a')).toMatchObject({
    file_sha: sha1(content),
    file_size: content.length,
  });
  const md5 = createHash('md5').update(content).digest('hex');
  // The MD5 may come later than the file itself, so it is polled for.
  await expect.poll(async () => (await find(mira, 'a'))!.file_md5).toBe(md5);
  // An empty block after the end still gets the full count, so a sender can ask once more how the
  // upload ended.
  expect(await sendBlock(mira, key, 0, Buffer.alloc(0))).toMatchObject({
    processed: content.length,
    retcode: 0,
  });
});

it("lets nobody change another's file by sending a part of the same content twice", async () => {
  const content = randomBytes(2 * blockSize);
  await upload(mira, 'precious', content);
  // Ben knows the digest but does not have the content, so he is given a key and has to send the
  // bytes.
  const { check_key: key = '' } = await announce(ben, 'forged', content);
  await sendBlock(ben, key, 0, content.subarray(0, blockSize));
  // Starts 6 bytes before the end of the first block, so `forged` falls on bytes that have already
  // come. The rest is right and ends 6 bytes before the end of the content, which leaves the
  // upload open for one more block.
  const overlapping = Buffer.concat([Buffer.from('forged'), content.subarray(blockSize, -6)]);
  await sendBlock(ben, key, blockSize - 6, overlapping);
  const last = await sendBlock(ben, key, content.length - 6, content.subarray(-6));
  expect(last).toMatchObject({ retcode: 0, processed: content.length });
  // Mira's file has the same digest and so the same stored content; it must still give back her
  // bytes.
  const { url, cookie } = await addressOf(mira, 'precious');
  const stored = await (await fetch(url, { headers: { cookie } })).arrayBuffer();
  expect(sha1(Buffer.from(stored))).toBe(sha1(content));
});

it('takes a content without its bytes only from someone who has it', async () => {
  const content = randomBytes(100);
  await upload(mira, 'own', content);
  expect(await announce(mira, 'again', content)).toMatchObject({ file_exist: true });
  // Knowing the digest is not enough: ben has no file with this content, so he has to send it.
  expect(await announce(ben, 'stolen', content)).toMatchObject({ file_exist: false });
  // An empty content has no bytes to send, so it is there for everybody.
  expect(await announce(ben, 'empty', Buffer.alloc(0))).toMatchObject({ file_exist: true });
  const { url, cookie } = await addressOf(ben, 'empty');
  expect((await fetch(url, { headers: { cookie } })).status).toBe(200);
});

it('refuses what was not announced', async () => {
  const content = randomBytes(blockSize + 1);
  const { check_key: key = '' } = await announce(mira, 'other', content);
  // The first two get the same code, so ben cannot tell a key of mira's from one that does not
  // exist. The third block starts 5 bytes before the end and is 10 long, so it reaches 5 bytes too
  // far.
  const codes = {
    foreign: (await sendBlock(ben, key, 0, content.subarray(0, 10))).retcode,
    unknown: (await sendBlock(mira, 'nothing', 0, content.subarray(0, 10))).retcode,
    beyond: (await sendBlock(mira, key, content.length - 5, content.subarray(0, 10))).retcode,
  };
  expect(codes).toEqual({
    foreign: resultCodes.uploadGone,
    unknown: resultCodes.uploadGone,
    beyond: resultCodes.uploadMismatch,
  });
  // The wrong bytes have the right length. The test expects the mismatch with the last block, when
  // the digest of the whole can be compared.
  await sendBlock(mira, key, 0, randomBytes(blockSize));
  const last = await sendBlock(mira, key, blockSize, content.subarray(blockSize));
  expect(last.retcode).toBe(resultCodes.uploadMismatch);
  expect(await find(mira, 'other')).toBeUndefined();
});

it('refuses a file at its next block when its folder has been deleted on the way, however far up', async () => {
  const folder = { pdir_key: mira.mainFolder, dir_name: 'Films' };
  const { dir_key: above } = await mira.command('DiskDirCreate', folder);
  const inner = await mira.command('DiskDirCreate', { pdir_key: above, dir_name: 'New' });
  const content = randomBytes(3 * blockSize);
  // The upload goes into the inner folder, while the one above it is deleted. The second of three
  // blocks must hear of it, not just the last.
  const { check_key = '' } = await announce(mira, 'film', content, { pdir_key: inner.dir_key });
  const send = (from: number) =>
    sendBlock(mira, check_key, from, content.subarray(from, from + blockSize));
  expect((await send(0)).retcode).toBe(0);
  await mira.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: above }] });
  expect((await send(blockSize)).retcode).toBe(resultCodes.folderGone);
});

it('replaces a file, or keeps both with a number, as the sender wishes', async () => {
  const first = await upload(mira, 'doc.txt', randomBytes(10));
  // Option 3 keeps the id and raises the version to 2. Option 6, used below, leaves the old file
  // alone and numbers the new one.
  const replaced = await upload(mira, 'doc.txt', randomBytes(20), { file_exist_option: 3 });
  expect(replaced).toMatchObject({ file_id: first!.file_id, file_size: 20, file_version: 2 });
  await upload(mira, 'doc.txt', randomBytes(30), { file_exist_option: 6 });
  expect(await find(mira, 'doc(1).txt')).toMatchObject({ file_size: 30 });
});

it.each([6, 3])('announces the id that the file then has (option %i)', async (option) => {
  const name = `announced ${option}`;
  // Option 3 needs a file to replace, whose id the announcement must then name. With option 6 the
  // name is still free, and the id belongs to a file that is yet to be made.
  if (option === 3) await upload(mira, name, randomBytes(5));
  const content = randomBytes(10);
  const more = { file_exist_option: option };
  const { file_id, check_key = '' } = await announce(mira, name, content, more);
  await sendBlock(mira, check_key, 0, content);
  expect(await find(mira, name)).toMatchObject({ file_id });
});

it('takes a small content with its announcement, but not under the digest of another', async () => {
  const content = randomBytes(100_000);
  // As long as the real content, so only the digest can tell them apart.
  const forged = { file_data: randomBytes(content.length).toString('base64') };
  await expect(announce(mira, 'enclosed', content, forged)).rejects.toMatchObject({
    ret: resultCodes.uploadMismatch,
  });
  // Option 6 alone would make a numbered copy each time. The same `upload_id` marks the second
  // announcement as a repetition, which gets the first one's answer.
  const own = { file_exist_option: 6, upload_id: 'own' };
  const repeated = { ...own, file_data: content.toString('base64') };
  const answer = await announce(mira, 'enclosed', content, repeated);
  expect(answer.file_exist).toBe(true);
  expect(await announce(mira, 'enclosed', content, repeated)).toEqual(answer);
  const bringEmpty = () => announce(mira, 'empty', Buffer.alloc(0), own);
  expect(await bringEmpty()).toEqual(await bringEmpty());
  const sha = sha1(content);
  // Contents lie in folders named by the first two digits of their SHA-1.
  expect(readFileSync(join(service.dataFolder, 'blobs', sha.slice(0, 2), sha))).toEqual(content);
});

it('keeps a content that comes with its announcement only as long as a file needs it', async () => {
  const enclosed = randomBytes(100);
  const file_data = enclosed.toString('base64');
  const sha = sha1(enclosed);
  const isStored = () => existsSync(join(service.dataFolder, 'blobs', sha.slice(0, 2), sha));
  const bring = (name: string) => announce(mira, name, enclosed, { file_data });
  // The name is refused, and the content that came along must not stay behind without a file.
  await expect(bring('a/b')).rejects.toThrow();
  expect(isStored()).toBe(false);
  // Both bring the same content at once, and one is refused. Its tidying up must not take away
  // what the file `wanted` needs. `allSettled` waits for both although one of them fails.
  await Promise.allSettled([bring('wanted'), bring('a/b')]);
  expect(isStored()).toBe(true);
});

it('takes small contents ahead of their announcements, for whoever sent them alone', async () => {
  const contents = [randomBytes(100), randomBytes(2000), randomBytes(30)];
  const paths = contents.map((each) => {
    const sha = sha1(each);
    return join(service.dataFolder, 'blobs', sha.slice(0, 2), sha);
  });
  // One body carries all contents, and `sizes` says where to cut it: 100, 2000 and 30 put the cuts
  // at 100 and 2100.
  const send = ({ authorization }: TestUser, sizes: number[]) =>
    post(`${service.address}/contents?sizes=${sizes.join()}`, Buffer.concat(contents), {
      authorization,
    });
  const sizes = contents.map(({ length }) => length);
  const stranger = { ...mira, authorization: 'Ticket 1 x' };
  expect((await send(stranger, sizes)).status).toBe(403);
  // The sizes add up to 2131, but the body has 2130 bytes.
  expect((await send(mira, [...sizes, 1])).status).toBe(400);
  expect((await send(mira, sizes)).status).toBe(200);
  const [first, second] = contents;
  // The content is already stored, but mira sent it, so ben is told to bring his own.
  expect((await announce(ben, 'ahead', first)).file_exist).toBe(false);
  expect((await announce(mira, 'ahead', first)).file_exist).toBe(true);
  expect(await find(mira, 'ahead')).toMatchObject({ file_sha: sha1(first), file_size: 100 });
  await expect(announce(mira, 'a/b', second)).rejects.toThrow();
  // The first now belongs to a file, the second went with its refused announcement, and the third
  // still waits for one.
  expect(paths.map((path) => existsSync(path))).toEqual([true, false, true]);
  // The content was dropped with the refusal, so a new announcement has to bring it again.
  expect((await announce(mira, 'later', second)).file_exist).toBe(false);
});

it('leaves no content behind that nobody has announced when it stops', async () => {
  const own = await startTestService();
  const { authorization } = await own.addUser('mira');
  const content = randomBytes(100);
  await post(`${own.address}/contents?sizes=100`, content, { authorization });
  const path = join(own.dataFolder, 'blobs', sha1(content).slice(0, 2), sha1(content));
  expect(existsSync(path)).toBe(true);
  // `close` leaves the data folder in place, so the test can look into it and has to remove it
  // itself.
  await own.close();
  expect(existsSync(path)).toBe(false);
  rmSync(own.dataFolder, { recursive: true });
});

it('makes no second file for a sender who never heard that the first had arrived', async () => {
  const content = randomBytes(10);
  const { file_id } = (await upload(mira, 'once', content))!;
  // With the id it was given before, the sender gets the finished file back instead of a second
  // one.
  const again = await announce(mira, 'once', content, { file_id });
  expect(again).toMatchObject({ file_exist: true, file_id, filename: 'once' });

  const other = randomBytes(10);
  const file_data = other.toString('base64');
  const keepBoth = { file_exist_option: 6, file_data, upload_id: 'beside' };
  const beside = await announce(mira, 'once', other, keepBoth);
  expect(beside.filename).toBe('once(1)');
  // Sent with neither option nor `upload_id`, yet it finds `once(1)`: that file has this content
  // and got its number because `once` was taken.
  expect(await announce(mira, 'once', other)).toEqual(beside);
  expect(await announce(mira, 'once', other, keepBoth)).toEqual(beside);
});

it('knows a file again whose sender has not heard of it, wherever others have put it meanwhile', async () => {
  const content = randomBytes(10);
  const file_data = content.toString('base64');
  // The same `upload_id` stands for the same wish, however often it is sent.
  const send = (upload_id: string) =>
    announce(mira, 'moved', content, { file_exist_option: 6, file_data, upload_id });
  const { file_id = '' } = await send('lost');
  const { dir_key: other } = await mira.command('DiskDirCreate', {
    pdir_key: mira.mainFolder,
    dir_name: 'Moved there',
  });
  await mira.command('DiskDirFileBatchMove', {
    src_pdir_key: mira.mainFolder,
    dst_pdir_key: other,
    file_list: [{ file_id, filename: 'moved' }],
  });
  // The file is known again in the folder to which it was moved, and no new one is made in the
  // main folder.
  expect(await send('lost')).toMatchObject({ file_exist: true, file_id, pdir_key: other });
  await mira.command('DiskDirFileBatchDelete', { file_list: [{ file_id }] });
  // Even after the deletion the repeated wish is answered as done. The next check shows that this
  // does not bring the file back.
  expect(await send('lost')).toMatchObject({ file_exist: true, pdir_key: mira.mainFolder });
  expect(await find(mira, 'moved')).toBeUndefined();
  // Another `upload_id` is a new wish, and gets a file of its own with the same name and content.
  expect((await send('another')).file_id).not.toBe(file_id);
  expect(await find(mira, 'moved')).toBeDefined();
});

it('takes a file beside a numbered copy of it', async () => {
  const content = randomBytes(10);
  await upload(mira, 'scan(1).png', content);
  // Unlike `once` above, no `scan.png` lies there, so `scan(1).png` is not taken for its numbered
  // copy and the new file gets the plain name.
  expect((await announce(mira, 'scan.png', content)).filename).toBe('scan.png');
});

type Cancel = () => Promise<unknown>;

/**
 * Cancels the upload when its digest is asked for, and waits for that before the real method runs.
 * `digest` is fetched before the spy is set, so the call inside reaches the real one. Only one
 * call is caught.
 */
function beforeItIsChecked(cancel: Cancel): void {
  const { digest } = IncomingFile.prototype;
  vi.spyOn(IncomingFile.prototype, 'digest').mockImplementationOnce(async function (
    this: IncomingFile,
  ) {
    await cancel();
    return digest.call(this);
  });
}

/** What comes in one block is not adopted from a file, but brought. */
const onceItHasItsPlace = (way: 'adopt' | 'bring') => (cancel: Cancel) => {
  // The cast lets one function spy on either method; the name in `way` is the one that counts at
  // run time.
  const place = BlobStore.prototype[way as 'adopt'];
  vi.spyOn(BlobStore.prototype, way as 'adopt').mockImplementationOnce(async function (
    this: BlobStore,
    ...content
  ) {
    // The real method runs first, so the content already lies in its place when the cancelling
    // begins.
    const placed = await place.apply(this, content);
    await cancel();
    return placed;
  });
};

it.each([
  ['large file', 'before it is checked', blockSize + 10, beforeItIsChecked],
  ['large file', 'once it has its place', blockSize + 10, onceItHasItsPlace('adopt')],
  ['file of one block', 'once it has its place', blockSize, onceItHasItsPlace('bring')],
])('leaves nothing of a %s that is cancelled %s', async (_, __, size, plan) => {
  const content = randomBytes(size);
  const { check_key = '', file_id } = await announce(mira, 'cancelled', content);
  // Ben waits for the same content but has sent nothing, so his upload must not keep mira's bytes
  // alive.
  await announce(ben, 'the same, not sent yet', content);
  // Set up after the announcements and before the first block, so that the single caught call
  // belongs to mira's upload.
  plan(() => mira.command('DiskTempFileBatchDelete', { file_list: [{ file_id }] }));
  // The tail goes first, so block 0 completes the content in each case. With exactly one block the
  // tail is empty and is not sent.
  const [last, first] = [content.subarray(blockSize), content.subarray(0, blockSize)];
  if (last.length > 0) await sendBlock(mira, check_key, blockSize, last);
  expect((await sendBlock(mira, check_key, 0, first)).retcode).toBe(resultCodes.uploadGone);
  // Searches the whole data folder for paths with the digest or the key of the upload. Tidying up
  // may outlast the answer, so the result is polled.
  const left = () =>
    readdirSync(service.dataFolder, { recursive: true })
      .map(String)
      .filter((path) => path.includes(sha1(content)) || path.includes(check_key));
  await expect.poll(left).toEqual([]);
});

it('drops unfinished uploads and contents that nobody needs, and nothing else', async () => {
  const incoming = () => readdirSync(join(service.dataFolder, 'incoming'));
  const content = randomBytes(2 * blockSize);
  const { check_key: key = '', file_id } = await announce(mira, 'dropped', content);
  await sendBlock(mira, key, 0, content.subarray(0, blockSize));
  expect(incoming()).toContain(key);
  const kept = await upload(mira, 'kept', randomBytes(10));
  // The request names an unfinished upload and a finished file. Only the first may go, as the
  // checks below show.
  await mira.command('DiskTempFileBatchDelete', {
    file_list: [{ file_id }, { file_id: kept!.file_id }],
  });
  await expect.poll(() => incoming().filter((name) => name.startsWith(key))).toEqual([]);
  expect(await find(mira, 'kept')).toBeDefined();
  expect((await sendBlock(mira, key, 0, content.subarray(0, 1))).retcode).toBe(
    resultCodes.uploadGone,
  );
});

it('removes many contents a few at a time, so that nobody waits for the disk', async () => {
  // Each file has a content of its own, so 200 stored files have to be removed.
  const files = Array.from({ length: 200 }, (_, index) =>
    service.addFile(mira.mainFolder, `${index}`, Buffer.from(`content ${index}`)),
  );
  const left = () => files.filter(({ sha }) => existsSync(service.contentPath(sha))).length;
  const file_list = files.map(({ key }) => ({ file_id: key }));
  let atOnce = 0;
  let most = 0;
  // The disk is swept at once then.
  lacksDiskRoom(service.dataFolder, Infinity);
  const removing = vi.spyOn(BlobStore.prototype, 'remove').mockImplementation(function (
    this: BlobStore,
    sha,
  ) {
    // The first removal of a turn of the event loop plans the reset, so `atOnce` counts those that
    // run without letting others in between.
    if (atOnce === 0) setImmediate(() => (atOnce = 0));
    most = Math.max(most, (atOnce += 1));
    rmSync(service.contentPath(sha));
  });
  // Deleting only moves the files to the recycle bin. Their contents are given up when that is
  // cleared.
  await mira.command('DiskDirFileBatchDelete', { file_list });
  await mira.command('DiskRecycleClear', {});
  await expect.poll(left).toBe(0);
  removing.mockRestore();
  // With at most 49 in one turn, 200 removals need at least five turns.
  expect(most).toBeLessThan(50);
});

it('drops all unfinished uploads of one user at once', async () => {
  const content = randomBytes(2 * blockSize);
  const keys: string[] = [];
  for (const [user, name] of [
    [mira, 'one'],
    [mira, 'two'],
    [ben, 'three'],
  ] as const) {
    const { check_key: key = '' } = await announce(user, name, content);
    await sendBlock(user, key, 0, content.subarray(0, blockSize));
    keys.push(key);
  }
  await mira.command('DiskDirFileBatchDeleteEx', {
    dir_list: true,
    file_list: true,
    delete_completely: true,
    del_recursive: true,
  });
  const stored = () => keys.map((key) => existsSync(join(service.dataFolder, 'incoming', key)));
  // Both of mira's uploads go, while ben's stays.
  await expect.poll(stored).toEqual([false, false, true]);
  expect(await find(mira, 'kept')).toBeDefined();
});

it('makes up for the MD5 that a crash has left out', async () => {
  const first = await startTestService();
  const content = Buffer.from('large');
  first.addFile((await first.addUser('mira')).mainFolder, 'a', content);
  first.store.uploads.setContentDigest(sha1(content), '');
  await first.close();
  // Starts on the folder of the first service, which was closed but not removed. The MD5 is polled
  // for, as it may come after the start.
  const second = await startTestService({ dataFolder: first.dataFolder });
  const md5 = createHash('md5').update(content).digest('hex');
  await expect.poll(() => second.store.uploads.contentDigest(sha1(content))).toBe(md5);
  await second.remove();
});

it('keeps an unfinished upload for a day after it was last announced or went on, and no longer', async () => {
  const hour = 60 * 60 * 1000;
  const dataFolder = mkdtempSync(join(tmpdir(), 'unfinished-'));
  // Closes the running service, if there is one, and starts another on the same folder. Both go by
  // the shared clock, so the test can let hours pass between them.
  const restart = async () => {
    await own?.close();
    own = await startTestService({ dataFolder, now: () => clock.now });
  };
  // An upload may have several files whose names differ after the first dot, so they are counted
  // once by the part before it.
  const begun = () =>
    new Set(readdirSync(join(dataFolder, 'incoming')).map((name) => name.split('.')[0]));
  let own: TestService | undefined;
  await restart();
  const user = await own!.addUser('mira');
  const { dir_key } = await user.command('DiskDirCreate', {
    pdir_key: user.mainFolder,
    dir_name: 'gone',
  });
  const content = randomBytes(2 * blockSize);
  // `sendBlock` goes to the shared service, so blocks for this one need a sender of their own.
  const sendPart = (key: string, from: number, to: number) => {
    const query = `check_key=${key}&uin=${user.tickets.uin}&offset=${from}`;
    return post(`${own!.address}/upload?${query}`, content.subarray(from, to), {});
  };
  const send = async (name: string, more?: DiskFileUploadMsgReq) => {
    const { check_key: key = '' } = await announce(user, name, content, more);
    await sendPart(key, 0, blockSize);
    return key;
  };
  // Four uploads with different fates: `a` loses its folder, `b` is left alone, `c` is announced
  // again, and `d` gets ten more bytes.
  await send('a', { pdir_key: dir_key });
  const old = await send('b');
  const renewed = await send('c');
  const slow = await send('d');
  await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key }] });
  await user.command('DiskRecycleClear', {});
  clock.now += 23 * hour;
  expect((await announce(user, 'c', content)).check_key).toBe(renewed);
  await sendPart(slow, blockSize, blockSize + 10);
  await restart();
  // After 23 hours only `a` is gone, because its folder no longer exists.
  await expect.poll(begun).toEqual(new Set([old, renewed, slow]));
  // Now `b` has rested for 25 hours, but `c` and `d` for only 2, since they were renewed at hour
  // 23.
  clock.now += 2 * hour;
  await restart();
  await expect.poll(begun).toEqual(new Set([renewed, slow]));
  await own!.remove();
});

it('gives the player an address of a film, in ranges, and remembers that it was played', async () => {
  const content = randomBytes(1000);
  const film = await upload(mira, 'film.webm', content);
  const answer = await mira.command('DiskFileCloudPlay', { file_id: film!.file_id });
  const { https_download_url, cookie_name, cookie_value } = answer.origin_video_play_info!;
  expect(answer.hd_video_exists).toBe(false);
  // Both ends of a range count, so 10-19 is ten bytes, the same as `subarray(10, 20)`.
  const headers = { cookie: `${cookie_name}=${cookie_value}`, range: 'bytes=10-19' };
  const part = await fetch(https_download_url!, { headers });
  expect([part.status, part.headers.get('content-type')]).toEqual([206, 'video/webm']);
  expect(Buffer.from(await part.arrayBuffer()).equals(content.subarray(10, 20))).toBe(true);
  expect((await fetch(https_download_url!)).status).toBe(403);
  await expect(ben.command('DiskFileCloudPlay', { file_id: film!.file_id })).rejects.toThrow();
  const played = mira.tickets.uin;
  const actions = service.store.database
    .prepare('SELECT action FROM activity WHERE uin = ?')
    .pluck()
    .all(played);
  expect(actions).toContain(ActivityAction.played);
});

it('opens a content to its key and cookie, for an hour, and in ranges', async () => {
  const content = randomBytes(3 * blockSize);
  await upload(mira, '报告 (1).html', content);
  const { url, cookie } = await addressOf(mira, '报告 (1).html');
  // A genuine cookie, but for ben's file `empty` from an earlier test, so it must not open mira's.
  const { cookie: foreign } = await addressOf(ben, 'empty');
  const status = async (headers: Record<string, string>, address = url) =>
    (await fetch(address, { headers })).status;
  expect(await status({})).toBe(403);
  expect(await status({ cookie: foreign })).toBe(403);
  expect(await status({ cookie }, url.replace('key=', 'key=x'))).toBe(403);

  const whole = await fetch(url, { headers: { cookie: `other=1; ${cookie}` } });
  expect(Buffer.from(await whole.arrayBuffer()).equals(content)).toBe(true);
  // `encodeURIComponent` leaves parentheses as they are, so `%28` and `%29` show that they are
  // encoded as well.
  expect(whole.headers.get('content-disposition')).toBe(
    "attachment; filename*=UTF-8''%E6%8A%A5%E5%91%8A%20%281%29.html",
  );
  // Each entry holds the header, the first byte and the one after the last. `bytes=-7` means the
  // last seven bytes.
  const ranges: [string, number, number][] = [
    ['bytes=5-9', 5, 10],
    [`bytes=${2 * blockSize - 3}-`, 2 * blockSize - 3, content.length],
    ['bytes=-7', content.length - 7, content.length],
  ];
  for (const [range, from, to] of ranges) {
    const part = await fetch(url, { headers: { cookie, range } });
    expect(part.headers.get('content-range')).toBe(`bytes ${from}-${to - 1}/${content.length}`);
    expect(Buffer.from(await part.arrayBuffer()).equals(content.subarray(from, to))).toBe(true);
  }
  // The first byte asked for lies just behind the last one, so nothing is left to send.
  expect(await status({ cookie, range: `bytes=${content.length}-` })).toBe(416);
  const resumed = { cookie, range: 'bytes=5-' };
  // With the etag of this content the range is continued. With another one, as below, the whole
  // file comes with 200, so that parts of two contents are never joined.
  expect(await status({ ...resumed, 'if-range': whole.headers.get('etag')! })).toBe(206);
  expect(await status({ ...resumed, 'if-range': `"${sha1(randomBytes(9))}"` })).toBe(200);
  // One minute past the hour. The shared clock stays ahead for the tests that follow.
  clock.now += 61 * 60 * 1000;
  expect(await status({ cookie })).toBe(403);
});

it('sends chosen items as one archive', async () => {
  const folder = await mira.command('DiskDirCreate', {
    pdir_key: mira.mainFolder,
    dir_name: 'trip',
  });
  const content = randomBytes(1000);
  // In the archive a backslash becomes `_`, so this file and `up_down` below end up with one name,
  // and one of them is numbered.
  await upload(mira, 'up\\down', content, { pdir_key: folder.dir_key });
  const top = await upload(mira, 'top', randomBytes(20));
  // The colon is replaced too. The year 9999 lies beyond 2107, the last that the date field of a
  // ZIP entry can hold, and must not stop the archive.
  const lettered = await upload(mira, 'a:b.txt', content, { file_attr_mtime: Date.UTC(9999, 0) });
  await upload(mira, 'up_down', content, { pdir_key: folder.dir_key });
  const other = await mira.command('DiskDirCreate', {
    pdir_key: mira.mainFolder,
    dir_name: 'other',
  });
  // A second `top` from another folder. Both lie at the top of the archive, so one becomes
  // `top(1)`.
  await upload(mira, 'top', randomBytes(30), { pdir_key: other.dir_key });
  // `find` sees only the main folder, so the id of this file is read from the listing of its own.
  const { dir_list: [listing] = [] } = await mira.command('DiskDirBatchList', {
    dir_list: [{ dir_key: other.dir_key }],
  });
  const item = await mira.command('DiskFilePackageDownload', {
    pdir_list: [
      { dir_list: [{ dir_key: folder.dir_key }], file_list: [{ file_id: top!.file_id }] },
      { file_list: [{ file_id: listing.file_list![0].file_id }, { file_id: lettered!.file_id }] },
    ],
    zip_filename: encodeURIComponent('照片'),
  });
  const cookie = `${item.cookie_name}=${item.cookie_value}`;
  expect((await fetch(item.download_url!)).status).toBe(403);
  const answer = await fetch(item.download_url!, { headers: { cookie } });
  expect(answer.headers.get('content-disposition')).toContain(encodeURIComponent('照片.zip'));
  expect(await namesIn(Buffer.from(await answer.arrayBuffer()))).toEqual([
    'a_b.txt',
    'top',
    'top(1)',
    'trip/',
    'trip/up_down',
    'trip/up_down(1)',
  ]);
});

// Needs a system that lists the open files of a process under `/proc`.
it.runIf(existsSync('/proc/self/fd'))(
  'closes the file of an archive that is cancelled',
  async () => {
    // 64 MiB, so that the archive is still on its way when the open file is looked for.
    const file = service.addFile(mira.mainFolder, 'large', Buffer.alloc(64 * blockSize));
    const item = await mira.command('DiskFilePackageDownload', {
      pdir_list: [{ file_list: [{ file_id: file.key }] }],
    });
    // Stored files have their SHA-1 in the path, so it shows among the open files of this process,
    // in which the service runs too.
    const isOpen = () =>
      spawnSync('ls', ['-l', `/proc/${process.pid}/fd`]).stdout.includes(file.sha);
    const cookie = `${item.cookie_name}=${item.cookie_value}`;
    const answer = await fetch(item.download_url!, { headers: { cookie } });
    await expect.poll(isOpen, { timeout: 10_000 }).toBe(true);
    await answer.body!.cancel();
    await expect.poll(isOpen, { timeout: 10_000 }).toBe(false);
  },
);

it('shows small pictures of pictures and videos to pages', async () => {
  const picture = sharp({ create: { width: 900, height: 600, channels: 3, background: 'red' } });
  const file = await upload(mira, 'red.png', await picture.png().toBuffer());
  const small = await fetch(`${file!.ext_info!.thumb_url}?size=256`);
  const facts = await sharp(Buffer.from(await small.arrayBuffer())).metadata();
  // 900 x 600 fitted into a square of 256 gives 256 x 170.67, so the height is rounded to 171.
  expect([facts.width, facts.height]).toEqual([256, 171]);
  const broken = await upload(mira, 'broken.png', randomBytes(100));
  // Asked three times in effect: the broken picture is the cover until the failed fetch notes it
  // as unreadable, and then the red one takes its place. The fetch has to stand between the two
  // checks.
  const cover = async () => (await mira.command('LibGetPicGroup', {})).groups![0]!.file_item;
  expect((await cover())?.filename).toBe('broken.png');
  expect((await fetch(`${broken!.ext_info!.thumb_url}?size=64`)).status).toBe(404);
  expect((await cover())?.filename).toBe('red.png');
  // An address of type 16 opens the picture without a cookie, and in its own format.
  const full = await addressOf(mira, 'red.png', 16);
  expect((await fetch(full.url)).headers.get('content-type')).toBe('image/png');

  const film = makeFilm();
  const video = await upload(mira, 'film.mp4', film);
  // Here the size stands in the path, not in the query as above.
  expect((await fetch(`${video!.ext_info!.thumb_url}/128`)).headers.get('content-type')).toBe(
    'image/webp',
  );
});

/**
 * Reads the entries to the end and sorts their names, so the order within the archive does not
 * matter. A damaged archive rejects the promise.
 */
function namesIn(archive: Buffer): Promise<string[]> {
  return new Promise((resolve, reject) => {
    fromBuffer(archive, (error, zip) => {
      if (error) return reject(error);
      const names: string[] = [];
      zip.on('entry', ({ fileName }) => names.push(fileName));
      zip.on('end', () => resolve(names.sort()));
      zip.on('error', reject);
    });
  });
}

/**
 * Makes a film of one second with five frames. `ffmpeg` must be installed, or the call throws. The
 * film is read into memory before `finally` removes the folder.
 */
function makeFilm(): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'film-'));
  const path = join(folder, 'film.mp4');
  try {
    const source = ['-f', 'lavfi', '-i', 'testsrc=duration=1:size=320x240:rate=5'];
    execFileSync('ffmpeg', ['-v', 'error', ...source, path]);
    return readFileSync(path);
  } finally {
    rmSync(folder, { recursive: true });
  }
}
