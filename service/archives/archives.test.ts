/*
 * Tests listing and unpacking through the commands a client would send, against a running service
 * with one user. Archives are made on the spot, stored in the user's main folder and unpacked into
 * a new `target` for each test; `contents` then reads the result from the store and the disk.
 * `list` and `end` poll until the work is done and reject when it fails. The service lives through
 * all tests, and the restart test replaces it, so helpers must read the shared variables anew at
 * each call.
 */
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import sharp from 'sharp';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { resultCodes, type CommandMessages } from '@protocol';
import { forgedZip, packed, storedRar } from '@tests/samples/archives';
import { video } from '../seed/contents';
import { readDetails } from '../store/files';
import { startTestService, type TestService, type TestUser } from '../testing';

// Replaces Vitest's five seconds, as the polling helpers below have no time limit of their own.
vi.setConfig({ testTimeout: 180_000 });

type Order = CommandMessages['FilePreviewCompressedFileDecompress']['request'];

/**
 * Collects what the service logs. The check after each test empties it, so a line fails only the
 * test in which it came.
 */
const faults: string[] = [];
const log = (line: string) => faults.push(line);
let service: TestService;
let user: TestUser;
let target: string;

beforeAll(async () => {
  service = await startTestService({ log });
  user = await service.addUser('mira');
});
// A new folder for each test lets `contents` see only what that test has unpacked.
beforeEach(async () => {
  const folder = { pdir_key: user.mainFolder, dir_name: randomBytes(8).toString('hex') };
  target = (await user.command('DiskDirCreate', folder)).dir_key!;
});
afterEach(() => expect(faults.splice(0)).toEqual([]));
afterAll(() => service.remove());

/**
 * The random name keeps archives apart that share the user's main folder.
 */
const stored = (archive: Buffer) =>
  service.addFile(user.mainFolder, `${randomBytes(8).toString('hex')}.zip`, archive).key;

/**
 * Polls only if the first answer has no listing yet. The lines are sorted at the end, so the
 * result says nothing about the order in which the service lists.
 */
async function list(file_id: string): Promise<string[]> {
  const { task_id, ...answer } = await user.command('FilePreviewCompressedFileListGet', {
    file_id,
  });
  let listing = answer.list_rsp;
  while (!listing) {
    listing = (await user.command('FilePreviewCompressedFileProgressQuery', { file_id, task_id }))
      .list_rsp;
  }
  return [
    ...(listing.dir_list ?? []).map((dir) => `${dir.dir_path} ${dir.dir_name}/`),
    ...(listing.file_list ?? []).map(
      (file) => `${file.file_path} ${file.file_name} ${file.file_size}`,
    ),
  ].sort();
}

async function start(src_file_id: string, order: Order = {}): Promise<string> {
  const request = { src_file_id, dst_pdir_key: target, ...order };
  return (await user.command('FilePreviewCompressedFileDecompress', request)).task_id!;
}

/**
 * A failed or forgotten task makes the query itself reject, which ends the loop and hands the
 * refusal to the test. Status 0 means finished.
 */
async function end(task_id: string): Promise<void> {
  const ask = () => user.command('FilePreviewCompressedFileProgressQuery', { task_id });
  while ((await ask()).decompress_status !== 0);
}

const unpack = async (fileKey: string, order?: Order) => end(await start(fileKey, order));

/** All below a folder by its path; an empty folder's ends in "/". */
function contents(id = service.store.folders.byKey(target)!.id, path = ''): Record<string, string> {
  const { folders, files } = service.store;
  const found = [
    ...files
      .list(id)
      .map((file) => [path + file.name, readFileSync(service.contentPath(file.sha), 'utf8')]),
    ...folders
      .list(id)
      .flatMap((folder) => Object.entries(contents(folder.id, `${path}${folder.name}/`))),
  ];
  // Only an empty folder below the target gets an entry of its own; an empty target gives `{}`,
  // which tests use to show that nothing arrived.
  return Object.fromEntries(found.length === 0 && path ? [[path, '']] : found) as Record<
    string,
    string
  >;
}

const tree = {
  'a [1]*.txt': 'first',
  empty: '',
  '资料/': '',
  '资料/说明.txt': '你好',
  '资料/空/': '',
};
/**
 * `资料/` is missing here because it has content, while the empty `资料/空/` stands for itself.
 */
const unpacked = { 'a [1]*.txt': 'first', empty: '', '资料/说明.txt': '你好', '资料/空/': '' };

it.each([
  ['zip', () => packed('zip', tree)],
  ['7z', () => packed('7z', tree)],
  ['rar', () => storedRar(tree)],
])('lists and unpacks a %s', async (_kind, make) => {
  const key = stored(make());
  // Sizes are in bytes: the two characters of `你好` take six in UTF-8.
  expect(await list(key)).toEqual([
    '/ a [1]*.txt 5',
    '/ empty 0',
    '/ 资料/',
    '/资料 空/',
    '/资料 说明.txt 6',
  ]);
  await unpack(key);
  expect(contents()).toEqual(unpacked);
});

it('lists thousands of entries whole and in the order of their names', async () => {
  const names = Array.from({ length: 2500 }, (_, number) => `${number}.txt`);
  // Stored in reverse, so that the order in the answer can't come from the archive. Names must be
  // compared by number, with `2.txt` ahead of `10.txt`.
  const file_id = stored(forgedZip(names.toReversed().map((name) => ({ name, content: '' }))));
  expect(await list(file_id)).toHaveLength(names.length);
  // Asked once more because `list` sorts its lines; by now the listing is there at once.
  const answer = await user.command('FilePreviewCompressedFileListGet', { file_id });
  expect(answer.has_got_list).toBe(true);
  expect(answer.list_rsp?.file_list?.map((file) => file.file_name)).toEqual(names);
});

it('unpacks the chosen entries without the folders above them, and numbers taken names', async () => {
  const key = stored(
    packed('7z', { 'd/a.txt': 'a', 'd/ab.txt': 'no', 'd/e/f.txt': 'f', 'a.txt': 'top' }),
  );
  // Empty parts of a key are dropped, so `//a.txt` means the `a.txt` at the top and not the one in
  // `d`.
  await unpack(key, { decompress_type: 1, cur_dir_file_path: '//a.txt' });
  // A choice goes to the top of the target: `d/a.txt` meets the `a.txt` from before and becomes
  // `a(1).txt`. `d/ab.txt` stays out, since whole names are compared and not the beginnings of
  // paths.
  await unpack(key, { decompress_type: 2, cur_dir_file_paths: ['/d/a.txt', '/d/e'] });
  await unpack(key, { decompress_type: 1, cur_dir_file_path: '/d/e' });
  expect(contents()).toEqual({
    'a.txt': 'top',
    'a(1).txt': 'a',
    'e/f.txt': 'f',
    'e(1)/f.txt': 'f',
  });
});

it('keeps the dates of files, and finds when pictures and films were taken', async () => {
  // The earliest day that the date field of a zip can hold, in local time.
  const made = new Date(1980, 0, 1).getTime();
  const photo = sharp({ create: { width: 4, height: 3, channels: 3, background: 'teal' } });
  // This EXIF date names no time zone and is expected as local time, whereas the film's date ends
  // in `Z` and is expected as UTC.
  const taken = { IFD2: { DateTimeOriginal: '2012:03:04 05:06:07' } };
  const film = await video('-metadata', 'creation_time=2013-03-04T05:06:07Z');
  const entries = {
    'plain.txt': 'text',
    'plain.png': await photo.clone().png().toBuffer(),
    'taken.jpg': await photo.clone().withExif(taken).jpeg().toBuffer(),
    'taken.mp4': film,
    'taken.webp': await photo.clone().withExif(taken).webp().toBuffer(),
  };
  await unpack(
    stored(forgedZip(Object.entries(entries).map(([name, content]) => ({ name, content })))),
  );
  const files = service.store.files.list(service.store.folders.byKey(target)!.id);
  // The PNG has no date of its own, so its `take_time` falls back to that of the file; a text file
  // gets none.
  expect(files.map((file) => [file.name, file.modified, readDetails(file).take_time])).toEqual([
    ['plain.png', made, made],
    ['plain.txt', made, undefined],
    ['taken.jpg', made, new Date(2012, 2, 4, 5, 6, 7).getTime()],
    ['taken.mp4', made, Date.UTC(2013, 2, 4, 5, 6, 7)],
    ['taken.webp', made, new Date(2012, 2, 4, 5, 6, 7).getTime()],
  ]);
});

it('reads the names of a zip that does not say their coding', async () => {
  // The second byte of 淺 is that of a backslash.
  const gb18030 = Buffer.from('d6d0cec42f9c5cc9ab2e747874', 'hex');
  // A backslash separates folders in the second name but must not split the character in the
  // first. `长` takes three bytes: 83 of them with `.txt` make 253, and one more would exceed 255,
  // so the third name is cut there.
  const key = stored(
    forgedZip([
      { name: gb18030, content: 'old' },
      { name: '新\\文件.txt', content: 'new' },
      { name: `${'长'.repeat(100)}.txt`, content: 'long' },
    ]),
  );
  await unpack(key);
  await unpack(key, { decompress_type: 1, cur_dir_file_path: '/中文/淺色.txt' });
  expect(contents()).toEqual({
    '中文/淺色.txt': 'old',
    '新/文件.txt': 'new',
    [`${'长'.repeat(83)}.txt`]: 'long',
    '淺色.txt': 'old',
  });
});

// The passwords contain a blank, a leading dash and Chinese characters, each of which could be
// misread on the way to the archive program.
it.each([
  ['zip', () => packed('zip', tree, '-P', 'pass word'), 'pass word'],
  ['zip with AES', () => packed('7z', tree, '-tzip', '-mem=AES256', '-p-x'), '-x'],
  ['7z', () => packed('7z', tree, '-p密码'), '密码'],
  ['7z with hidden names', () => packed('7z', tree, '-mhe', '-psecret'), 'secret'],
])('unpacks a locked %s with its password only', async (_kind, make, password) => {
  const key = stored(make());
  const locked = { ret: resultCodes.archivePassword };
  await expect(unpack(key)).rejects.toMatchObject(locked);
  await expect(unpack(key, { password: 'wrong' })).rejects.toMatchObject(locked);
  expect(contents()).toEqual({});
  await unpack(key, { password });
  expect(contents()).toEqual(unpacked);
});

it.each([
  ['many', tree],
  ['one', { 'a.txt': 'a' }],
])('says that the names of an archive are hidden, %s of them', async (_number, hidden) => {
  // A single name makes the enciphered list short. Read without the password, it can end the
  // program before it complains, which is why `hidesNames` looks at the file itself.
  const key = stored(packed('7z', hidden, '-mhe', '-psecret'));
  await expect(list(key)).rejects.toMatchObject({ ret: resultCodes.archiveNamesLocked });
});

const withLinks = { a: { link: '/etc/passwd' }, 'b.txt': 'kept', c: { link: '..' } };
/**
 * The leading slash of `/b.txt` is harmless, so this entry is kept at the top; the other two climb
 * out by `..`, once with backslashes.
 */
const leadingOut = [
  { name: '../out.txt', content: 'out' },
  { name: '/b.txt', content: 'kept' },
  { name: 'x\\..\\..\\out.txt', content: 'out' },
];

it.each([
  ['paths that lead out', () => forgedZip(leadingOut)],
  ['links of a zip', () => packed('zip', withLinks)],
  ['links of a 7z', () => packed('7z', withLinks)],
  ['links of a rar', () => storedRar(withLinks)],
])('leaves out %s and says so', async (_kind, make) => {
  const key = stored(make());
  expect(await list(key)).toEqual(['/ b.txt 4']);
  // The task ends with a refusal although `b.txt` has arrived: the code tells the user that
  // something was left out, not that all failed.
  await expect(unpack(key)).rejects.toMatchObject({ ret: resultCodes.archiveEntriesLeftOut });
  expect(contents()).toEqual({ 'b.txt': 'kept' });
  // Searches the names in the whole data folder, as an entry that led out of the target would not
  // show up in `contents`.
  expect(readdirSync(service.dataFolder, { recursive: true }).join()).not.toContain('out.txt');
});

/**
 * 16 MiB that pack very small. A thousand of them come to more than 15 GiB, far beyond the 2 GiB
 * from which the ratio to the archive's size counts.
 */
const zeros = { name: 'zeros', content: Buffer.alloc(1 << 24) };
const sound = { name: 'sound', content: 'sound' };
/**
 * Changes the lowest bit of one byte, in the buffer itself, and returns that buffer.
 */
const flipped = (bytes: Buffer, at: number) => bytes.fill(bytes[at] ^ 1, at, at + 1);

it.each([
  ['a bomb', () => forgedZip([{ ...zeros, twins: 1000 }]), 'archiveExcessive'],
  [
    'more than the drive holds',
    () => forgedZip([{ ...sound, size: 4e9, twins: 3000 }]),
    'noSpaceLeft',
  ],
  [
    'a bomb that lists a small size',
    () => forgedZip([{ ...zeros, size: 9 }, sound]),
    'archiveUnreadable',
  ],
  [
    'a size that is too large',
    () => forgedZip([{ ...sound, size: 9 }, sound]),
    'archiveUnreadable',
  ],
  [
    'a changed byte',
    () => flipped(packed('zip', { a: randomBytes(999) }), 500),
    'archiveUnreadable',
  ],
  [
    'half an archive',
    () => packed('7z', { a: randomBytes(999) }).subarray(0, 500),
    'archiveUnreadable',
  ],
  ['too deep a path', () => forgedZip([{ ...sound, name: `${'d/'.repeat(60)}a` }]), 'tooDeep'],
] as const)('takes nothing of %s', async (_kind, make, code) => {
  await expect(unpack(stored(make()))).rejects.toMatchObject({ ret: resultCodes[code] });
  // Holds for the intact `sound` next to a bad entry as well: files come into the drive only once
  // all have proved whole.
  expect(contents()).toEqual({});
});

/**
 * Half of the files go to `d0/e` and half to `d1/e`, enough of them to interrupt the work midway.
 */
const many = Object.fromEntries(
  Array.from({ length: 600 }, (_, n) => [`d${n % 2}/e/${n}`, `${n}`]),
);

async function firstFilesArrived(): Promise<void> {
  const { folders } = service.store;
  // Gives the event loop a turn between two looks; a plain loop would block the process and no
  // file could arrive.
  while (folders.size(folders.byKey(target)!.id).files === 0) await nextTurn();
}

it('stops at a cancel, keeps what has arrived and leaves nothing else', async () => {
  const task_id = await start(stored(packed('zip', many)));
  await firstFilesArrived();
  await user.command('FilePreviewCompressedFileDecompressCancel', { task_id });
  // A cancelled task is forgotten, so asking for it gives the same refusal as for an unknown one.
  await expect(end(task_id)).rejects.toMatchObject({ ret: resultCodes.archiveTaskGone });
  // Polled, since the working folder may go only after the cancel has been answered.
  await expect
    .poll(() => readdirSync(join(service.dataFolder, 'tasks/unpack')))
    .not.toContain(task_id);
  expect(Object.keys(contents()).length).toBeLessThan(600);
  // Compared this way round, each file that arrived must be whole and belong to the archive. An
  // empty folder left behind would fail too, because `many` has no key ending in `/`.
  expect(many).toMatchObject(contents());
});

it.each([undefined, 'never stored'])(
  'goes on after a restart, each file once (%s)',
  async (password) => {
    const key = stored(packed('zip', many, ...(password ? ['-P', password] : [])));
    const task = await start(key, { password });
    await firstFilesArrived();
    // The password must not be in the stored task, which outlives the process.
    expect(JSON.stringify(service.store.tasks.byId(Number(task)))).not.toContain('never stored');
    await service.close();
    // The same data folder lets the new service find the unfinished task.
    service = await startTestService({ dataFolder: service.dataFolder, log });
    user = await service.signInUser('mira');
    if (password) {
      await expect(end(task)).rejects.toMatchObject({ ret: resultCodes.archivePassword });
      // The order equals that of the broken-off task but for its batch, so the earlier task is
      // tried again with the new password. That is why the old number still serves below.
      await start(key, { password });
    }
    await end(task);
    // A file brought in twice would show up under a numbered name.
    expect(contents()).toEqual(many);
  },
);

it('shows a stranger neither an archive nor its task', async () => {
  const key = stored(packed('zip', tree));
  const task_id = await start(key);
  const stranger = await service.addUser('stranger');
  const own = service.addFile(stranger.mainFolder, 'own.zip', packed('zip', { a: 'a' })).key;
  // `allSettled` lets all five attempts run, where `all` would stop at the first refusal. The last
  // one offers the stranger's own archive but someone else's folder.
  const tries = await Promise.allSettled([
    stranger.command('FilePreviewCompressedFileListGet', { file_id: key }),
    stranger.command('FilePreviewCompressedFileProgressQuery', {
      file_id: key,
      task_id: 'listing',
    }),
    stranger.command('FilePreviewCompressedFileProgressQuery', { task_id }),
    stranger.command('FilePreviewCompressedFileDecompress', {
      src_file_id: key,
      dst_pdir_key: stranger.mainFolder,
    }),
    stranger.command('FilePreviewCompressedFileDecompress', {
      src_file_id: own,
      dst_pdir_key: target,
    }),
  ]);
  expect(tries.filter(({ status }) => status === 'fulfilled')).toEqual([]);
  // Cancelling a task that isn't the caller's is answered like a success, so only the owner's
  // finished result shows that it had no effect.
  await stranger.command('FilePreviewCompressedFileDecompressCancel', { task_id });
  await end(task_id);
  expect(contents()).toEqual(unpacked);
});
