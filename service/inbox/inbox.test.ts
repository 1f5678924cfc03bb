/*
 * Runs the collecting of files against a whole test service, from the owner's commands to the
 * visitor's uploads. A visitor announces a file by a POST to the link, gets an id, and sends the
 * pieces by PUT at their offsets. What has arrived is then looked up through the owner's listing,
 * and what is unfinished in the folder `collected` on the disk. A fresh service, user, folder and
 * link precede each test, and its clock is the variable `time`, which tests move on.
 */
import { hash } from 'node:crypto';
import { once } from 'node:events';
import { readdirSync, statSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { resultCodes } from '@protocol';
import { startTestService, type TestService, type TestUser } from '../testing';

let service: TestService;
let user: TestUser;
/**
 * Milliseconds. The service reads it through `now`, so adding to it lets deadlines and waiting
 * times pass at once.
 */
let time: number;
let dir_key: string;
let inbox_key: string;
let link: string;

beforeEach(async () => {
  time = Date.now();
  service = await startTestService({ now: () => time });
  onTestFinished(() => service.remove());
  user = await service.addUser('mira');
  // The name holds markup to show that the link's page escapes it.
  const folder = { pdir_key: user.mainFolder, dir_name: '<b>homework' };
  dir_key = (await user.command('DiskDirCreate', folder)).dir_key!;
  const inbox = await user.command('ZyvoInboxAdd', { dir_item: { dir_key } });
  [inbox_key, link] = [inbox.inbox_key!, inbox.raw_url!];
});

/**
 * Refusals don't reject: they come as JSON with a `msg`, which the tests compare.
 */
async function ask(address: string, method: string, body: string | URLSearchParams) {
  return (await (await fetch(address, { method, body })).json()) as { id?: string; msg?: string };
}
const begin = (name: string, size: number) =>
  ask(
    link,
    'POST',
    new URLSearchParams({ name, size: String(size), modified: '1330837567123', sender: 'tom' }),
  );
const pieceAddress = (id = '', offset = 0) => `${service.address}/piece/${id}?offset=${offset}`;
const send = (id: string | undefined, text: string, offset = 0) =>
  ask(pieceAddress(id, offset), 'PUT', text);
const collected = async () =>
  (await user.command('DiskDirBatchList', { dir_list: [{ dir_key, sort_field: 1 }] })).dir_list![0]
    .file_list ?? [];
/**
 * The names are the ids of uploads, so a test can find the file of its own.
 */
const waitingFiles = () => readdirSync(join(service.dataFolder, 'collected'));

it('takes files beside those that are there, and tells nothing of them', async () => {
  service.addFile(dir_key, 'secret.txt', Buffer.from('mine'));
  const page = await (await fetch(link)).text();
  expect(page).toContain('&#60;b&#62;homework');
  expect(page).not.toMatch(new RegExp(`secret|<b>|${dir_key}`));

  expect(await send((await begin('secret.txt', 3)).id, 'his')).toEqual({});
  // The slash becomes an underscore, so the name can't lead out of the folder.
  expect(await send((await begin('../empty', 0)).id, '')).toEqual({});
  const files = (await collected()).map((file) => [
    file.filename,
    file.file_sha,
    file.ext_info!.upload_nickname,
    file.ext_info!.upload_uin === user.tickets.uin,
    file.file_mtime === 1330837567123,
  ]);
  // Sorted as joined text, so the listing's own order doesn't matter: "(" comes before ".", hence
  // `secret(1).txt` before `secret.txt`.
  expect(files.sort()).toEqual([
    ['.._empty', hash('sha1', ''), 'tom', false, true],
    ['secret(1).txt', hash('sha1', 'his'), 'tom', false, true],
    ['secret.txt', hash('sha1', 'mine'), 'mira', true, false],
  ]);
});

it('shows what was handed in by no link to a folder above, but by one of its own', async () => {
  const { mainFolder: pdir_key } = user;
  const outer = (await user.command('DiskDirCreate', { pdir_key, dir_name: 'school' })).dir_key!;
  // The inbox goes along with its folder: the upload that follows still uses the old link.
  await user.command('DiskDirFileBatchMove', { dir_list: [{ dir_key }], dst_pdir_key: outer });
  await send((await begin('essay.txt', 3)).id, 'his');
  const guest = await service.addUser('guest');
  // Shares one folder, then has the guest list both that folder and the collecting one through the
  // new link.
  const openBy = async (shared: string) => {
    const link = await user.command('ZyvoShareAddV2', { dir_list: [{ dir_key: shared }] });
    const list = (wanted: string) =>
      guest.command('ZyvoShareDirList', { share_key: link.share_key, dir_key: wanted });
    return [(await list(shared)).dir_list, (await list(dir_key)).file_list];
  };
  expect(await openBy(dir_key)).toMatchObject([[], [{ filename: 'essay.txt' }]]);
  await expect(openBy(outer)).rejects.toMatchObject({ ret: resultCodes.folderGone });
});

it('makes one whole file of pieces that hang, and of those that come twice', async () => {
  const { id } = await begin('essay.txt', 9);
  await send(id, 'one');
  // Announces three bytes and sends one, so this piece stays open.
  const hanging = request(pieceAddress(id, 3), { method: 'PUT', headers: { 'content-length': 3 } });
  const cut = new Promise((resolve) => hanging.on('error', resolve));
  hanging.write('X');
  // Three bytes of the first piece and the "X": the hanging request has really begun to write.
  await expect.poll(() => statSync(join(service.dataFolder, 'collected', id!)).size).toBe(4);
  // The same offset once more: this piece replaces the hanging one, whose connection is cut, and
  // overwrites its "X".
  await send(id, 'two', 3);
  await cut;
  await send(id, 'two', 3);
  // The first of these completes the file. The second must be answered alike, as a client that
  // missed the answer sends again, and must not make a second file.
  expect([await send(id, 'six', 6), await send(id, 'six', 6)]).toEqual([{}, {}]);
  expect(await collected()).toMatchObject([{ file_sha: hash('sha1', 'onetwosix') }]);
});

it('forgets what has been given up, and nothing that comes slowly', async () => {
  const [{ id }, forgotten] = [await begin('slow.txt', 6), await begin('forgotten.txt', 6)];
  const slow = request(pieceAddress(id), { method: 'PUT', headers: { 'content-length': 3 } });
  const answered = once(slow, 'response');
  slow.write('o');
  await expect.poll(() => statSync(join(service.dataFolder, 'collected', id!)).size).toBe(1);
  // Eleven minutes by the service's clock, while the piece of `slow.txt` is still open. That
  // upload survives; `forgotten.txt`, of which nothing ever came, is refused below.
  time += 11 * 60_000;
  await begin('other.txt', 1);
  slow.end('ne');
  await answered;
  await begin('another.txt', 1);
  expect(await send(id, 'two', 3)).toEqual({});
  expect(await collected()).toMatchObject([{ file_sha: hash('sha1', 'onetwo') }]);
  expect((await send(forgotten.id, 'gone')).msg).toBeTruthy();
});

it("keeps to the owner's space, also with several files on their way", async () => {
  service.store.accounts.setTotalSpace(user.tickets.uin, 10);
  expect((await begin('large', 11)).msg).toBe('对方的空间不足');
  // Announcing reserves nothing: 8 and 8 are both accepted though there is room for 10.
  const [first, second, liar] = [await begin('a', 8), await begin('b', 8), await begin('c', 1)];
  expect((await send(liar.id, 'more than one')).msg).toBe('请求格式有误');
  await send(first.id, 'half');
  // With the first file begun, its full 8 bytes count, not the 4 that came: 8 + 8 is beyond 10.
  expect((await send(second.id, 'half')).msg).toBe('对方的空间不足');
  await send(first.id, 'full', 4);
  // Neither the refused file nor the one that was longer than announced leaves anything on the
  // disk.
  expect([await collected(), waitingFiles()]).toMatchObject([[{ filename: 'a' }], []]);
});

it('lets nobody shut others out by announcing files that never come', async () => {
  const begun = await begin('begun.txt', 4);
  await send(begun.id, 'be');
  // More than the 200 that may wait. The announced ones give way to newer ones, but `begun.txt`,
  // which has a piece, stays.
  for (let count = 0; count < 210; count += 1) await begin('never', 5);
  const { id } = await begin('essay.txt', 3);
  // One more after `essay.txt`, which must not be the one that gives way.
  await begin('never', 5);
  expect([await send(id, 'one'), await send(begun.id, 'gu', 2)]).toEqual([{}, {}]);
  expect(await collected()).toHaveLength(2);
  expect(waitingFiles().length).toBeLessThanOrEqual(200);
});

it('lets nobody shut others out by holding uploads open', async () => {
  // Sends one byte of nine and leaves the request open.
  const hold = async () => {
    const address = pieceAddress((await begin('held', 9)).id);
    const held = request(address, { method: 'PUT', headers: { 'content-length': 9 } });
    // The service may cut the request, and the end of the test does; without a listener that error
    // would be thrown.
    held.on('error', () => {}).write('x');
    onTestFinished(() => void held.destroy());
  };
  await Promise.all(Array.from({ length: 200 }, hold));
  const held = () =>
    waitingFiles().map((id) => statSync(join(service.dataFolder, 'collected', id)));
  // Until every upload has its byte, some would count as merely announced and could give way.
  await expect.poll(() => held().every(({ size }) => size === 1)).toBe(true);
  expect((await begin('essay.txt', 3)).msg).toBe('上传的人太多，请稍后再试');
  // After eleven silent seconds the held uploads no longer keep a newcomer out.
  time += 11_000;
  expect(await send((await begin('essay.txt', 3)).id, 'one')).toEqual({});
  expect(await collected()).toHaveLength(1);
});

it('takes no more files than a folder can show, not even empty ones', async () => {
  service.store.transaction(() => {
    // Makes 19,999 files, so `last` is the 20,000th and still fits, and `more` is refused when it
    // is announced.
    for (let number = 1; number < 20_000; number += 1) service.addFile(dir_key, `${number}`, 0);
  });
  expect(await send((await begin('last', 0)).id, '')).toEqual({});
  expect((await begin('more', 0)).msg).toBe('文件夹已满，请联系对方清理');
});

it.each([
  [
    '文件收集已停止',
    () => user.command('ZyvoInboxAccessPolicySet', { inbox_key, is_close_inbox: true }),
  ],
  ['文件收集已截止', () => (time += 60_000)],
  [
    '收集链接不存在或已失效',
    () => user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key }] }),
  ],
])('says "%s" and takes nothing more, not even the rest of a file', async (text, end) => {
  // Rounded down to seconds, so that a minute later is surely past it: at 900 ms the deadline is
  // 60 s, and the clock then shows 60,900 ms.
  const expired_time = Math.floor(time / 1000) + 60;
  await user.command('ZyvoInboxAccessPolicySet', { inbox_key, expired_time });
  const { id } = await begin('late.txt', 4);
  expect(await send(id, 'la')).toEqual({});
  await end();
  // The file begun before the end gets the same refusal as a new one.
  expect([(await send(id, 'te', 2)).msg, (await begin('later', 1)).msg]).toEqual([text, text]);
  expect(await (await fetch(link)).text()).toContain(text);
  expect([await collected(), waitingFiles()]).toEqual([[], []]);
});

it('collects under the same link again when it is asked to, but past its deadline only by another', async () => {
  // One second after the start of 1970, so long past.
  const ended = { inbox_key, is_close_inbox: true, expired_time: 1 };
  await user.command('ZyvoInboxAccessPolicySet', ended);
  const again = await user.command('ZyvoInboxAdd', { dir_item: { dir_key } });
  // Adding again opens the inbox but leaves its deadline, which is why the page still answers 410.
  expect(again).toMatchObject({ raw_url: link, is_close_inbox: false, expired_time: 1 });
  expect((await fetch(link)).status).toBe(410);
  await user.command('ZyvoInboxAccessPolicySet', { inbox_key, expired_time: 0 });
  expect((await fetch(link)).status).toBe(200);
});

it('takes no deadline once the collection was stopped, or its folder deleted, elsewhere', async () => {
  const change = { inbox_key, expired_time: Math.floor(time / 1000) + 60 };
  const setting = () => user.command('ZyvoInboxAccessPolicySet', change);
  await user.command('ZyvoInboxAccessPolicySet', { inbox_key, is_close_inbox: true });
  await expect(setting()).rejects.toMatchObject({ ret: resultCodes.inboxClosed });
  await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key }] });
  // The collection is still stopped, but the folder is looked at first.
  await expect(setting()).rejects.toMatchObject({ ret: resultCodes.folderGone });
});
