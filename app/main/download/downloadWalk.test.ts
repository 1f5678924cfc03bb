/*
 * Kills a real client process again and again while it downloads from a local server, then checks
 * that the folder holds each wanted content exactly as often as it was asked for. The client tells
 * what has ended, the parent records that with a delay, and each new client gets the tasks not yet
 * recorded. A copy may thus have arrived before it is asked for again, and must not come twice.
 */
import { fork } from 'node:child_process';
import { createHash, randomBytes, randomInt, randomUUID } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it, onTestFinished } from 'vitest';
import type { WalkOrder, WalkTask } from './testing';

/**
 * With 400 tasks over three names and five contents, names and contents collide all the time.
 */
const COUNT = 400;
const contents = [0, 500, 20_000, 300_000, 3_000_000].map((size) => randomBytes(size));
const sha1Of = (content: Buffer) => createHash('sha1').update(content).digest('hex');
const pathOf = (name: string) => fileURLToPath(new URL(name, import.meta.url));

it('brings each copy once, however often the client is killed', { timeout: 300_000 }, async () => {
  const data = mkdtempSync(join(tmpdir(), 'walk-'));
  const folder = mkdtempSync(join(tmpdir(), 'walked-'));
  const server = createServer(({ url, headers }, response) => {
    // The end of a range is inclusive: "bytes=0-499" must give 500 bytes, hence the + 1.
    const [, from, to] = /(\d+)-(\d+)/.exec(headers.range!)!;
    const part = contents[Number(url!.slice(1))]!.subarray(Number(from), Number(to) + 1);
    response.writeHead(206, { 'content-length': part.length });
    setTimeout(() => response.end(part), randomInt(5));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  onTestFinished(() => {
    server.close();
    for (const each of [data, folder]) rmSync(each, { recursive: true });
  });

  const tasks = Array.from({ length: COUNT }, (): WalkTask => {
    const number = randomInt(contents.length);
    const content = contents[number]!;
    const info = {
      filename: ['a.txt', 'b.txt', 'c'][randomInt(3)]!,
      fileSize: content.length,
      fileSha1: sha1Of(content),
      downloadUrl: `http://127.0.0.1:${port}/${number}`,
      downloadIp: '127.0.0.1',
      channelCount: 2,
      cookie: { Cookie: '' },
    };
    return { id: `${randomUUID()}/f`, folder, info };
  });
  // Files of the user: one under a temporary name, and one that holds what is wanted, too.
  const own = { 'a(3).txt.zvdl': Buffer.from('mine'), 'b.txt': contents[2]! };
  for (const [name, content] of Object.entries(own)) writeFileSync(join(folder, name), content);

  /** Whose rows say that they are done: those lag behind. */
  const recorded = new Set<string>();
  const failures: object[] = [];
  let kills = 0;
  const runClient = () =>
    new Promise((resolve) => {
      const client = fork(pathOf('../../../base/worker/runSource.mjs'), [pathOf('testing.ts')], {
        env: { ...process.env, ZYVO_DATA: data },
      });
      // A killed client may be gone before the message is; the empty callback keeps that error
      // from being emitted.
      const order = (message: WalkOrder) => client.connected && client.send(message, () => {});
      const heard = new Set<string>();
      const record = setInterval(() => {
        // Rounded up, so a single one left is recorded too: of five heard, three are, and two wait
        // for the next round or are lost with the client.
        const ids = [...heard].slice(0, Math.ceil(heard.size / 2));
        for (const id of ids) if (heard.delete(id)) recorded.add(id);
        order({ recorded: ids.map((id) => id.split('/')[0]!) });
        if (recorded.size === COUNT) client.kill('SIGKILL');
      }, 100);
      client.on('message', ({ id, type }: { id?: string; type?: string }) => {
        // A message without an id says that the client is ready for its tasks.
        if (!id) return order({ tasks: tasks.filter((task) => !recorded.has(task.id)) });
        if (type === 'fail') failures.push({ id });
        // Only the first eight runs can be cut short at random; a later one goes on until
        // everything is recorded.
        if (heard.size === 0 && kills < 8) setTimeout(() => client.kill('SIGKILL'), randomInt(600));
        heard.add(id);
      });
      client.on('exit', () => {
        clearInterval(record);
        resolve((kills += 1));
      });
    });
  while (recorded.size < COUNT) await runClient();

  const names = readdirSync(folder);
  const found = names.map((name) => sha1Of(readFileSync(join(folder, name))));
  const wanted = tasks.map(({ info }) => info.fileSha1!);
  expect(failures).toEqual([]);
  // Sorted lists keep duplicates, so a copy too many or too few shows.
  expect(found.sort()).toEqual([...wanted, ...Object.values(own).map(sha1Of)].sort());
  expect(names.filter((name) => /zvdl|zvcfg/.test(name))).toEqual(['a(3).txt.zvdl']);
  for (const [name, content] of Object.entries(own))
    expect(readFileSync(join(folder, name))).toEqual(content);
});
