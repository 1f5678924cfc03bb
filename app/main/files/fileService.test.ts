/*
 * Runs the file service on real temporary folders, with stubs for the dialogs and the system. Each
 * test starts with an empty folder and a new service, and both are gone after it. Most tests build
 * a tree with `put`, call the service, and compare its answer or what is left on the disk.
 */
import { createHash } from 'node:crypto';
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  closeSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { FolderPart, LocalFileRecord } from '@bridge';
import { openChosen } from '@base/openChosen';
import { enviroment } from '../common';
import { FileService } from './fileService';
import { walkFolder } from './folderWalk';

vi.mock(import('@base/mounts'), async (original) => {
  const mounts = await original();
  // A path with "/away/" in it is rejected without being touched; for others the call runs at
  // once. The rest of the module stays real.
  const callFor: typeof mounts.callFor = (path, call) =>
    path.includes('/away/') ? Promise.reject(new mounts.ServerAwayError()) : call();
  return { ...mounts, callFor };
});

let folder: string;
/**
 * The stubbed dialog reads this when it is opened, so a test may replace it between two calls.
 */
let chosen: { canceled: boolean; filePaths: string[] };
let service: FileService;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'files-'));
  chosen = { canceled: false, filePaths: [] };
  // The rules of linux hold on whatever system the tests run, unless a test creates another
  // service.
  createService('linux');
});

function createService(platform: NodeJS.Platform): void {
  service = new FileService({
    platform,
    dialogs: {
      showOpenDialog: () => Promise.resolve(chosen),
      showMessageBox: () => Promise.reject(new Error('no box is expected')),
      showErrorBox: () => Promise.reject(new Error('no box is expected')),
    },
    system: { openPath: () => Promise.resolve(''), showItemInFolder: () => {} },
    focusedWindow: () => undefined,
  });
}

afterEach(() => {
  service.destroy();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Fills the file with `size` zero bytes, makes the folders above it as needed and returns the full
 * path.
 */
function put(path: string, size = 1): string {
  const full = join(folder, path);
  mkdirSync(join(full, '..'), { recursive: true });
  writeFileSync(full, Buffer.alloc(size));
  return full;
}

/**
 * Turns the callback of `dirLookout` into a promise; the path is relative to the test's folder.
 */
function walk(path: string): Promise<{ files: LocalFileRecord[]; folders: string[] }> {
  return new Promise((resolve, reject) => {
    service.dirLookout(join(folder, path), (error, files, folders) =>
      error ? reject(error as Error) : resolve({ files, folders }),
    );
  });
}

it('reads a folder tree, past links that leave it or lead in circles', async () => {
  put('a/b/c.txt', 5);
  put('a/top');
  put('secret/key');
  // Of the four links only `again` is followed, as it leads to a sibling inside the tree. The
  // others lead out of it, to a folder above themselves, or nowhere.
  symlinkSync(join(folder, 'secret'), join(folder, 'a/outside'));
  symlinkSync(join(folder, 'a'), join(folder, 'a/b/circle'));
  symlinkSync('nowhere', join(folder, 'a/dangling'));
  symlinkSync('b', join(folder, 'a/again'));
  const { files, folders } = await walk('a');
  expect(files.map(({ relativePath }) => relativePath).sort()).toEqual([
    'a/again/c.txt',
    'a/b/c.txt',
    'a/top',
  ]);
  expect(folders.sort()).toEqual(['a/again', 'a/b']);
  expect(files.find(({ relativePath }) => relativePath === 'a/b/c.txt')).toMatchObject({
    size: 5,
    type: '.txt',
    path: join(folder, 'a/b/c.txt'),
  });
});

it('takes no part of a folder for the whole when it vanishes meanwhile', () => {
  for (let index = 0; index < 1200; index += 1) put(`a/${index}`);
  put('a/below/b');
  const parts = walkFolder(join(folder, 'a'));
  // The walk is a generator and rests after its first part, so the folder can be removed in the
  // middle of it.
  parts.next();
  rmSync(join(folder, 'a'), { recursive: true });
  // Spreading asks for the remaining parts. The walk has to throw here, or a partial list would
  // pass for a complete one.
  expect(() => [...parts]).toThrow('ENOENT');
});

it('looks at nothing of a server that is away', () => {
  put('a/nas/photo');
  put('a/b/c');
  symlinkSync('../nas/photo', join(folder, 'a/b/link'));
  // The second argument names folders whose server is away. Such a folder is reported as
  // unreadable, and so is a link into it, while the rest of the tree is still read.
  const [part] = [...walkFolder(join(folder, 'a'), [join(folder, 'a/nas')])];
  expect(part!.files.map(({ relativePath }) => relativePath)).toEqual(['a/b/c']);
  expect(part!.unreadable).toEqual(['a/nas', 'a/b/link']);
});

it('looks through hundreds of folders without a thread for each', async () => {
  const names = Array.from({ length: 200 }, (_, index) => `${index}`);
  for (const name of names) put(`${name}/in ${name}`);
  let threads = 0;
  const count = () => (threads += 1);
  // Node emits "worker" on the process for each thread that is created.
  process.on('worker', count);
  const found = await Promise.all(names.map(walk));
  process.off('worker', count);
  expect(found.map(({ files }) => files.map(({ name }) => name))).toEqual(
    names.map((name) => [`in ${name}`]),
  );
  expect(threads).toBeLessThan(2);
});

// Root may list a folder whatever its mode, so there would be no error to see.
it.skipIf(process.getuid?.() === 0)('reports a folder that can not be read', async () => {
  put('a/closed/file');
  chmodSync(join(folder, 'a/closed'), 0);
  await expect(walk('a')).rejects.toMatchObject({ code: 'EACCES' });
  // Opened again, so that `afterEach` can delete what is inside.
  chmodSync(join(folder, 'a/closed'), 0o700);
});

it('hands a tree over in parts, and tells what is unreadable or left out', async () => {
  for (let index = 0; index < 1200; index += 1) put(`a/${index}`);
  symlinkSync(put('elsewhere'), join(folder, 'a/way out'));
  symlinkSync('nowhere', join(folder, 'a/dangling'));
  // No path is long enough for the last of these folders, so not even the system's administrator can list it.
  const deep = Array<string>(9).fill('b'.repeat(250)).join('/');
  // Nine names of 250 letters and their slashes make 2258 bytes, which fits into the 4096 that
  // Linux allows for a path. Each half can therefore be made by itself. Moving one below the other
  // gives over 4500 bytes, a depth that no single call could create.
  for (const half of ['a', 'half']) mkdirSync(join(folder, half, deep), { recursive: true });
  renameSync(join(folder, 'half'), join(folder, 'a', deep, 'half'));
  const parts: FolderPart[] = [];
  const take = (part: string) => parts.push(JSON.parse(part) as FolderPart);
  const error = await new Promise((end) =>
    service.selectDndDirectory(join(folder, 'a'), end, take),
  );
  // The rm program goes down folder by folder and so reaches what is too deep to be named by one
  // path. Nothing of it is left for `afterEach`.
  execFileSync('rm', ['-r', join(folder, 'a')]);
  expect(error).toBeNull();
  expect(parts.length).toBeGreaterThan(1);
  expect(parts.flatMap((part) => part.unreadable)).toEqual([
    expect.stringContaining(`a/${deep}/half/`),
  ]);
  // The two links add no names to the 1200 files. Only the one that leads out of the tree counts
  // in `linksOut`; the dangling one does not.
  expect(new Set(parts.flatMap(({ files }) => files.map(({ name }) => name))).size).toBe(1200);
  expect(parts.reduce((sum, { linksOut }) => sum + linksOut, 0)).toBe(1);
});

it('finds each file again whose name is no text, under a readable one', async () => {
  // Latin-1 writes each character as one byte, so "\xe9" becomes the byte E9, which is not valid
  // UTF-8 in front of ".txt".
  const bytes = (...names: string[]) => Buffer.from(join(folder, ...names), 'latin1');
  mkdirSync(bytes('a'));
  // "照片" as another system writes it, with files that only such bytes tell apart.
  mkdirSync(bytes('a/\xd5\xd5\xc6\xac'));
  for (const name of ['\xe9.txt', '\xe8.txt']) {
    // The content is the readable name that the service should give this file, which lets the loop
    // below tell the two files apart.
    writeFileSync(bytes('a/\xd5\xd5\xc6\xac', name), name);
  }
  const { files, folders } = await walk('a');
  expect(folders).toEqual(['a/照片']);
  expect(files.map(({ relativePath }) => relativePath).sort()).toEqual([
    'a/照片/è.txt',
    'a/照片/é.txt',
  ]);
  for (const { path, name } of files) {
    // Equal content proves that the returned path leads to the right one of two files whose names
    // differ in a single byte. `openChosen` returns a descriptor, which has to be closed here.
    const file = openChosen(path);
    expect(readFileSync(file, 'utf8')).toBe(name);
    closeSync(file);
  }
});

// These are the two sides of the limit: 29,999 entries pass, and 30,000 are refused with the
// message.
it.each([
  [29_999, undefined],
  [30_000, '子文件夹中包含超过30000个文件，请分批操作'],
])('takes %i entries in one folder: %s', async (count, message) => {
  mkdirSync(join(folder, 'many'));
  for (let index = 0; index < count; index += 1)
    writeFileSync(join(folder, 'many', `${index}`), '');
  const found = walk('many').then(
    () => undefined,
    (error: Error) => error.message,
  );
  expect(await found).toBe(message);
});

it('hands the chosen folders over as texts, and refuses the root of a drive', async () => {
  put('one/x');
  put('two/y');
  chosen.filePaths = [join(folder, 'one'), join(folder, 'two')];
  const select = () =>
    new Promise<unknown[]>((resolve) => {
      // Stays empty unless the service calls `beforeWalk`, which shows that a refused or cancelled
      // choice ends before any walk.
      let announced: string[] = [];
      service.selectDirectory(
        (...answer) => resolve([announced, ...answer]),
        (paths) => (announced = paths),
      );
    });
  const [announced, error, files, folders] = await select();
  // Each of the two chosen folders has a list of its own, and both are empty, since neither has
  // subfolders.
  expect([announced, error, folders]).toEqual([chosen.filePaths, null, '[[],[]]']);
  const names = (JSON.parse(files as string) as LocalFileRecord[][]).map(([file]) => file.name);
  // Sorted, because the walks run side by side and may end in either order.
  expect(names.sort()).toEqual(['x', 'y']);

  chosen = { canceled: false, filePaths: ['/'] };
  // The error answer has no third argument, so only the announced paths, the error and the empty
  // list arrive.
  expect(await select()).toMatchObject([[], { message: '禁止选择磁盘根目录，请重新选择' }, '[]']);
  chosen = { canceled: true, filePaths: [] };
  expect(await select()).toEqual([[], null, '[]']);
  // `chosen` is still the cancelled answer, and the rejection is a plain text.
  await expect(service.selectSaveDirectory()).rejects.toBe('用户已取消选择');
});

it('knows the SHA-1 of what can be read', async () => {
  const file = put('file', 3_000_000);
  const expected = createHash('sha1').update(Buffer.alloc(3_000_000)).digest('hex');
  expect(await service.calcSha1(file)).toBe(expected);
  // A folder has no content to digest, so the failed read gives `undefined` instead of a
  // rejection.
  expect(await service.calcSha1(folder)).toBeUndefined();
});

it('finds a free name for a cloud folder, and makes none outside the local one', async () => {
  mkdirSync(join(folder, 'New'));
  // A link that leads nowhere looks absent to `stat` but still occupies its name, so the number
  // goes on to 2.
  symlinkSync('nowhere', join(folder, 'New(1)'));
  expect(await service.checkFoldernameConflict(folder, 'New')).toBe('New(2)');
  const longest = 'a'.repeat(255);
  mkdirSync(join(folder, longest));
  // The name already has the 255 letters that a file name may have, so three are cut to make room
  // for "(1)": 252 + 3 = 255.
  expect(await service.checkFoldernameConflict(folder, longest)).toBe(`${'a'.repeat(252)}(1)`);
  expect(await service.checkFoldernameConflict(folder, '../New')).toBe('.._New');
  // Written as a template because `join` would resolve the ".." before the service could see it.
  const made = new Promise((resolve) => service.createDirectory(`${folder}/../out`, resolve));
  expect(await made).toBeInstanceOf(Error);
  expect(existsSync(join(folder, '../out'))).toBe(false);
});

it('gives no folder name out twice', async () => {
  const ask = () => service.checkFoldernameConflict(folder, 'New');
  // Neither folder exists while both calls run, so only the reservation keeps the names apart.
  expect((await Promise.all([ask(), ask()])).sort()).toEqual(['New', 'New(1)']);
  await new Promise((resolve) => service.createDirectory(`${folder}/New`, resolve));
  // "New" is on the disk by now and its reservation is gone, while "New(1)" is still reserved; 2
  // is the first free number.
  expect(await ask()).toBe('New(2)');
});

it('keeps folders apart that another system would put into one', async () => {
  createService('darwin');
  const ask = (name: string) => service.checkFoldernameConflict(folder, name);
  // File systems of macOS usually ignore the case of letters. "Docs" is only reserved here, not
  // made, so the reservations have to be compared in the same way.
  expect([await ask('Docs'), await ask('docs')]).toEqual(['Docs', 'docs(1)']);
});

it.each([
  ['.', '_'],
  ['..', '__'],
  ['', '_'],
])('gives the cloud folder "%s" a place of its own', async (name, expected) => {
  // Unchanged, these names would resolve to the local folder itself or to the one above it.
  expect(await service.checkFoldernameConflict(folder, name)).toBe(expected);
});

it('cleans a name also where the local folder cannot be made', async () => {
  // A file stands where a folder would be needed, so making it fails and the cleaned name comes
  // back without a check for conflicts.
  expect(await service.checkFoldernameConflict(join(put('file'), 'below'), '../a')).toBe('.._a');
});

it('takes a backslash for a letter of a local name', async () => {
  // On a POSIX system this makes one file, whose name contains the backslashes, directly in
  // `picked`.
  const path = put('picked/..\\..\\secret');
  const files = await new Promise((resolve) =>
    service.dirLookout(join(folder, 'picked'), (_error, found) => resolve(found)),
  );
  expect(files).toMatchObject([{ path, relativePath: 'picked/..\\..\\secret' }]);
  // Split at slashes only, this path has no part that is exactly "..", so it is accepted.
  const made = new Promise((resolve) => service.createDirectory(`${folder}/a\\..\\b`, resolve));
  expect(await made).toBeNull();
});

it('trims edited copies by age, but nothing that may be there only', async () => {
  const edits = enviroment.localEditPath;
  // This folder lies outside the test's own one, so what an earlier run left there has to go
  // first.
  rmSync(edits, { recursive: true, force: true });
  const paths = [
    ...['backup/u/doc', 'edited/doc', 'beside/doc', 'beside/saved as', 'renamed/other'],
    ...['saved since/doc', 'old/doc', 'failed/doc.zvdl', 'new/doc'],
  ];
  for (const path of [...paths, 'above']) {
    mkdirSync(join(edits, path, '..'), { recursive: true });
    writeFileSync(join(edits, path), Buffer.alloc(100));
  }
  // The index becomes the folder's time in seconds, so earlier entries are older. `beside` is
  // listed twice and ends with 3.
  paths.forEach((path, index) => utimesSync(join(edits, path.split('/')[0]), index, index));
  const inCloud = (...folders: string[]) =>
    service.setUploadedCopies(folders.map((name) => join(edits, name, 'doc')));
  expect(await service.getFolderSpace(edits)).toBe(1000);
  inCloud('beside', 'renamed', 'saved since', 'old', 'new');
  // The time no longer equals the one noted for the uploaded copy, as after a later save, so the
  // folder must stay.
  utimesSync(join(edits, 'saved since/doc'), 1, 1);
  // Freeing 150 bytes takes two entries of 100: `old` and `failed`, the oldest that may go. `new`
  // may go too, but is not needed any more.
  await service.clearFolderSpace(edits, 150);
  const kept = ['above', 'backup', 'beside', 'renamed', 'saved since'];
  expect(readdirSync(edits).sort()).toEqual([...kept, 'edited', 'new'].sort());
  // This list replaces the former one. `edited` may go now, while `new` is no longer named and
  // stays, although 900 bytes are wanted.
  inCloud('beside', 'renamed', 'edited');
  await service.clearFolderSpace(edits, 900);
  expect(readdirSync(edits).sort()).toEqual([...kept, 'new'].sort());
  expect(readdirSync(join(edits, 'beside'))).toHaveLength(2);
});

it('never leaves a folder through links when it measures and deletes', async () => {
  const kept = put('elsewhere/kept', 1000);
  put('trimmed/entry/file', 10);
  symlinkSync(join(folder, 'elsewhere'), join(folder, 'trimmed/link'));
  symlinkSync(join(folder, 'elsewhere'), join(folder, 'trimmed/entry/link'));
  // With a slash at its end, the system resolves the link to the folder behind it.
  const link = `${join(folder, 'trimmed/link')}/`;
  // Only `entry/file` counts. Following either link would add the 1000 bytes of `elsewhere`.
  expect(await service.getFolderSpace(join(folder, 'trimmed'))).toBe(10);
  expect(await service.getFolderSpace(link)).toBe(0);
  await service.clearFolderSpace(link, 5000);
  service.deleteFolderRecursive(link);
  await service.clearFolderSpace(join(folder, 'trimmed'), 5000);
  expect(readdirSync(join(folder, 'trimmed'))).toEqual([]);
  put('deleted/file');
  symlinkSync(join(folder, 'elsewhere'), join(folder, 'deleted/link'));
  service.deleteFolderRecursive(join(folder, 'deleted'));
  // The folder is gone with its link, while the file behind the link is still there.
  expect([existsSync(join(folder, 'deleted')), existsSync(kept)]).toEqual([false, true]);
});

it('takes a device for nothing that could be uploaded', async () => {
  const kinds = await service.pathKinds([folder, process.execPath, '/dev/null']);
  expect(kinds).toEqual(['folder', 'file', 'missing']);
});

it('calls nothing missing whose server is away', async () => {
  const paths = [folder, '/away/a.txt'];
  // The first path can be read, yet one path that is out of reach makes the whole call fail.
  await expect(service.pathKinds(paths)).rejects.toThrow('文件夹所在的服务器没有应答');
  await expect(service.fileLookup_(paths)).rejects.toThrow('文件夹所在的服务器没有应答');
});

it('tells the documents beside an edited copy from what programs need there for themselves', async () => {
  // Some of these come close to the patterns: "~draft" has no dollar sign after the tilde, and "#1
  // plan.txt" doesn't end with "#".
  const own = ['letter.docx', 'letter.odt', '~draft', 'notes', 'new folder/#1 plan.txt'];
  const ofPrograms = [
    ...['.~lock.letter.odt#', '~$letter.docx', 'lu21996929o.tmp', '~WRL0003.TMP', 'letter.txt~'],
    ...['.letter.txt.swp', '.goutputstream-WXEK13', '.Trash/letter.odt', 'film.mp4.zvdl'],
    '#letter.txt#',
  ];
  for (const path of [...own, ...ofPrograms]) put(`edit/${path}`);
  // No pattern fits this name; it is left out because the file is empty.
  put('edit/4913', 0);
  // The link is looked at itself, not its target, so it is no regular file.
  symlinkSync('letter.docx', join(folder, 'edit/link'));
  // `gone` doesn't exist and adds nothing, without making the call fail.
  const found = await service.documentsIn([`${folder}/edit/`, `${folder}/gone/`]);
  expect(found.sort()).toEqual(own.map((path) => join(folder, 'edit', path)).sort());
});
