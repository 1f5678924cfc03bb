/*
 * Tests page uploads over HTTP against a running test service with one user. `send` wraps a
 * command in the form a page would post and flattens the answer, so a test can read `upload_key`
 * or `retcode` directly. What the service logs gathers in `faults`, by which a test can tell a
 * refusal from a failure.
 */
import { hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { request as httpRequest, type IncomingMessage } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import { resultCodes } from '@protocol';
import {
  browserCookie,
  post,
  startTestService,
  type TestService,
  type TestUser,
} from '@service/testing';

const PIECE = 512 * 1024;
const form = { 'content-type': 'multipart/form-data; boundary=x' };
const faults: string[] = [];

let service: TestService;
let user: TestUser;
let cookie: string;

beforeAll(async () => {
  service = await startTestService({ log: (line) => faults.push(line) });
  user = await service.addUser('mira');
  cookie = await browserCookie(service, user);
});
afterAll(() => service.remove());

async function send(name: 'PreUpload' | 'UploadPiece', request: unknown, bytes = Buffer.alloc(0)) {
  const command = name === 'PreUpload' ? 247120 : 247121;
  const ReqMsg_body = { [`zyvo.${name}MsgReq_body`]: request };
  // The names `json` and `upload` and the boundary `x` have to fit the `form` header above.
  const part = (title: string) => `--x\r\ncontent-disposition: form-data; name="${title}"\r\n\r\n`;
  const body = Buffer.concat([
    Buffer.from(`${part('json')}${JSON.stringify({ req_body: { ReqMsg_body } })}\r\n`),
    Buffer.from(part('upload')),
    bytes,
    Buffer.from('\r\n--x--'),
  ]);
  const address = `${service.address}/vantorup_v2/zyvo?cmd=${command}`;
  const answer = await post(address, body, { ...form, cookie });
  // Refused commands have to answer 200 as well; their code is in `retcode`, and the body may be
  // missing.
  expect(answer.status).toBe(200);
  const { rsp_header, rsp_body } = JSON.parse(answer.body.toString()) as {
    rsp_header: { retcode: number };
    rsp_body?: { RspMsg_body: Record<string, { upload_key?: string; ex?: string }> };
  };
  return { ...rsp_header, ...rsp_body?.RspMsg_body[`zyvo.${name}MsgRsp_body`] };
}

it('knows a large file by the last one of its many blocks', async () => {
  // One byte more than a piece makes two uploads: 524,288 bytes at offset 0 and a single one at
  // offset 524,288.
  const content = randomBytes(PIECE + 1);
  // These 2,000 blocks carry a made-up hash. Only the one added at the end has the hash of the
  // content, and the listing below must show it.
  const blocks = Array.from({ length: 2000 }, () => ({ sha: 'a'.repeat(40), offset: 0, size: 1 }));
  const { upload_key, ex } = await send('PreUpload', {
    common_upload_req: { pdir_key: user.mainFolder, filename: 'film', file_size: content.length },
    block_info_list: [...blocks, { sha: hash('sha1', content), offset: 0, size: 1 }],
  });
  for (const offset of [0, PIECE]) {
    const piece = content.subarray(offset, offset + PIECE);
    await send('UploadPiece', { upload_key, ex, channel: { id: 0, offset } }, piece);
  }
  const dir_list = [{ dir_key: user.mainFolder }];
  const listing = await user.command('DiskDirBatchList', { dir_list });
  expect(listing.dir_list![0].file_list).toMatchObject([{ file_sha: hash('sha1', content) }]);
});

it('has no fault of its own over odd commands and endless forms', async () => {
  const file = { pdir_key: user.mainFolder, filename: 'a', file_size: PIECE + 1, file_sha: '' };
  // The values include an object whose `toString` can't be called, nested arrays, `null` and a
  // text of 131,072 characters. Each stands in for the whole request and for single fields.
  for (const odd of [{ toString: 1, valueOf: 1 }, { at: 1 }, [[]], null, 'x'.repeat(1 << 17)]) {
    await send('PreUpload', odd);
    await send('PreUpload', { common_upload_req: { ...file, file_size: odd } });
    await send('PreUpload', { common_upload_req: file, block_info_list: odd, channel_count: odd });
    await send('UploadPiece', { upload_key: odd });
    await send('UploadPiece', { upload_key: '1.a', ex: odd, channel: odd });
  }
  // One part more than the 100 that are allowed. Each has an empty head and no content.
  const parts = '--x\r\n\r\n\r\n'.repeat(101);
  const address = `${service.address}/vantorup_v2/zyvo?cmd=247121`;
  expect((await post(address, `${parts}--x--`, form)).status).toBe(400);
  // One character more than the longest boundary, 70.
  const boundary = 'x'.repeat(71);
  const long = { 'content-type': `multipart/form-data; boundary=${boundary}` };
  expect((await post(address, `--${boundary}--`, long)).status).toBe(400);
  // Nothing may have been logged up to here: odd input ends in an answer, not in a fault.
  expect(faults).toEqual([]);
});

it('refuses the file of a form as soon as it has no room, and not only at its end', async () => {
  const setQuota = service.store.database.prepare('UPDATE accounts SET total_space = ?');
  setQuota.run(PIECE);
  // The quota is raised again even if the test fails, so that it doesn't hinder others.
  onTestFinished(() => void setQuota.run(1e9));
  const headers = { ...form, cookie };
  // The request is written by hand because its body must stay unfinished: `end` is never called.
  const request = httpRequest(`${service.address}/diffsync/`, { method: 'POST', headers });
  onTestFinished(() => void request.destroy());
  request.write('--x\r\ncontent-disposition: form-data; name="f"; filename="a"\r\n\r\n');
  request.write(Buffer.alloc(2 * PIECE));
  // The answer has to arrive while the form is still open, which proves that the check runs during
  // the upload.
  const [answer] = (await once(request, 'response')) as [IncomingMessage];
  expect(await text(answer)).toContain(`ret: ${resultCodes.noSpaceLeft}`);
});
