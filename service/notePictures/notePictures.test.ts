import { hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, it, onTestFinished } from 'vitest';
import { resultCodes } from '@protocol';
import type { ServiceOptions } from '../service';
import { openSession, post, startTestService, type TestService, type TestUser } from '../testing';

const MIB = 1 << 20;
/**
 * Four bytes of signature are enough to pass as PNG here. The random rest gives each picture its
 * own digest, so two of them never count as the same content; the result is 4 bytes longer than
 * `size`.
 */
const png = (size: number) => Buffer.concat([Buffer.from('\x89PNG', 'latin1'), randomBytes(size)]);
const digestAt = async (url: string) =>
  hash('sha1', Buffer.from(await (await fetch(url)).arrayBuffer()));

async function serviceForTest(options: Partial<ServiceOptions> = {}) {
  const service = await startTestService(options);
  onTestFinished(() => service.remove());
  return service;
}

/**
 * Announces a picture and uploads it in one piece. `size` is the full length, so 4 bytes are taken
 * off for the signature. If there is no room, the announcement already rejects, before any content
 * is sent.
 */
async function addPicture(service: TestService, user: TestUser, size: number): Promise<string> {
  const picture = png(size - 4);
  const file = { file_size: size, file_sha: hash('sha1', picture) };
  const announced = (await user.command('NotePreUpload', { file })).file!;
  const query = `check_key=${announced.check_key}&uin=${user.tickets.uin}&offset=0`;
  await post(`${service.address}/upload?${query}`, picture, {});
  return announced.https_raw_url!;
}

/**
 * Without arguments this is an empty text, which the tests use to cut all pictures out of a note.
 */
const textWith = (...pictures: string[]) => ({
  item_htmltext: { note_html_content: pictures.map((url) => `<img src="${url}">`).join('') },
});

it('serves an uploaded picture to anyone, outside the drive, and keeps it with its note', async () => {
  // Not `serviceForTest`: this service is closed halfway and a second one starts on its folder, so
  // the folder has to outlast the first.
  const service = await startTestService();
  onTestFinished(() => rmSync(service.dataFolder, { recursive: true, force: true }));
  const [user, other] = [await service.addUser('ann'), await service.addUser('bob')];
  // A little over 1 MiB, so that the upload needs two pieces.
  const picture = png(MIB + 100);
  const request = { file: { file_size: picture.length, file_sha: hash('sha1', picture) } };
  const { check_key, https_raw_url: url } = (await user.command('NotePreUpload', request)).file!;
  // The address is handed out with the announcement, but leads nowhere until the content has
  // arrived.
  expect((await fetch(url!)).status).toBe(404);
  // The last piece, of 100 bytes, goes first: pieces may come in any order.
  for (const offset of [MIB, 0]) {
    const query = `check_key=${check_key}&uin=${user.tickets.uin}&offset=${offset}`;
    await post(`${service.address}/upload?${query}`, picture.subarray(offset, offset + MIB), {});
  }
  expect(await digestAt(url!)).toBe(request.file.file_sha);
  // The picture is not counted as a file of the drive.
  expect(await user.command('DiskUserInfoGet', {})).toMatchObject({ file_total: 0 });
  const known = { fast_flag: true, https_raw_url: url };
  expect((await user.command('NotePreUpload', request)).file).toMatchObject(known);
  // Who already uploaded the content may skip it the next time. Another user must send it, so
  // knowing a digest doesn't give the picture away.
  expect((await other.command('NotePreUpload', request)).file?.fast_flag).toBe(false);
  await user.command('NoteAdd', textWith(url!));

  await service.close();
  // 400 days ahead: a picture that a note names must not be tidied away, however old it is.
  const now = () => Date.now() + 400 * 24 * 3600 * 1000;
  const later = await serviceForTest({ dataFolder: service.dataFolder, now });
  // The new service may have another address, so the old path is put behind it.
  expect(await digestAt(later.address + new URL(url!).pathname)).toBe(request.file.file_sha);
});

it('takes by the older road only the picture that was announced', async () => {
  const service = await serviceForTest();
  const picture = png(50);
  const pics = [{ pic_size: picture.length, pic_md5: hash('md5', picture) }];
  const answer = await (await service.addUser('ann')).command('NotePreUpload', { pics });
  const [{ pic_id, pic_url }] = answer.pics!;
  const send = (body: Buffer<ArrayBuffer>) =>
    fetch(`${service.address}/pic_uploader.fcg?pid=${pic_id}`, { method: 'POST', body }).then(
      (response) => response.json(),
    );
  const refused = { rsp_header: { retcode: resultCodes.uploadMismatch } };
  // This picture is just as long as the announced one, 54 bytes, so the digest alone makes the
  // difference.
  expect(await send(png(50))).toMatchObject(refused);
  // The refused attempt has not used up the announcement.
  expect(await send(picture)).toMatchObject({ rsp_header: { retcode: 0 } });
  expect(await digestAt(pic_url!)).toBe(hash('sha1', picture));
});

it('asks for room for the pictures of a text, but not again for those that its writer has cut', async () => {
  const service = await serviceForTest();
  const [ann, bob] = [await service.addUser('ann'), await service.addUser('bob')];
  service.store.database.prepare('UPDATE accounts SET total_space = 10000').run();
  const full = { ret: resultCodes.noSpaceLeft };
  // Together 8000 of the 10000 bytes.
  const pictures = [await addPicture(service, ann, 4000), await addPicture(service, ann, 4000)];
  const { note_id = '' } = await ann.command('NoteAdd', textWith(...pictures));
  // 8000 + 4000 would be 12000.
  await expect(addPicture(service, ann, 4000)).rejects.toMatchObject(full);

  // Cuts both pictures, which gives their room back to the file of 9000 bytes added next.
  await ann.command('NoteModify', { note_id, ...textWith() });
  service.addFile(ann.mainFolder, 'a', 9000);
  // The pictures return although 9000 + 8000 = 17000 is far over the space: their writer had them
  // in this note before.
  await ann.command('NoteModify', { note_id, ...textWith(...pictures) });

  service.addFile(bob.mainFolder, 'a', 5000);
  // Bob pays for a picture that Ann uploaded: 5000 + 4000 = 9000 still fits, while naming both
  // would make 13000.
  const { note_id: own } = await bob.command('NoteAdd', textWith(pictures[0]));
  const both = { note_id: own, ...textWith(...pictures) };
  await expect(bob.command('NoteModify', both)).rejects.toMatchObject(full);

  await ann.command('NoteDelete', { note_ids: [note_id] });
  // The note has to leave the recycle bin too before its pictures stop counting; then the file's
  // 9000 bytes are left.
  await ann.command('NoteRecycleClear', { note_ids: [note_id] });
  expect(await ann.command('DiskUserInfoGet', {})).toMatchObject({ used_space: 9000 });
  // 9000 + 1000 fills the space exactly, which is still allowed.
  await addPicture(service, ann, 1000);
});

it('holds room for each picture from its announcement on, and takes the text that names them', async () => {
  let time = Date.now();
  const service = await serviceForTest({ now: () => time });
  const ann = await service.addUser('ann');
  service.store.database.prepare('UPDATE accounts SET total_space = 10000').run();
  const full = { ret: resultCodes.noSpaceLeft };
  // The digest is made from the name, so the same name announces the same picture. Nothing is
  // uploaded; the announcement alone holds the room.
  const announce = (pic_size: number, name: string) =>
    ann.command('NotePreUpload', { pics: [{ pic_size, pic_md5: hash('md5', name) }] });
  const arrived = await addPicture(service, ann, 4000);
  await announce(5900, 'on its way');
  // The repeated announcement counts once: 4000 + 5900 = 9900. Counted twice, it would make 15800
  // and be refused.
  await announce(5900, 'on its way');
  await expect(announce(4000, 'too much')).rejects.toMatchObject(full);
  const pdir_key = ann.mainFolder;
  const file = { pdir_key, filename: 'a', file_size: 200, file_sha: hash('sha1', 'a') };
  // Files feel the held room as well: 9900 + 200 is over 10000.
  await expect(ann.command('DiskFileUpload', file)).rejects.toMatchObject(full);

  // More than 600 characters while 100 bytes are free, so the note is taken without asking room
  // for its words.
  const text = `<p>${'words '.repeat(100)}</p>`;
  const note_html_content = `${text}<img src="${arrived}">`;
  const { note_id = '' } = await ann.command('NoteAdd', { item_htmltext: { note_html_content } });
  // What is cut may come back, but holds no room.
  await ann.command('NoteModify', { note_id, item_htmltext: { note_html_content: text } });
  // The same file now fits: the cut picture holds nothing, and 5900 + 200 = 6100.
  await ann.command('DiskFileUpload', file);
  time += 24 * 3600 * 1000;
  // After a day the unfinished announcement holds no room any more. 200 + 9000 = 9200 fits, but
  // not with the 5900 still held.
  await announce(9000, 'later');
});

it("shows a link's pictures only to those whom its password has let in, and nobody their lasting address", async () => {
  const service = await serviceForTest();
  const user = await service.addUser('ann');
  const url = await addPicture(service, user, 50);
  // Names the address as a picture, as a link and as plain text, since all three must be gone from
  // the shared page.
  const note_html_content = `<img src="${url}"><a href="${url}">${url}</a>`;
  const { note_id = '' } = await user.command('NoteAdd', { item_htmltext: { note_html_content } });
  const link = await user.command('ZyvoShareAddV2', { note_list: [note_id] });
  const { raw_url = '', share_key } = link;
  await user.command('ZyvoSharePwdCreate', { share_key, share_pwd: 'abc123' });
  // The redirect is not followed, because the cookie is in this first answer.
  const entered = await fetch(`${raw_url}?pwd=abc123`, { redirect: 'manual' });
  const headers = { cookie: entered.headers.get('set-cookie')!.split(';')[0] };
  const page = await (await fetch(raw_url, { headers })).text();
  expect(page).not.toContain(new URL(url).pathname);
  const picture = service.address + /<img src="([^"]*picture=[^"]*)"/.exec(page)![1];
  expect((await fetch(picture, { headers })).headers.get('content-type')).toBe('image/png');
  // The address from the page is worth nothing without the cookie that the password gave.
  expect((await fetch(picture)).status).toBe(428);
});

it('passes on pictures of allowed hosts, and never reaches the own network', async () => {
  const asked: string[] = [];
  const site = createServer(({ url = '', headers }, response) => {
    asked.push(`${headers.host?.split(':')[0]}${url}`);
    // "/moved?to=/a" splits into the path "/moved" and the target "/a", so each test address
    // carries its own redirect.
    const [path, location = ''] = url.split('?to=');
    if (path === '/moved') response.writeHead(302, { location }).end();
    else if (path === '/page') response.setHeader('content-type', 'image/png').end('<script>');
    else response.end(png(path === '/huge' ? 33 * MIB : 10));
  }).listen(0, '127.0.0.1');
  await once(site, 'listening');
  onTestFinished(() => void site.close().closeAllConnections());
  const { port } = site.address() as AddressInfo;
  const allowed = `127.0.0.1:${port}`;
  // `open` may reach the test site, `closed` has no such permission.
  const [open, closed] = [
    await serviceForTest({ outsideHosts: [allowed] }),
    await serviceForTest(),
  ];
  const { authorization } = await open.addUser('ann');
  const { authorization: elsewhere } = await closed.addUser('ann');
  const headers = new Map([
    [open, { authorization }],
    [closed, { authorization: elsewhere }],
  ]);
  const status = async (service: typeof open, target: string) =>
    (await fetch(`${service.address}/mv_tls_gate=${target}`, { headers: headers.get(service) }))
      .status;

  for (const host of ['127.0.0.1', 'localhost', '2130706433', '[::ffff:127.0.0.1]', '0.0.0.0']) {
    expect(await status(closed, `${host}:${port}/a`), host).toBe(502);
  }
  // The 502 alone would not prove this: a failed fetch looks the same from outside.
  expect(asked).toEqual([]);
  // A redirect within the allowed host is followed, but one to another name or scheme is not.
  // "/page" calls itself a PNG and fails by its bytes, and "/huge" is larger than a picture may
  // be.
  const expected = {
    '/moved?to=/a': 200,
    [`/moved?to=http://localhost:${port}/secret`]: 502,
    '/moved?to=file:///etc/passwd': 502,
    '/page': 415,
    '/huge': 502,
  };
  for (const [path, code] of Object.entries(expected)) {
    expect(await status(open, allowed + path), path).toBe(code);
  }
  expect(asked).not.toContain('localhost/secret');
  // From here on `status` sends no authorization at all.
  headers.clear();
  expect(await status(open, `${allowed}/stranger`)).toBe(401);
  // A session of the other service is as unknown here as none.
  headers.set(open, { authorization: elsewhere });
  expect(await status(open, `${allowed}/stranger`)).toBe(401);
  // Both were turned away before the fetch, so the site never saw the path.
  expect(asked).not.toContain('127.0.0.1/stranger');
});

it("fetches for a link's guests the pictures of other sites that its notes name, and no others", async () => {
  const asked: string[] = [];
  const site = createServer(({ url = '' }, response) => {
    asked.push(url);
    response.end(png(10));
  }).listen(0, '127.0.0.1');
  await once(site, 'listening');
  onTestFinished(() => void site.close().closeAllConnections());
  const host = `127.0.0.1:${(site.address() as AddressInfo).port}`;
  const service = await serviceForTest({ outsideHosts: [host] });
  const user = await service.addUser('ann');
  const share = async (path: string) => {
    // The address goes into the text as HTML, so its "&amp;" stands for "&", and the site must be
    // asked with the plain sign.
    const { note_id = '' } = await user.command('NoteAdd', textWith(`http://${host}/${path}`));
    return user.command('ZyvoShareAddV2', { note_list: [note_id] });
  };
  const links = [await share('a?b=1&amp;c=2'), await share('other')];
  const pictures = await Promise.all(
    links.map(async ({ raw_url }) => {
      const page = await (await fetch(raw_url!)).text();
      return /<img src="([^"]*picture=[^"]*)"/.exec(page)![1];
    }),
  );
  const status = async (path: string) => (await fetch(service.address + path)).status;
  expect(await status(pictures[0])).toBe(200);
  expect(asked).toEqual(['/a?b=1&c=2']);

  // An id has two parts with a dot between them: the address in base64url, and a seal.
  const [start, sealed] = pictures[0].split('picture=');
  const [, ofOther] = pictures[1].split('picture=');
  const forged = Buffer.from(`${host}/forged`).toString('base64url');
  // Tries the id of another link, a made-up address with the seal of a real one, and a made-up
  // address without any.
  for (const id of [ofOther, `${forged}.${sealed.split('.')[1]}`, forged]) {
    expect(await status(`${start}picture=${id}`)).toBe(404);
  }
  await user.command('ZyvoShareDelete', { share_key_list: [links[0].share_key!] });
  // Even the proper id ends with its link.
  expect(await status(pictures[0])).toBe(404);
  // Just the first request reached the site; all refused ones stopped at the service.
  expect(asked).toHaveLength(1);
});

it('leads to its own pictures whoever reaches it by another name', async () => {
  const { port } = await serviceForTest({ address: 'http://drive.test:81' });
  const near = `http://127.0.0.1:${port}`;
  const { authorization } = await openSession(near, 'register', 'ann');
  const open = async (path: string) => {
    const address = `${near}/mv_tls_gate=drive.test:81${path}`;
    const answer = await fetch(address, { headers: { authorization }, redirect: 'manual' });
    return answer.headers.get('location');
  };
  expect(await open('/thumb/a?size=64')).toBe('/thumb/a?size=64');
  // Sent on as a bare path, "//evil.test/a" would lead a browser to that host, so the service's
  // own address stays in front.
  expect(await open('//evil.test/a')).toBe('http://drive.test:81//evil.test/a');
});
