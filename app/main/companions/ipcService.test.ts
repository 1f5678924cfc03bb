import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { CompanionConnection, type CompanionRequest } from '@protocol/frames/companionConnection';
import { IPCMessage, IPCMessageFlag, IPCMessageType } from '@protocol/frames/ipcMessage';
import { IPCService, type Reply } from './ipcService';

const { VIDEO_PLAY } = IPCMessageType;
let folder: string;
let path: string;
let service: IPCService;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'channel-'));
  path = join(folder, 'Zyvo', 'player.sock');
  service = new IPCService(undefined, path);
});

afterEach(() => {
  service.destroy();
  rmSync(folder, { recursive: true });
});

async function connectCompanion() {
  await vi.waitFor(() => statSync(path));
  const companion = await CompanionConnection.open(path);
  const requests: CompanionRequest[] = [];
  companion.on('request', (request) => requests.push(request));
  return { companion, requests };
}

it('keeps requests for the first connection, in order', async () => {
  service.send(VIDEO_PLAY, { cmd: 1 });
  service.clear();
  const answer = vi.fn();
  service.send(VIDEO_PLAY, { cmd: 2, data: 'a' }, answer);
  service.send(VIDEO_PLAY, { cmd: 3 });
  const { requests } = await connectCompanion();
  await vi.waitFor(() => expect(requests.map(({ cmd }) => cmd)).toEqual([2, 3]));
  requests[0]!.respond({ played: true });
  await vi.waitFor(() => expect(answer).toHaveBeenCalledWith({ played: true }));
});

it('asks every connection and takes the first answer', async () => {
  const first = await connectCompanion();
  const second = await connectCompanion();
  const secondIsKnown = once(service, String(VIDEO_PLAY));
  second.companion.send(VIDEO_PLAY, { cmd: 1 });
  await secondIsKnown;
  const answer = vi.fn();
  service.send(VIDEO_PLAY, { cmd: 2 }, answer);
  await vi.waitFor(() => expect([first.requests, second.requests]).toMatchObject([[{}], [{}]]));
  second.requests[0]!.respond('second');
  await vi.waitFor(() => expect(answer).toHaveBeenCalled());
  first.requests[0]!.respond('first');
  const idle = once(service, 'idle');
  await Promise.all([first.companion.close(), second.companion.close(), idle]);
  expect(answer.mock.calls).toEqual([['second']]);
});

it('answers a request of a companion with its id and command', async () => {
  service.on(String(VIDEO_PLAY), (_body: unknown, reply: Reply) => reply(0, ''));
  const { companion } = await connectCompanion();
  const answer = vi.fn();
  companion.send(VIDEO_PLAY, { cmd: 77, data: null }, answer);
  await vi.waitFor(() => expect(answer).toHaveBeenCalledWith({ cmd: 77, errmsg: '', errcode: 0 }));
});

it('fails a request that would not fit a frame, and goes on', async () => {
  const { requests } = await connectCompanion();
  await vi.waitFor(() => expect(service.isReady_).toBe(true));
  const failure = vi.fn();
  service.send(VIDEO_PLAY, { cmd: 1, data: 'x'.repeat(11_000) }, undefined, failure);
  expect(String(failure.mock.calls[0])).toContain("doesn't fit");
  service.send(VIDEO_PLAY, { cmd: 2 });
  await vi.waitFor(() => expect(requests.map(({ cmd }) => cmd)).toEqual([2]));
});

it('lets only this user in, and replaces a socket that an earlier run left', async () => {
  await connectCompanion();
  await vi.waitFor(() => expect(statSync(path).mode & 0o777).toBe(0o600));
  expect(statSync(dirname(path)).mode & 0o777).toBe(0o700);
  service.destroy();
  writeFileSync(path, '');
  service = new IPCService(undefined, path);
  await vi.waitFor(() => expect(statSync(path).isSocket()).toBe(true));
});

it("leaves another client's channel alone until that one has ended", async () => {
  await connectCompanion();
  const second = new IPCService(undefined, path);
  const { companion } = await connectCompanion();
  const received = vi.fn();
  service.on(String(VIDEO_PLAY), received);
  companion.send(VIDEO_PLAY, { cmd: 1 });
  await vi.waitFor(() => expect(received).toHaveBeenCalled());
  service.destroy();
  const ready = once(second, 'ready');
  await connectCompanion();
  await ready;
  second.destroy();
});

it('survives whatever a local program sends', async () => {
  const received = vi.fn((body: { cmd: number }) => {
    if (body.cmd !== 5) throw new Error('a listener that expected something else');
  });
  service.on(String(VIDEO_PLAY), received);
  await connectCompanion();
  const frame = (body: string, flag = 1) => {
    const bytes = Buffer.alloc(17 + Buffer.byteLength(body));
    bytes.writeUInt32LE(bytes.length);
    bytes.writeUInt32LE(VIDEO_PLAY, 4);
    bytes.writeUInt8(flag, 16);
    bytes.write(body, 17);
    return bytes;
  };
  const wellFormed = new IPCMessage(1, VIDEO_PLAY, { cmd: 5 }, IPCMessageFlag.REQUEST).toBuffer();
  const attacks = [
    ...Array.from({ length: 200 }, (_, size) => randomBytes(size + 1)),
    ...Array.from({ length: 200 }, () => {
      const damaged = Buffer.from(wellFormed);
      damaged[Math.floor(Math.random() * damaged.length)] = Math.floor(Math.random() * 256);
      return damaged;
    }),
    frame(''),
    frame('{"cmd":'),
    frame('null'),
    frame('null', 0),
    frame('{"toString":1}', 2),
    frame('{"__proto__":{"cmd":5}}'),
  ];
  for (const bytes of attacks) {
    const socket = connect(path);
    socket.on('error', () => undefined);
    socket.end(bytes);
    await once(socket, 'close');
  }
  received.mockClear();
  const { companion } = await connectCompanion();
  companion.send(VIDEO_PLAY, { cmd: 5 });
  await vi.waitFor(() => expect(received).toHaveBeenCalledOnce());
});
