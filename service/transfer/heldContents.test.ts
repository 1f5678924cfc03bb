import { existsSync } from 'node:fs';
import { expect, it, vi } from 'vitest';
import { packed } from '@tests/samples/archives';
import { Readers } from '../readers';
import type { DriveFile } from '../store/files';
import { BlobStore } from './blobStore';
import { lacksDiskRoom } from './diskRoom';
import { mira, service } from './testing';

async function deleteForGood(file: DriveFile): Promise<void> {
  const file_list = [{ file_id: file.key }];
  // The disk is swept at once then.
  lacksDiskRoom(service.dataFolder, Infinity);
  await mira.command('DiskDirFileBatchDelete', { file_list });
  await mira.command('DiskRecycleDirFileClear', { file_list });
  await expect.poll(() => service.store.uploads.isKnownContent(file.sha)).toBe(false);
}

const takesRoom = ({ sha }: DriveFile) =>
  existsSync(new BlobStore(`${service.dataFolder}/blobs`).path(sha));

it('sends an archive whole whose files are deleted for good on the way', async () => {
  const large = service.addFile(mira.mainFolder, 'large', Buffer.alloc(64 << 20));
  const last = service.addFile(mira.mainFolder, 'last', Buffer.from('the last words'));
  const { download_url, cookie_name, cookie_value } = await mira.command(
    'DiskFilePackageDownload',
    { pdir_list: [{ file_list: [{ file_id: large.key }, { file_id: last.key }] }] },
  );
  const headers = { cookie: `${cookie_name}=${cookie_value}` };
  const reader = (await fetch(download_url!, { headers })).body!.getReader();
  await reader.read();
  await deleteForGood(last);
  let end = Buffer.alloc(0);
  for (let part = await reader.read(); !part.done; part = await reader.read())
    end = Buffer.concat([end.subarray(-1000), part.value as Uint8Array]);
  expect(end.includes('the last words')).toBe(true);
  await expect.poll(() => takesRoom(last)).toBe(false);
});

it('unpacks an archive that is deleted for good before its turn', async () => {
  const archive = service.addFile(mira.mainFolder, 'a.zip', packed('zip', { 'a.txt': 'a' }));
  const { read } = Readers.prototype;
  let letRead = () => {};
  const turn = new Promise<void>((resolve) => (letRead = resolve));
  const reading = vi.spyOn(Readers.prototype, 'read').mockImplementationOnce(async function (
    this: Readers,
    ...order: Parameters<typeof read>
  ) {
    await turn;
    return read.apply(this, order);
  } as typeof read);
  const { task_id } = await mira.command('FilePreviewCompressedFileDecompress', {
    src_file_id: archive.key,
    dst_pdir_key: mira.mainFolder,
  });
  await expect.poll(() => reading.mock.calls.length).toBe(1);
  await deleteForGood(archive);
  letRead();
  const status = () => service.store.tasks.byId(Number(task_id))!.status;
  await expect.poll(status, { timeout: 30_000 }).not.toBe('open');
  expect(status()).toBe('done');
  await expect.poll(() => takesRoom(archive)).toBe(false);
});
