/*
 * Checks that a content stays readable for whoever has begun to use it, or has asked to, although
 * its file is deleted for good meanwhile, and that it leaves the disk afterwards. Each test begins
 * a use, deletes the file until the store no longer knows its content, and then lets the use end
 * or breaks it off.
 */
import { existsSync } from 'node:fs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { packed } from '@tests/samples/archives';
import { Readers } from '../readers';
import type { DriveFile } from '../store/files';
import { browserCookie } from '../testing';
import { lacksDiskRoom } from './diskRoom';
import { mira, service } from './testing';

/**
 * Returns once the sweep has forgotten the content. `Infinity` exceeds the room of every disk, so
 * it is noted as a recent lack, without which freeing the recycle bin asks for no sweep.
 */
async function deleteForGood(file: DriveFile): Promise<void> {
  const file_list = [{ file_id: file.key }];
  // The disk is swept at once then.
  lacksDiskRoom(service.dataFolder, Infinity);
  await mira.command('DiskDirFileBatchDelete', { file_list });
  await mira.command('DiskRecycleDirFileClear', { file_list });
  await expect.poll(() => service.store.uploads.isKnownContent(file.sha)).toBe(false);
}

/**
 * Looks at the disk itself: the store may have forgotten a content whose file still lies there for
 * a reader.
 */
const takesRoom = ({ sha }: DriveFile) => existsSync(service.contentPath(sha));

/** An archive that is on its way, and the last file in it. */
async function beginArchive(name: string) {
  // 64 MiB go first, so that the small file's turn is still to come when the test deletes it.
  const large = service.addFile(mira.mainFolder, `large ${name}`, Buffer.alloc(64 << 20));
  const last = service.addFile(mira.mainFolder, name, Buffer.from('the last words'));
  const { download_url, cookie_name, cookie_value } = await mira.command(
    'DiskFilePackageDownload',
    { pdir_list: [{ file_list: [{ file_id: large.key }, { file_id: last.key }] }] },
  );
  const headers = { cookie: `${cookie_name}=${cookie_value}` };
  const reader = (await fetch(download_url!, { headers })).body!.getReader();
  // With the first part here, the archive is surely under way.
  await reader.read();
  return { reader, last };
}

it('sends an archive whole whose files are deleted for good on the way', async () => {
  const { reader, last } = await beginArchive('whole');
  await deleteForGood(last);
  let end = Buffer.alloc(0);
  for (let part = await reader.read(); !part.done; part = await reader.read())
    end = Buffer.concat([end.subarray(-1000), part.value as Uint8Array]);
  expect(end.includes('the last words')).toBe(true);
  await expect.poll(() => takesRoom(last)).toBe(false);
});

it('frees the disk after an archive that was broken off, although nothing can be committed', async () => {
  const { reader, last } = await beginArchive('broken off');
  await deleteForGood(last);
  // Only from here on, since the deletion above needs its own commits.
  const commit = vi.spyOn(service.store.database, 'transaction').mockImplementation(() => {
    throw new Error('disk I/O error');
  });
  onTestFinished(() => commit.mockRestore());
  // Forgotten by the store, yet still held by the unfinished archive.
  expect(takesRoom(last)).toBe(true);
  await reader.cancel();
  await expect.poll(() => takesRoom(last)).toBe(false);
});

it.each([
  [
    'unpacks',
    'a.zip',
    () => packed('zip', { 'a.txt': 'a' }),
    async ({ key }: DriveFile) => {
      const { task_id } = await mira.command('FilePreviewCompressedFileDecompress', {
        src_file_id: key,
        dst_pdir_key: mira.mainFolder,
      });
      const status = () => service.store.tasks.byId(Number(task_id))!.status;
      await expect.poll(status, { timeout: 30_000 }).not.toBe('open');
      return status();
    },
    'done',
  ],
  [
    'shows',
    'words.txt',
    () => Buffer.from('the words'),
    async ({ key }: DriveFile) => {
      const headers = { cookie: await browserCookie(service, mira) };
      return (await fetch(`${service.address}/trans?fileId=${key}`, { headers })).text();
    },
    'the words',
  ],
])('%s %s that is deleted for good before its turn', async (_, name, make, ask, answer) => {
  const file = service.addFile(mira.mainFolder, name, make());
  // Taken before the spy replaces it, so that the held call can go on to the real method.
  const { read } = Readers.prototype;
  let letRead = () => {};
  const turn = new Promise<void>((resolve) => (letRead = resolve));
  // Only the first read is held up; later ones run as usual.
  const reading = vi.spyOn(Readers.prototype, 'read').mockImplementationOnce(async function (
    this: Readers,
    ...order: Parameters<typeof read>
  ) {
    await turn;
    return read.apply(this, order);
  } as typeof read);
  onTestFinished(() => reading.mockRestore());
  const answered = ask(file);
  // The deletion has to fall between the request for a read and the read itself, so the test waits
  // for the call.
  await expect.poll(() => reading.mock.calls.length).toBe(1);
  await deleteForGood(file);
  letRead();
  expect(await answered).toContain(answer);
  await expect.poll(() => takesRoom(file)).toBe(false);
});
