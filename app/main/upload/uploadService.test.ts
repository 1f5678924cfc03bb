/*
 * Drives the upload service with a proxy in place of the native engine. The proxy keeps the
 * callbacks handed to setCallBack and records every other method call, so a test plays the engine
 * by invoking those callbacks by position. The tests then compare the events a job's callback
 * received, or the calls that reached the engine.
 */
import { expect, it } from 'vitest';
import type { TransferEvent, UploadInfo } from '@bridge';
import type { UploadEngine } from '@native/api/upload';
import { UploadService } from './uploadService';

type Callbacks = Parameters<UploadEngine['setCallBack']>;

function createService() {
  const calls: unknown[][] = [];
  let callbacks!: Callbacks;
  const engine = new Proxy({} as UploadEngine, {
    get: (_target, name) =>
      name === 'setCallBack'
        ? (...given: Callbacks) => (callbacks = given)
        : (...args: unknown[]) => {
            calls.push([name, ...args]);
            // For a created upload the second argument is the handle. Each call returns a new
            // object, which matters because the service tells tasks apart by identity.
            return { handle: args[1] };
          },
  });
  const events: TransferEvent[] = [];
  const service = new UploadService(engine);
  calls.length = 0;
  return { service, calls, callbacks, events, take: (event: TransferEvent) => events.push(event) };
}

it('tells how hashing went, and always the same text when it failed', () => {
  const { service, callbacks, events, take } = createService();
  const handle = service.createEncrypt('1_2', '/a/../b', take);
  expect(handle).toBe('{"fileID":"/b","taskId":"1_2"}');
  callbacks[4](handle, 0, 5);
  callbacks[5](handle, ['x', 'y'], 0, 7);
  callbacks[5](handle, [], -1, 0);
  // The earlier '/a/../b' was normalised to '/b', so this registers the same handle again after
  // its first job has ended.
  service.createEncrypt('1_2', '/b', take);
  callbacks[5](handle, [], -8006, 0);
  expect(events).toEqual([
    { type: 'process', data: { processed: 5 } },
    { type: 'done', data: { file_sha: ['x', 'y'], file_size: 7 } },
    { type: 'fail', error: { ret: -8006, msg: '文件读取失败' } },
  ]);
});

it('ends every upload once, and starts nothing after its own end', () => {
  const { service, calls, callbacks, events, take } = createService();
  const info = { checkKey: 'k', fileSha1: ['x'] } as UploadInfo;
  const stopped = service.createUpload('1', '/a', info, take);
  service.stopUpload(stopped);
  expect(() => service.startUpload(stopped)).toThrow();
  const failed = service.createUpload('2', '/a', info, take);
  service.startUpload(failed);
  const task = calls.at(-1)![1] as object;
  callbacks[0](-89004, task, 'changed');
  callbacks[0](0, task, '');
  expect(events).toEqual([{ type: 'fail', error: { ret: -89004, msg: 'changed' } }]);

  service.destroy();
  service.destroy();
  calls.length = 0;
  // After the end a handle still comes back, but startUpload returns before the lookup that would
  // throw.
  service.startUpload(service.createUpload('3', '/a', info, take));
  expect(calls).toEqual([]);
});
