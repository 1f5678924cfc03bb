/*
 * Runs the making of documents against a real test service, first by the client's command and then
 * by the page `/create`. The service gets `faults.intercept` at its start, so that the second test
 * can lose answers on purpose. That test is one long story: the folder, the cookie and the count
 * of files carry over from step to step, so a step can't be moved or dropped without changing the
 * numbers after it.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { Faults } from '../faults';
import {
  browserCookie,
  jumpAddress,
  startTestService,
  type TestService,
  type TestUser,
} from '../testing';

const faults = new Faults();
let service: TestService;
let user: TestUser;

beforeAll(async () => {
  service = await startTestService({ intercept: faults.intercept });
  user = await service.addUser('writer');
});
afterAll(() => service.remove());

it.each([
  [1, 'docx', 'word/document.xml'],
  [2, 'xlsx', 'xl/worksheets/sheet1.xml'],
  [3, 'pptx', 'ppt/slides/slide1.xml'],
])('makes a document of type %i, and numbers a taken name', async (type, ending, mainPart) => {
  const request = { type, pdir_key: user.mainFolder, filename: '计划' };
  const { doc_item: first } = await user.command('ZyvoDocNewEx', request);
  const { doc_item: second } = await user.command('ZyvoDocNewEx', request);
  expect([first!.name, second!.name]).toEqual([`计划.${ending}`, `计划(1).${ending}`]);
  const { sha } = service.store.files.byKey(first!.file_id!)!;
  const path = service.contentPath(sha);
  // Needs the `7z` tool on the machine. It lists the stored content as a zip archive, so the test
  // fails if the document is no archive or lacks its main part.
  expect(execFileSync('7z', ['l', '-tzip', path]).toString()).toContain(mainPart);
  // `makeDocument` removes its draft in `finally`, so nothing may be left once the commands have
  // answered.
  expect(readdirSync(join(service.dataFolder, 'drafts'))).toEqual([]);
});

it('creates by the page only for the signed-in owner of the folder', async () => {
  const { dir_key: folder } = await user.command('DiskDirCreate', {
    pdir_key: user.mainFolder,
    dir_name: 'by page',
  });
  // Redirects aren't followed, so the tests see the status and `location` of the page itself.
  const create = (headers: Record<string, string>, type = 'mxls', method = 'POST') =>
    fetch(`${service.address}/create?type=${type}&pdirKey=${folder}`, {
      method,
      headers,
      redirect: 'manual',
    });
  const cookie = await browserCookie(service, user);
  const refused = [
    await create({}),
    await create({ cookie: await browserCookie(service, await service.addUser('stranger')) }),
    await create({ cookie, origin: 'http://127.0.0.1' }),
    await create({ cookie }, 'exe'),
  ];
  // In order: nobody is signed in, so the visitor is sent elsewhere; the stranger may not add to
  // this folder, and `showCreator` turns that refusal into 409; the origin is a foreign one; and
  // `exe` is not among the kinds.
  expect(refused.map(({ status }) => status)).toEqual([303, 409, 403, 400]);

  // Any page or mail could lead there, and only the client has told that it does.
  const { id } = service.store.folders.byKey(folder!)!;
  expect(await (await create({ cookie }, 'mxls', 'GET')).text()).toContain('<form');
  expect(service.store.folders.size(id).files).toBe(0);
  const page = `${service.address}/create?type=mxls&pdirKey=${folder}`;
  // After this jump the same GET that only showed a form before makes the document, with no button
  // pressed.
  await fetch(await jumpAddress(service, user, page), { headers: { cookie }, redirect: 'manual' });
  const made = await create({ cookie }, 'mxls', 'GET');
  expect(service.store.folders.size(id).files).toBe(1);
  const file = service.store.files.inFolder(id, '新建表格.xlsx')!;
  const next = made.headers.get('location')!;
  expect(next).toContain(`/trans?fileId=${file.key}&pdirKey=${folder}`);
  const shown = await fetch(service.address + next, { headers: { cookie } });
  expect(await shown.text()).toContain('请在客户端中编辑');

  service.addFile(user.mainFolder, '名单.xlsx');
  await user.command('DiskFileRename', { file_id: file.key, filename: '预算.xlsx' });
  const sheets = async (group_id: number) => {
    const library = await user.command('LibNewPageListGet', { lib_id: 1, group_id, sort_type: 2 });
    return library.FileItem_items!.map(({ filename }) => filename);
  };
  const copying = { file_list: [{ file_id: file.key }], dst_pdir_key: user.mainFolder };
  await user.command('DiskDirFileBatchCopy', copying);
  // The group belongs to the file and not its name: it outlasts the renaming, and the copy gets it
  // too. 名单.xlsx was merely added, so it is missing here and appears only in the wider group
  // below.
  expect(await sheets(51)).toEqual(['预算.xlsx', '预算.xlsx']);
  expect(await sheets(2)).toEqual(expect.arrayContaining(['名单.xlsx', '预算.xlsx']));

  // The page is loaded anew before it has come, and so once more.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  for (let time = 0; time < 2; time++) {
    // The document is made, but the connection closes before the answer is finished, so
    // `showCreator` remembers the file under the same user and query.
    faults.plan('/create', { kind: 'lose answer' });
    await expect(create({ cookie })).rejects.toThrow();
    // Two steps make 12 seconds, more than the 10 for which a file is remembered. The second
    // request remembers it anew at 6 seconds, and the first timer, due at 10, must leave that
    // newer entry alone.
    vi.advanceTimersByTime(6000);
  }
  await create({ cookie });
  // One file from before and a single one for all three requests. The third was answered in full,
  // so nothing is remembered any more and the next request makes another.
  expect(service.store.folders.size(id).files).toBe(2);
  await create({ cookie });
  expect(service.store.folders.size(id).files).toBe(3);
});
