/*
 * Brings two different contents with one SHA-1 to the service by six roads, and checks that the
 * one stored first stays as it is. A road takes a user and a content and answers a result code, so
 * one test can run them all and compare plain numbers. Both tests use the same stored path, which
 * follows from the SHA-1 alone, so each first sees to what lies there.
 */
import { hash } from 'node:crypto';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { resultCodes, type DiskFileUploadMsgReq } from '@protocol';
import { browserCookie, post, type CommandError, type TestUser } from '../testing';
import { mira, sendBlock, service, sha1 } from './testing';

/**
 * Both contents begin with these 192 bytes, and 128 bytes of their own follow. White space is
 * taken out before decoding, so the line breaks do not matter.
 */
const start = `
  255044462d312e330a25e2e3cfd30a0a0a312030206f626a0a3c3c2f57696474682032203020522f48656967687420332030
  20522f547970652034203020522f537562747970652035203020522f46696c7465722036203020522f436f6c6f7253706163
  652037203020522f4c656e6774682038203020522f42697473506572436f6d706f6e656e7420383e3e0a73747265616d0aff
  d8fffe00245348412d3120697320646561642121212121852fec092339759c39b1a1c63c4c97e1fffe01`;
/** A pair that everybody can have, with one SHA-1. */
const [first, second] = [
  `7f46dc93a6b67e013b029aaa1db2560b45ca67d688c7f84b8c4c791fe02b3df614f86db1690901c56b45c1530afedfb76038
   e972722fe7ad728f0e4904e046c230570fe9d41398abe12ef5bc942be33542a4802d98b5d70f2a332ec37fac3514e74ddc0f
   2cc1a874cd0c78305a21566461309789606bd0bf3f98cda8044629a1`,
  `7346dc9166b67e118f029ab621b2560ff9ca67cca8c7f85ba84c79030c2b3de218f86db3a90901d5df45c14f26fedfb3dc38
   e96ac22fe7bd728f0e45bce046d23c570feb141398bb552ef5a0a82be331fea48037b8b5d71f0e332edf93ac3500eb4ddc0d
   ecc1a864790c782c76215660dd309791d06bd0af3f98cda4bc4629b1`,
].map((end) => Buffer.from((start + end).replace(/\s/g, ''), 'hex'));
/**
 * Taken from the first content, but just as right for the second, so `announce` can send it with
 * either.
 */
const file_sha = sha1(first);

/** Answers the code of a refusal. */
type Road = (user: TestUser, content: Buffer) => Promise<number>;

const announce = (user: TestUser, content: Buffer, more: DiskFileUploadMsgReq = {}) =>
  user.command('DiskFileUpload', {
    pdir_key: user.mainFolder,
    filename: 'contract.pdf',
    file_sha,
    file_size: content.length,
    ...more,
  });

const roads: Record<string, Road> = {
  // The tail of 220 bytes goes first. The block at 0 then completes the content, so its answer is
  // the one that judges the whole.
  async 'in blocks'(user, content) {
    const { check_key } = await announce(user, content);
    await sendBlock(user, check_key, 100, content.subarray(100));
    return (await sendBlock(user, check_key, 0, content.subarray(0, 100))).retcode;
  },

  async 'in one block'(user, content) {
    const { check_key } = await announce(user, content);
    return (await sendBlock(user, check_key, 0, content)).retcode;
  },

  'with its announcement': (user, content) =>
    announce(user, content, { file_data: content.toString('base64') }).then(
      () => resultCodes.done,
      ({ ret }: CommandError) => ret,
    ),

  // Two answers count here: the contents must be accepted, and the announcement must then find
  // them. If either fails, the road reports `contentTaken`, whatever the service gave as its
  // reason.
  async 'ahead of its announcement'(user, content) {
    const { authorization } = user;
    const address = `${service.address}/contents?sizes=${content.length}`;
    const { status } = await post(address, content, { authorization });
    const { file_exist } = await announce(user, content);
    return status === 200 && file_exist ? resultCodes.done : resultCodes.contentTaken;
  },

  // Builds the body of a browser's form by hand, with the file before its folder. The result
  // stands in the text of the page that comes back, after `ret:`.
  async 'by a form'(user, content) {
    const part = (more: string) => `--x\r\ncontent-disposition: form-data; ${more}`;
    const parts = [part('name="f"; filename="contract.pdf"\r\n\r\n'), content, '\r\n'];
    const folder = `${part('name="pdir"')}\r\n\r\n${user.mainFolder}\r\n--x--`;
    const body = Buffer.concat([...parts, folder].map((each) => Buffer.from(each)));
    const cookie = await browserCookie(service, user);
    const headers = { 'content-type': 'multipart/form-data; boundary=x', cookie };
    const page = await post(`${service.address}/diffsync/`, body, headers);
    return Number(/ret: (-?\d+)/.exec(page.body.toString())![1]);
  },

  // The picture is announced by size and MD5 only, so no SHA-1 comes from the sender on this road.
  async "as a note's picture"(user, content) {
    const pics = [{ pic_size: content.length, pic_md5: hash('md5', content) }];
    const [{ pic_id }] = (await user.command('NotePreUpload', { pics })).pics!;
    const { body } = await post(`${service.address}/pic_uploader.fcg?pid=${pic_id}`, content, {});
    return (JSON.parse(body.toString()) as { rsp_header: { retcode: number } }).rsp_header.retcode;
  },
};

it.each(Object.entries(roads))(
  'keeps a whole content from another of its SHA-1 that comes %s, and mends a damaged one',
  async (name, bring) => {
    // Puts the first content in its place. It has to lie there whole before the second one comes.
    await roads['with its announcement'](mira, first);
    const path = service.contentPath(file_sha);
    const other = await service.addUser(name.replaceAll(' ', '-'));
    expect(await bring(other, second)).toBe(resultCodes.contentTaken);
    expect(readFileSync(path)).toEqual(first);

    // Cuts the stored file from 320 to 200 bytes. Bringing the first content again must now write
    // it anew, not take it for present because its path exists.
    writeFileSync(path, first.subarray(0, 200));
    expect(await bring(other, first)).toBe(resultCodes.done);
    expect(readFileSync(path)).toEqual(first);
  },
);

it('keeps the first of two that come at once', async () => {
  // Both users are made before the file is removed, so that nothing but the two uploads lies
  // between the empty place and the result.
  const [one, other] = [await service.addUser('one'), await service.addUser('other')];
  rmSync(service.contentPath(file_sha), { force: true });
  const codes = await Promise.all([
    roads['in one block'](one, first),
    roads['with its announcement'](other, second),
  ]);
  // Either one may win, so the codes are sorted: one is done and the other refused.
  expect(codes.sort()).toEqual([resultCodes.done, resultCodes.contentTaken]);
});
