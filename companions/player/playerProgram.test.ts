/*
 * Runs the player program and its stream relay together against two local HTTP servers, with an
 * event emitter in the place of the client and an array that collects what the screen is shown. A
 * test plays addresses through the emitter, then reads the streams over HTTP as the page would.
 * All of this is built anew before each test, because hosts, connection, shown and relay are
 * shared variables.
 */
import { EventEmitter } from 'node:events';
import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { IPCMessageCommand as Command } from '@protocol/frames/ipcMessage';
import type { Video } from './messages';
import { PlayerProgram } from './playerProgram';
import { StreamRelay } from './streamRelay';

const content = 'the film';
let hosts: { server: Server; address: string; requests: IncomingMessage[] }[];
let connection: EventEmitter & { sent: { cmd: number; data: unknown }[] };
let shown: Video[];
let relay: StreamRelay;

beforeEach(async () => {
  hosts = await Promise.all([startHost(), startHost()]);
  connection = Object.assign(new EventEmitter(), {
    sent: [] as { cmd: number; data: unknown }[],
    send: (_type: number, body: never) => void connection.sent.push(body),
  });
  shown = [];
  relay = await StreamRelay.open({
    // Relay and program need each other. These functions look up program only when a request
    // comes, by which time the constant below is set; passing program itself here would fail.
    find: (path) => program.find(path),
    renew: () => program.renew(),
  });
  const program = new PlayerProgram({
    connection: connection as never,
    addressOf: (path) => relay.addressOf(path),
    screen: {
      opened: Promise.resolve(),
      show: (video) => void shown.push(video),
      bringForward: () => {},
    },
    helpAddress: '',
    end: () => {},
  });
});
afterEach(() => {
  relay.close();
  hosts.forEach(({ server }) => server.close());
});

/** "/film" is the film, "/old" has expired and says so later and later, "/moved" lies on the other host. */
async function startHost() {
  const requests: IncomingMessage[] = [];
  const server = createServer((request, response) => {
    requests.push(request);
    if (request.url === '/old') {
      // The first request is refused at once, the second after 300 ms. So two readers learn at
      // different moments that the address has expired, and the later one may find it replaced
      // already.
      setTimeout(() => response.writeHead(403).end(), 300 * (requests.length - 1));
    } else if (request.url === '/moved') {
      response.writeHead(302, { location: `${hosts[1]!.address}/film` }).end();
    } else response.end(content);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return { server, address, requests };
}

function play(addresses: object, fileid = 'film'): unknown {
  let answer: unknown;
  const data = { fileid, filename: 'a.mp4', cookie: 'name=secret', ...addresses };
  const respond = (given: unknown) => (answer = given);
  // The emitter calls its listener synchronously, so a refusal is in answer when this returns. A
  // video that is accepted is answered only after the screen's promise, and then play gives
  // undefined.
  connection.emit('request', { cmd: Command.REQUEST_PLAY_VIDEO, data, respond });
  return answer;
}

const read = async (quality = 0) => {
  // Reads the video shown last; quality is an index into its streams. A failed request gives its
  // status number instead of the text.
  const response = await fetch(shown.at(-1)!.streams[quality]!.address);
  return response.ok ? response.text() : response.status;
};

it('gives the page both pictures, with the cookie for their own host alone', async () => {
  const [own, other] = hosts as [(typeof hosts)[0], (typeof hosts)[0]];
  play({ original_url: `${own.address}/film`, highdefinition_url: `${own.address}/moved` });
  expect(shown[0]!.streams.map(({ quality }) => quality)).toEqual(['original', 'high']);
  expect([await read(0), await read(1)]).toEqual([content, content]);
  expect(own.requests.map(({ headers }) => headers.cookie)).toEqual(['name=secret', 'name=secret']);
  expect(other.requests[0]!.headers.cookie).toBeUndefined();
  // The path "1/original" names a stream that is being played, so it is the wrong secret that
  // causes the 404.
  expect((await fetch(`${relay.origin}/guessed/1/original`)).status).toBe(404);
});

it('asks for a fresh address once, and goes on without showing anything new', async () => {
  const { address } = hosts[0]!;
  play({ original_url: `${address}/old` });
  const reading = Promise.all([read(), read()]);
  await expect
    .poll(() => connection.sent)
    .toEqual([{ cmd: Command.REFRESH_PLAY_VIDEO, data: { fileid: 'film' } }]);
  // The same fileid during a renewal replaces the addresses in place. Both waiting reads go on,
  // and the screen is not told again.
  play({ original_url: `${address}/film` });
  expect(await reading).toEqual([content, content]);
  expect(shown).toHaveLength(1);
});

it('plays nothing but addresses of the web', () => {
  const answer = play({ original_url: 'file:///etc/passwd', highdefinition_url: '' });
  expect(answer).toMatchObject({ errcode: 1 });
  expect(shown).toEqual([]);
});
