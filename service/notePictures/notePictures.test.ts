import { hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, it, onTestFinished } from 'vitest';
import { resultCodes } from '@protocol';
import type { ServiceOptions } from '../service';
import { post, startTestService } from '../testing';

const MIB = 1 << 20;
const png = (size: number) => Buffer.concat([Buffer.from('\x89PNG', 'latin1'), randomBytes(size)]);
const digestAt = async (url: string) =>
  hash('sha1', Buffer.from(await (await fetch(url)).arrayBuffer()));

async function serviceForTest(options: Partial<ServiceOptions> = {}) {
  const service = await startTestService(options);
  onTestFinished(() => service.remove());
  return service;
}

it('serves an uploaded picture to anyone, outside the drive, and keeps it through the tidying', async () => {
  const service = await startTestService();
  onTestFinished(() => rmSync(service.dataFolder, { recursive: true, force: true }));
  const [user, other] = [await service.addUser('ann'), await service.addUser('bob')];
  const picture = png(MIB + 100);
  const request = { file: { file_size: picture.length, file_sha: hash('sha1', picture) } };
  const { check_key, https_raw_url: url } = (await user.command('NotePreUpload', request)).file!;
  expect((await fetch(url!)).status).toBe(404);
  for (const offset of [MIB, 0]) {
    const query = `check_key=${check_key}&uin=${user.tickets.uin}&offset=${offset}`;
    await post(`${service.address}/upload?${query}`, picture.subarray(offset, offset + MIB), {});
  }
  expect(await digestAt(url!)).toBe(request.file.file_sha);
  expect(await user.command('DiskUserInfoGet', {})).toMatchObject({ file_total: 0 });
  const known = { fast_flag: true, https_raw_url: url };
  expect((await user.command('NotePreUpload', request)).file).toMatchObject(known);
  expect((await other.command('NotePreUpload', request)).file?.fast_flag).toBe(false);

  await service.close();
  const now = () => Date.now() + 400 * 24 * 3600 * 1000;
  const later = await serviceForTest({ dataFolder: service.dataFolder, now });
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
  expect(await send(png(50))).toMatchObject(refused);
  expect(await send(picture)).toMatchObject({ rsp_header: { retcode: 0 } });
  expect(await digestAt(pic_url!)).toBe(hash('sha1', picture));
});

it('passes on pictures of allowed hosts, and never reaches the own network', async () => {
  const asked: string[] = [];
  const site = createServer(({ url = '', headers }, response) => {
    asked.push(`${headers.host?.split(':')[0]}${url}`);
    const [path, location = ''] = url.split('?to=');
    if (path === '/moved') response.writeHead(302, { location }).end();
    else if (path === '/page') response.setHeader('content-type', 'image/png').end('<script>');
    else response.end(png(path === '/huge' ? 33 * MIB : 10));
  }).listen(0, '127.0.0.1');
  await once(site, 'listening');
  onTestFinished(() => void site.close().closeAllConnections());
  const { port } = site.address() as AddressInfo;
  const allowed = `127.0.0.1:${port}`;
  const [open, closed] = [
    await serviceForTest({ outsideHosts: [allowed] }),
    await serviceForTest(),
  ];
  const status = async ({ address }: typeof open, target: string) =>
    (await fetch(`${address}/mv_tls_gate=${target}`)).status;

  for (const host of ['127.0.0.1', 'localhost', '2130706433', '[::ffff:127.0.0.1]', '0.0.0.0']) {
    expect(await status(closed, `${host}:${port}/a`), host).toBe(502);
  }
  expect(asked).toEqual([]);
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
});
