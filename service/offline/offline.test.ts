/*
 * Drives offline downloads end to end: a test user sends commands, while small web hosts, trackers
 * and a seeding aria2c on this machine play the outside world. A download goes on after its
 * command is answered, so the tests poll the task list and then compare the digests in the store.
 * The tests share the service, the user and the web host, which start sets. A restart opens a new
 * service on the same data folder, to break off a download or to admit hosts made after the start.
 */
import { spawn } from 'node:child_process';
import { hash, randomBytes } from 'node:crypto';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { resultCodes, type TaskInfo } from '@protocol';
import { bencoded, torrentOf } from '@tests/samples/torrents';
import { startWebHost, type WebHost } from '@tests/samples/webHost';
import type { ServiceOptions } from '../service';
import { startTestService, type TestService, type TestUser } from '../testing';
import { readTorrent, type Torrent } from './readTorrent';
import { resolveMagnet } from './resolveMagnet';
import { TorrentShelf } from './torrentShelf';

// With spy the real function still runs, so the tracker tests go through it, while one test can
// replace a single result.
vi.mock('./resolveMagnet', { spy: true });

/**
 * Order and sizes matter. Number 1 in a torrent of these is b.bin, and a quota of 60,000 bytes has
 * room for a.bin but not for c.bin.
 */
const files = {
  'a.bin': randomBytes(50_000),
  '章节/b.bin': randomBytes(400_000),
  'c.bin': randomBytes(70_000),
};
/**
 * Replaced by each restart, as is the user, so a test must not hold on to the old ones.
 */
let service: TestService;
let user: TestUser;
/** The host from which the service may fetch. */
let web: WebHost;

async function host(...options: Parameters<typeof startWebHost>): Promise<WebHost> {
  const started = await startWebHost(...options);
  onTestFinished(() => started.close());
  return started;
}

async function start(options: Partial<ServiceOptions> = {}): Promise<void> {
  // The host comes first because the service must be told its name. Options given by a test come
  // last and can replace that list.
  web = await host(
    Object.fromEntries(Object.entries(files).map(([path, content]) => [`stuff/${path}`, content])),
  );
  service = await startTestService({ outsideHosts: [web.name], ...options });
  user = await service.addUser('mira');
}

async function restart(outsideHosts = [web.name]): Promise<void> {
  // Closed before the next one opens the same data folder. The account is already in there, so the
  // user signs in instead of being added.
  await service.close();
  service = await startTestService({ dataFolder: service.dataFolder, outsideHosts });
  user = await service.signInUser('mira');
}

const tasks = async () => (await user.command('OdGetTaskList', {})).task_list!;

/**
 * The list is asked for once more after the poll, so the test must describe a state that lasts: a
 * finished task, or a download that stands still.
 */
async function taskThat(test: (task: TaskInfo) => unknown): Promise<TaskInfo> {
  await expect.poll(async () => (await tasks()).some(test), { timeout: 40_000 }).toBe(true);
  return (await tasks()).find(test)!;
}

/**
 * Status 1 means success and a retcode means failure; a task with neither is still under way.
 */
const isOver = ({ task_status, retcode }: TaskInfo) => task_status === 1 || retcode;

/** Digests of all files below the folder, by their paths. */
function contents(key: string, path = ''): Record<string, string> {
  // Within this function, files is the store's table and hides the samples above.
  const { folders, files } = service.store;
  const { id } = folders.byKey(key)!;
  const own = files.list(id).map(({ name, sha }) => [path + name, sha]);
  // Each level hands its path down, so b.bin in the download folder gets the key 离线下载/b.bin. An
  // empty folder leaves no trace in the result.
  const below = folders
    .list(id)
    .flatMap((folder) => Object.entries(contents(folder.key, `${path}${folder.name}/`)));
  return Object.fromEntries([...own, ...below]) as Record<string, string>;
}

/**
 * Orders in two steps, as a client does: the torrent brings an offer with its file list, and the
 * offer goes back with the chosen entries. A refusal of either step rejects the whole call.
 */
async function addTorrent(torrent: Buffer, chosen: number[], pdir_key?: string): Promise<void> {
  const torrent_data = torrent.toString('hex');
  const offer = await user.command('OdAddBtTorrentFile', { torrent_name: 'x', torrent_data });
  await user.command('OdAddBtTask', {
    ...offer,
    is_default_dir: !pdir_key,
    pdir_key: pdir_key ?? '',
    file_list: chosen.map((index) => offer.file_list![index]),
  });
}

afterEach(() => service.remove());

it('fetches a web link, and goes on where a restart broke it off', async () => {
  await start();
  web.pauses = true;
  // The space and the line break around the address must be dropped, the escapes decoded, and the
  // query kept out of the file's name.
  await user.command('OdAddUrlTask', {
    url: ` ${web.address}/stuff/%E7%AB%A0%E8%8A%82/b.bin?x=1\n`,
  });
  // Waits until the host has paused at half of the 400,000 bytes, so that the restart finds a
  // partial file.
  await taskThat(({ current_size }) => current_size === 200_000);
  web.pauses = false;
  await restart();
  const task = await taskThat(isOver);
  expect(task).toMatchObject({ task_name: 'b.bin', task_size: 400_000, current_size: 400_000 });
  expect(task).toMatchObject({ task_status: 1, dir_path: '全部/离线下载' });
  const sha = hash('sha1', files['章节/b.bin']);
  expect(contents(user.mainFolder)).toEqual({ '离线下载/b.bin': sha });
  // The time is a fixed one, so it cannot be the moment of the download. Months count from 0 here:
  // 2 is March.
  expect(service.store.files.byKey(task.file_id!)).toMatchObject({
    sha,
    modified: Date.UTC(2012, 2, 4, 5, 6, 7),
  });
  // Shows that only the second half was asked for; equal digests alone would also result from a
  // fresh start.
  expect(web.requests.at(-1)!.headers.range).toBe('bytes=200000-');

  // The second id belongs to no task and must not keep the first from being deleted. The
  // downloaded file outlives its task.
  await user.command('OdDelTaskItem', { task_id: [task.task_id!, '18446744073709551615'] });
  expect(await tasks()).toEqual([]);
  expect(contents(user.mainFolder)).toEqual({ '离线下载/b.bin': sha });
});

it('goes on until all is there when a host sends only parts, and keeps it while the drive is full', async () => {
  await start();
  const content = files['a.bin'];
  // Sends at most 20,000 bytes per answer, so the 50,000 bytes need three requests, from 0, 20,000
  // and 40,000. Even a request without a range gets a 206.
  const parts = await host({}, ({ headers }, response) => {
    const from = Number(/^bytes=(\d+)-/.exec(headers.range ?? '')?.[1] ?? 0);
    const end = Math.min(from + 20_000, content.length);
    const range = `bytes ${from}-${end - 1}/${content.length}`;
    response.writeHead(206, { etag: '"one"', 'content-range': range });
    response.end(content.subarray(from, end));
  });
  // Gives no length, so the service cannot know the size before the body ends.
  const unmeasured = await host({}, (_, response) => {
    response.writeHead(200, { etag: '"one"' }).write(content);
    response.end();
  });
  await restart([parts.name, unmeasured.name]);
  await user.command('OdAddUrlTask', { url: `${parts.address}/parts` });
  await taskThat(isOver);
  expect(contents(user.mainFolder)).toEqual({ '离线下载/parts': hash('sha1', content) });

  const setQuota = service.store.database.prepare('UPDATE accounts SET total_space = ?');
  // Applies to all accounts. The first download took 50,000 bytes, which leaves 10,000 for another
  // 50,000.
  setQuota.run(60_000);
  await user.command('OdAddUrlTask', { url: `${unmeasured.address}/whole` });
  const { task_id } = await taskThat(({ retmsg }) => retmsg === '空间不足');
  setQuota.run(1e9);
  await user.command('OdContinueTask', { sub_task_list: [task_id!] });
  await taskThat((task) => task.task_id === task_id && task.task_status);
  // One request for both attempts: the content was kept while there was no room, and continuing
  // only had to file it.
  expect(unmeasured.requests).toHaveLength(1);
});

/** Its connection breaks after the old content; from then on it has the other one. */
function changingHost(old: Buffer, present: Buffer, { knowsIfRange = false } = {}) {
  const etag = present === old ? '"old"' : '"new"';
  let isBroken = false;
  return host({}, ({ headers }, response) => {
    if (!isBroken) {
      isBroken = true;
      response.writeHead(200, { etag: '"old"' });
      // Ending the socket without ending the response leaves the body unfinished, so the client
      // sees a break and not a complete file.
      response.write(old, () => response.socket!.end());
      return;
    }
    // A host that knows If-Range ignores the range when the client's version is not the present
    // one, and sends everything with 200. Otherwise the range is served even from changed content,
    // and only the etag tells.
    const isOther = knowsIfRange && headers['if-range'] !== etag;
    const [, from] = (!isOther && /^bytes=(\d+)-$/.exec(headers.range ?? '')) || [];
    const part = present.subarray(Number(from ?? 0));
    const range = part.length > 0 ? `${from}-${present.length - 1}` : '*';
    response.writeHead(from ? (part.length > 0 ? 206 : 416) : 200, {
      etag,
      'content-length': part.length,
      ...(from && { 'content-range': `bytes ${range}/${present.length}` }),
    });
    response.end(part);
  });
}

it('goes on after a break only with what the host still has, also when that knows no If-Range', async () => {
  await start();
  const old = files['a.bin'];
  const wanted = { same: old, shorter: old.subarray(9), changed: files['c.bin'] };
  const hosts = await Promise.all(Object.values(wanted).map((each) => changingHost(old, each)));
  await restart(hosts.map(({ name }) => name));
  for (const [index, name] of Object.keys(wanted).entries()) {
    await user.command('OdAddUrlTask', { url: `${hosts[index].address}/${name}` });
  }
  // An empty list would pass too, so all orders must have been accepted before this.
  await expect.poll(async () => (await tasks()).every(isOver), { timeout: 40_000 }).toBe(true);
  const digests = Object.entries(wanted).map(([name, content]) => [
    `离线下载/${name}`,
    hash('sha1', content),
  ]);
  expect(contents(user.mainFolder)).toEqual(Object.fromEntries(digests));
});

it('keeps nothing of an older content while the drive is too full for the present one', async () => {
  await start();
  const present = files['c.bin'];
  const changing = await changingHost(files['a.bin'], present, { knowsIfRange: true });
  await restart([changing.name]);
  const setQuota = service.store.database.prepare('UPDATE accounts SET total_space = ?');
  // The old 50,000 bytes would fit, the present 70,000 do not. Were the old ones kept, continuing
  // could join them to the last 20,000 of the new content.
  setQuota.run(60_000);
  await user.command('OdAddUrlTask', { url: `${changing.address}/changed` });
  const { task_id } = await taskThat(({ retmsg }) => retmsg === '空间不足');
  setQuota.run(1e9);
  await user.command('OdContinueTask', { sub_task_list: [task_id!] });
  await taskThat(({ task_status }) => task_status);
  expect(contents(user.mainFolder)).toEqual({ '离线下载/changed': hash('sha1', present) });
});

it('fetches the chosen file of a torrent in spite of a restart, and nothing from other hosts', async () => {
  await start();
  web.pauses = true;
  const forbidden = await host({});
  // The forbidden host stands first in both lists, so it would be asked first if the service did
  // not sort it out.
  const torrent = torrentOf('stuff', files, {
    trackers: [`${forbidden.address}/announce`, `${web.address}/announce`],
    webSeeds: [`${forbidden.address}/`, `${web.address}/`],
  });
  const folder = await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name: '书' });
  await addTorrent(torrent, [1], folder.dir_key);
  // The restart has to come after the download of b.bin has begun.
  await expect.poll(() => web.requests.some(({ url }) => url?.includes('b.bin'))).toBe(true);
  web.pauses = false;
  await restart();
  const task = await taskThat(isOver);
  expect(task).toMatchObject({ task_status: 1, task_size: 400_000, dir_path: '全部/书/stuff' });
  const sha = hash('sha1', files['章节/b.bin']);
  // Pieces can reach into neighbouring files, yet only the chosen file may turn up in the drive.
  expect(contents(user.mainFolder)).toEqual({ '书/stuff/章节/b.bin': sha });
  expect(forbidden.requests).toEqual([]);
});

it.each(['http', 'udp'])(
  'finds a magnet link and its files at the peers that a tracker names over %s',
  async (protocol) => {
    const torrent = torrentOf('stuff', files);
    // The info hash is the SHA-1 of the bencoded info value alone. It starts after the six bytes
    // of its key and ends at the next key, so url-list must follow it directly.
    const info = torrent.subarray(torrent.indexOf('4:info') + 6, torrent.indexOf('8:url-list'));
    const infoHash = Buffer.from(hash('sha1', info), 'hex');
    const folder = mkdtempSync(join(tmpdir(), 'seeder-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    for (const [path, content] of Object.entries(files)) {
      mkdirSync(dirname(join(folder, 'stuff', path)), { recursive: true });
      writeFileSync(join(folder, 'stuff', path), content);
    }
    writeFileSync(join(folder, 'torrent'), torrent);
    // Without DHT and local discovery, the seeder can be found only through the tracker.
    const noOtherPeers = ['--enable-dht=false', '--bt-enable-lpd=false', '--interface=127.0.0.1'];
    const seeder = spawn(
      'aria2c',
      [...noOtherPeers, '--no-conf', '--check-integrity', '--seed-ratio=0', 'torrent'],
      { cwd: folder },
    );
    onTestFinished(() => void seeder.kill('SIGKILL'));
    let told = '';
    seeder.stdout.on('data', (text) => (told += String(text)));
    await expect.poll(() => told).toMatch(/listening on TCP port \d+/);
    const port = Number(/listening on TCP port (\d+)/.exec(told)![1]);

    let intrusions = 0;
    const forbidden = createServer(() => (intrusions += 1)).listen(0, '127.0.0.1');
    await once(forbidden, 'listening');
    onTestFinished(() => void forbidden.close());
    // The compact form takes six bytes for each peer: four for the address, two for the port, high
    // byte first. Port 20001 becomes 78, 33.
    const peersAt = (...ports: number[]) =>
      Buffer.from(ports.flatMap((each) => [127, 0, 0, 1, each >> 8, each & 255]));
    const peers = peersAt((forbidden.address() as AddressInfo).port, port);
    // Hides the shared web host within this test and answers any path as a tracker. Its list puts
    // a peer first that the service may not reach.
    const web = await host({}, (_, response) => response.end(bencoded({ interval: 60, peers })));
    const udp = createSocket('udp4');
    onTestFinished(() => void udp.close());
    let greetings = 0;
    udp.on('message', (message, { port: asker }) => {
      const isGreeting = message.readUInt32BE(8) === 0;
      // The first datagram is lost.
      if (isGreeting && (greetings += 1) === 1) return;
      // A greeting is answered with a connection id of eight sevens, an announcement with twelve
      // bytes of interval and counts, then the peers.
      const content = isGreeting
        ? Buffer.alloc(8, 7)
        : Buffer.concat([Buffer.alloc(12), peersAt(port)]);
      // An announcement must bring back that id and the right info hash, or it gets no answer.
      // Each answer starts with the action and transaction id of its question.
      const isKnown = isGreeting || (message[0] === 7 && message.subarray(16, 36).equals(infoHash));
      if (isKnown) udp.send(Buffer.concat([message.subarray(8, 16), content]), asker, '127.0.0.1');
    });
    udp.bind(0, '127.0.0.1');
    await once(udp, 'listening');
    const tracker =
      protocol === 'udp' ? `udp://127.0.0.1:${udp.address().port}` : `${web.address}/announce`;
    await start({ outsideHosts: [new URL(tracker).host, `127.0.0.1:${port}`] });

    const query = new URLSearchParams({ tr: tracker });
    const url = `magnet:?xt=urn:btih:${infoHash.toString('hex')}&${query}`;
    const offer = await user.command('OdAddUrlTask', { url });
    // The link alone brings just the list of files; a task exists only after the second command.
    expect(offer.file_list).toHaveLength(3);
    expect(await tasks()).toEqual([]);
    const file_list = offer.file_list!.slice(1);
    await user.command('OdAddBtTask', { ...offer, file_list, is_default_dir: true });
    expect(await taskThat(isOver)).toMatchObject({ task_status: 1, task_name: 'stuff' });
    expect(contents(user.mainFolder)).toEqual({
      '离线下载/stuff/章节/b.bin': hash('sha1', files['章节/b.bin']),
      '离线下载/stuff/c.bin': hash('sha1', files['c.bin']),
    });
    expect(intrusions).toBe(0);
  },
);

// With a single file the torrent's own folder, stuff, is left out, but folders above the file
// within the torrent stay.
it.each([
  ['a.bin', '全部/离线下载', 'a.bin'],
  ['章节/b.bin', '全部/离线下载/章节', 'b.bin'],
] as const)(
  'fetches the only file of a magnet link, %s, at once, and names it',
  async (...only) => {
    const [path, folder, name] = only;
    await start();
    const onlyFile = { [path]: files[path] };
    const torrent = torrentOf('stuff', onlyFile, { webSeeds: [`${web.address}/`] });
    // Stands in for the search among peers, once. The link's hash need not be valid, since the
    // replaced function does not read it.
    vi.mocked(resolveMagnet).mockResolvedValueOnce((await readTorrent(torrent)) as Torrent);
    await user.command('OdAddUrlTask', { url: 'magnet:?xt=urn:btih:any' });
    const { dir_path, file_id } = await taskThat(isOver);
    expect(dir_path).toBe(folder);
    expect(service.store.files.byKey(file_id ?? '')).toMatchObject({ name });
  },
);

it('says in the list why a link brought nothing, and tries it again when asked', async () => {
  await start();
  const forbidden = await host({});
  // This host is allowed itself, so the refusal has to come from following its redirect.
  const open = await host({}, (_, response) =>
    response.writeHead(302, { location: forbidden.address }).end(),
  );
  await restart([web.name, open.name]);
  const setQuota = service.store.database.prepare('UPDATE accounts SET total_space = ?');
  setQuota.run(60_000);
  const failures = {
    [`${web.address}/gone.zip`]: '链接无法访问或已失效（404）',
    'http://nobody.invalid/x.zip': '链接无法访问或已失效',
    [forbidden.address]: '不能下载内部网络中的地址',
    [open.address]: '不能下载内部网络中的地址',
    'http://[::1]:1/x': '不能下载内部网络中的地址',
    [`${web.address}/stuff/c.bin`]: '空间不足',
  };
  for (const url of Object.keys(failures)) await user.command('OdAddUrlTask', { url });
  await expect.poll(async () => (await tasks()).every(isOver), { timeout: 40_000 }).toBe(true);
  // The list has the newest task first; reversed, it matches the order in which the links were
  // added.
  const told = (await tasks()).map(({ retmsg }) => retmsg).reverse();
  expect(told).toEqual(Object.values(failures));
  expect(forbidden.requests).toEqual([]);

  setQuota.run(1e9);
  // The first entry is the last link, c.bin, the one failure that more room can cure. Its retcode
  // must be gone after success.
  await user.command('OdContinueTask', { sub_task_list: [(await tasks())[0].task_id!] });
  expect(await taskThat(({ task_status }) => task_status)).not.toHaveProperty('retcode');
});

it('names the program that is missing for torrents', async () => {
  await start();
  // The path is read at each run of the program, so changing it after the start is enough.
  vi.stubEnv('PATH', '/nowhere');
  onTestFinished(() => void vi.unstubAllEnvs());
  await addTorrent(torrentOf('stuff', files, { webSeeds: [`${web.address}/`] }), [0]);
  expect((await taskThat(isOver)).retmsg).toContain('缺少 aria2');
});

// These are refused by the command itself and leave no failed task. A magnet link with only a web
// address lacks a tracker to find peers who have the torrent. The tab case is 20 characters filled
// up to 40, so counting alone would let it pass.
it.each([
  ['ftp://example.org/x', resultCodes.linkNotSupported],
  ['example.org', resultCodes.linkNotSupported],
  ['magnet:?xt=urn:other:1', resultCodes.magnetUnreadable],
  [
    `magnet:?xt=urn:btih:${'a'.repeat(40)}&ws=http://example.org/`,
    resultCodes.torrentWithoutTracker,
  ],
  // Forty characters that the torrent program would read as a second address.
  [`magnet:?xt=urn:btih:${'\thttp://127.0.0.1:1/'.padEnd(40, 'a')}`, resultCodes.magnetUnreadable],
  ['http://example.org/a\nhttp://example.org/b', resultCodes.linkNotSupported],
])('refuses %s at once', async (url, ret) => {
  await start();
  await expect(user.command('OdAddUrlTask', { url })).rejects.toMatchObject({ ret });
});

it.each([
  ['../out', resultCodes.torrentPathUnsafe],
  ['a//b', resultCodes.torrentPathUnsafe],
  ['', resultCodes.torrentPathUnsafe],
])('refuses a torrent with the path "%s"', async (path, ret) => {
  await start();
  const torrent = torrentOf('stuff', { 'good.txt': Buffer.from('x'), [path]: Buffer.from('y') });
  // Only good.txt is chosen, yet one unsafe path refuses the whole torrent. Without its first nine
  // bytes the torrent cannot be parsed at all.
  await expect(addTorrent(torrent, [0])).rejects.toMatchObject({ ret });
  await expect(addTorrent(torrent.subarray(9), [0])).rejects.toMatchObject({
    ret: resultCodes.torrentUnreadable,
  });
});

it('takes no order for none of the files of a torrent', async () => {
  await start();
  // The offer is made as usual; the second command refuses the empty choice.
  const refused = addTorrent(torrentOf('stuff', files, { webSeeds: ['http://example.org/'] }), []);
  await expect(refused).rejects.toMatchObject({ ret: resultCodes.badRequest });
  expect(await tasks()).toEqual([]);
});

it('clears away what a crash has left of a magnet link, and the old torrents behind it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'torrents-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  mkdirSync(join(folder, 'magnet-1'));
  writeFileSync(join(folder, 'old'), '');
  // Dated one second after the epoch, both count as long abandoned. The folder has the prefix that
  // resolving a magnet link uses.
  for (const name of ['magnet-1', 'old']) utimesSync(join(folder, name), 1, 1);
  await new TorrentShelf(folder).tidy();
  expect(readdirSync(folder)).toEqual([]);
});
