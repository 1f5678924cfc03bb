/*
 * Runs a real service, makes its disk look nearly full and tries each way of uploading: an
 * announcement, an enclosed content, a block and a browser form. All must answer the same code,
 * while a note can still be added.
 */
import { hash } from 'node:crypto';
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { expect, it, onTestFinished, vi } from 'vitest';
import { resultCodes } from '@protocol';
import { browserCookie, post, startTestService } from '../testing';

it('ends uploads by all roads while there is still room for notes', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  const user = await service.addUser('mira');
  const content = Buffer.from('content');
  const file = { pdir_key: user.mainFolder, filename: 'a', file_sha: hash('sha1', content) };
  const announce = (more = {}) =>
    user.command('DiskFileUpload', { ...file, file_size: content.length, ...more });
  // Announced while there is room, so that the block further down has a valid key and fails for
  // the disk alone.
  const { check_key } = await announce();

  // 200 blocks of 1 MiB are 200 MiB, less than the reserve of 256 MiB, so even an upload of no
  // bytes lacks room.
  vi.spyOn(fs, 'statfsSync').mockReturnValue({ bavail: 200, bsize: 1 << 20 } as never);
  // Named imports of `node:fs` see the replaced function only after this call, and the real one
  // only after the same call at the end.
  syncBuiltinESMExports();
  onTestFinished(() => {
    vi.restoreAllMocks();
    syncBuiltinESMExports();
  });
  const full = { ret: resultCodes.serviceDiskFull };
  await expect(announce({ filename: 'b' })).rejects.toMatchObject(full);
  const enclosed = { filename: 'c', file_data: content.toString('base64') };
  await expect(announce(enclosed)).rejects.toMatchObject(full);
  const query = `check_key=${check_key}&uin=${user.tickets.uin}&offset=0`;
  const block = await post(`${service.address}/upload?${query}`, content, {});
  expect(JSON.parse(block.body.toString())).toMatchObject({ retcode: full.ret });
  const form = `--x\r\ncontent-disposition: form-data; name="f"; filename="d"\r\n\r\n${content}\r\n--x--`;
  const cookie = await browserCookie(service, user);
  const type = { 'content-type': 'multipart/form-data; boundary=x', cookie };
  const answer = await post(`${service.address}/diffsync/`, form, type);
  expect(answer.body.toString()).toContain(`ret: ${full.ret}`);

  const item_htmltext = { note_html_content: 'kept' };
  expect(await user.command('NoteAdd', { item_htmltext })).toHaveProperty('note_id');
});
