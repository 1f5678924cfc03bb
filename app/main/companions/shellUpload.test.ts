import { EventEmitter } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { IPCMessageType } from '@protocol/frames/ipcMessage';
import type { IPCService } from './ipcService';
import { ShellUpload } from './shellUpload';

const channel = Object.assign(new EventEmitter(), { destroy: vi.fn() });
const store = new EventEmitter();
let uploads: ReturnType<typeof vi.fn<(paths: string[]) => void>>;
let service: ShellUpload;

beforeEach(() => {
  channel.removeAllListeners();
  store.removeAllListeners();
  service = new ShellUpload('linux', () => channel as unknown as IPCService);
  service.open();
  service.registerStore(store);
  uploads = vi.fn();
  service.on('upload', uploads);
});

const send = (body: unknown) => channel.emit(String(IPCMessageType.SHELL), body);

it('keeps every list until the transfers are ready, then hands them on at once', () => {
  send(['/a', '/b']);
  service.emitUpload(['client', 'menushell', '/c;/文件 夹']);
  store.emit('storeUpdated', { userInfo: { loaded: true } });
  expect(uploads).not.toHaveBeenCalled();
  store.emit('storeUpdated', { manager: { ready: true } });
  expect(uploads.mock.calls).toEqual([[['/a', '/b']], [['/c', '/文件 夹']]]);
  store.emit('storeUpdated', { manager: { ready: false } });
  send(['/d']);
  expect(uploads).toHaveBeenLastCalledWith(['/d']);
  for (const paths of [
    ['/a', '/b'],
    ['/c', '/文件 夹'],
  ])
    service.taken(paths);
  service.awaitPage();
  send(['/e']);
  expect(uploads).toHaveBeenCalledTimes(3);
  store.emit('storeUpdated', { manager: { ready: true } });
  // The page went before it had recorded one of them.
  expect(uploads.mock.calls.slice(3)).toEqual([[['/d']], [['/e']]]);
});

it('leaves what waits, and what comes while it ends, to the client that starts next, once', () => {
  const folder = mkdtempSync(join(tmpdir(), 'zyvo-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const former = new ShellUpload('linux');
  former.emitUpload(['client', 'menushell', '/a;/b']);
  former.registerStore(store);
  former.on('upload', uploads);
  former.handOver(join(folder, 'lists'));
  store.emit('storeUpdated', { manager: { ready: true } });
  former.emitUpload(['client', 'menushell', '/late']);
  service.awaitPage();
  send(['/c']);
  service.takeOver(join(folder, 'lists'));
  store.emit('storeUpdated', { manager: { ready: true } });
  former.emitUpload(['client', 'menushell', '/last']);
  channel.emit('listening');
  expect(uploads.mock.calls).toEqual([[['/a', '/b']], [['/late']], [['/c']], [['/last']]]);
  expect(readdirSync(folder)).toEqual([]);
});

it.each([[{ cmd: 1 }], [[1, 2]], [null]])('takes no upload from %j', (body) => {
  store.emit('storeUpdated', { manager: { ready: true } });
  send(body);
  service.emitUpload(['client', 'menushell']);
  service.emitUpload(['client', '/a']);
  expect(uploads).not.toHaveBeenCalled();
});
