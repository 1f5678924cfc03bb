import { EventEmitter } from 'node:events';
import { beforeEach, expect, it, vi } from 'vitest';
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
});

it.each([[{ cmd: 1 }], [[1, 2]], [null]])('takes no upload from %j', (body) => {
  store.emit('storeUpdated', { manager: { ready: true } });
  send(body);
  service.emitUpload(['client', 'menushell']);
  service.emitUpload(['client', '/a']);
  expect(uploads).not.toHaveBeenCalled();
});
