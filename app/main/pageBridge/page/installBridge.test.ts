// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { UploadInfo } from '@bridge';
import type { Desktop } from '@shell';
import type { BridgeFacts } from '../bridgeFacts';
import { createForwardingConsole, type ConsoleRecord } from './forwardingConsole';
import { installBridge } from './installBridge';

/**
 * With `devMode` on, `installBridge` leaves `window.console` alone, so the forwarding console gets
 * a test of its own below.
 */
const facts: BridgeFacts = {
  platform: 'linux',
  sentryVer: 'ZyvoApp1.0.0-win',
  mainStartTime: 1,
  mainInitTime: 2,
  mainIpcTime: 3,
  mainBaseTime: 4,
  env: { devMode: true, localPath: '/data' } as BridgeFacts['env'],
  variables: {},
};
/**
 * What was registered through the fake `desktop.on`, by channel and in order; a test delivers a
 * message by calling these itself.
 */
const listeners = new Map<string, ((...args: never[]) => void)[]>();
const get = vi.fn();
const desktop = {
  on: (channel: string, listener: () => void) =>
    void listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
  off: () => {},
  send: () => {},
  remote: { get },
} as unknown as Desktop;

/** A method of the main process that must not be waited for. */
function postedOnly(method: (...args: unknown[]) => unknown) {
  // The method runs in a microtask, so whatever it throws arrives as a rejection of the returned
  // promise and not as a throw at the caller.
  const post = (...args: unknown[]) => Promise.resolve().then(() => method(...args));
  return Object.assign(() => refuse('The page was blocked'), { post });
}

/**
 * The return type `never` lets it stand inside an expression, as in `path === '/uncreated' &&
 * refuse('not created')`.
 */
function refuse(message: string): never {
  throw new Error(message);
}

type Listener = (value: unknown) => void;

/**
 * Neither `left` nor `call` survives a JSON round trip, so a copy can be told from this object by
 * its keys.
 */
const shared = { dir_list: [{ name: 'a', left: undefined, call: () => {} }] };
const root = {
  sdk: {
    user: { getUin: () => shared },
    disk: {
      enveloped: postedOnly(() => ({ str: '[1]', needParse: true })),
      plain: postedOnly(() => shared),
      followList: postedOnly((name, args, received) => {
        // Answers twice through the listener it was handed, the way a list comes first from the
        // local store and then from the server.
        for (const source of ['local', 'server']) (received as Listener)([name, args, source]);
      }),
      fail: postedOnly(() => vi.fn().mockRejectedValue({ ret: -1, msg: '失败' })()),
    },
  },
  relq: {},
  upload: {
    createUpload: postedOnly((_id, path) => path === '/uncreated' && refuse('not created')),
    startUpload: postedOnly(() => refuse('not started')),
    stopUpload: postedOnly(() => {}),
  },
  clipboard: { paste: postedOnly(() => ({ type: 'none', done: postedOnly((path) => path) })) },
  ui: { setRenderFinish: vi.fn() },
  env: {},
};

// Each test installs the bridge anew, which works because the globals are configurable. Clearing
// `listeners` keeps the quit listener of the former bridge from answering as well.
beforeEach(() => {
  listeners.clear();
  get.mockReset().mockReturnValue(root);
  root.ui.setRenderFinish.mockReset();
  installBridge(facts, desktop);
});

describe('ZyvoJSBridge', () => {
  it('asks the main process nothing for facts, and once for everything else', () => {
    const bridge = window.ZyvoJSBridge;
    expect([bridge.platform, bridge.env.localPath, bridge.mainIpcTime]).toEqual([
      'linux',
      '/data',
      3,
    ]);
    // These three values come from `facts`, so not even the remote root has been fetched yet.
    expect(get).not.toHaveBeenCalled();
    // Four reads, one of them a repeat, cost a single `get`, because the root is kept after the
    // first.
    void [bridge.ui, bridge.sdk.disk, bridge.relq, bridge.ui];
    expect(get).toHaveBeenCalledTimes(1);
  });

  it('hands over plain data of its own', async () => {
    const disk = window.ZyvoJSBridge.sdk.disk as unknown as Record<string, () => unknown>;
    expect(await disk.enveloped!()).toEqual([1]);
    const copied = (await disk.plain!()) as typeof shared;
    expect(copied).toEqual({ dir_list: [{ name: 'a' }] });
    // `toEqual` overlooks properties that are undefined, so only the list of keys shows that
    // `left` is gone.
    expect(Object.keys(copied.dir_list[0]!)).toEqual(['name']);
    expect(window.ZyvoJSBridge.sdk.user.getUin()).not.toBe(shared);
    await expect(disk.fail!()).rejects.toEqual({ ret: -1, msg: '失败' });
    expect(disk.missing).toBeUndefined();
  });

  it('brings both answers of a list without blocking the page', async () => {
    const answers: unknown[] = [];
    // A plain `then` instead of `await`, since a promise would take the first answer and ignore
    // the second.
    window.ZyvoJSBridge.sdk.disk.fetchDirList('k').then((answer) => answers.push(answer));
    await expect
      .poll(() => answers)
      .toEqual([
        ['fetchDirList', ['k'], 'local'],
        ['fetchDirList', ['k'], 'server'],
      ]);
  });

  it('waits for no function that an answer brought along', async () => {
    // `done` throws when called directly; the test passes only if the bridge has put its `post` in
    // its place.
    const { done } = await window.ZyvoJSBridge.clipboard!.paste();
    await expect(done('/a')).resolves.toBe('/a');
  });

  it('tells a task once what its calls threw, unless it has stopped the job', async () => {
    const { upload } = window.ZyvoJSBridge;
    const events: unknown[] = [];
    // Starts without waiting for the creation, so for '/uncreated' both calls fail and both try to
    // report to the same job.
    const start = (path: string): string => {
      const handle = upload.createUpload('1', path, {} as UploadInfo, (event) => {
        events.push([path, event]);
      });
      upload.startUpload(handle);
      return handle;
    };
    start('/uncreated');
    // The job is removed before the rejection of its start arrives, hence '/stopped' is missing
    // from the events.
    upload.stopUpload(start('/stopped'));
    const ended = start('/unstarted');
    // A timer fires after all pending microtasks, by which time every posted call has settled.
    await new Promise((resolve) => setTimeout(resolve));
    expect(events).toEqual([
      ['/uncreated', { type: 'fail', error: { ret: -2, msg: 'not created' } }],
      ['/unstarted', { type: 'fail', error: { ret: -2, msg: 'not started' } }],
    ]);
    // The failure has closed the job, so a second start throws at once instead of calling the main
    // process.
    expect(() => upload.startUpload(ended)).toThrow('no job to start');
  });

  it('lets the client quit at once while the page has nothing to save', () => {
    const askToQuit = (): void => listeners.get('zv:renderQuit')!.forEach((listen) => listen());
    askToQuit();
    expect(root.ui.setRenderFinish).toHaveBeenCalledTimes(1);
    // From here on the page has a quit listener of its own, so the bridge must stay silent and the
    // count stays at 1.
    window.ZyvoJSBridge.on('zv:renderQuit', () => {});
    askToQuit();
    expect(root.ui.setRenderFinish).toHaveBeenCalledTimes(1);
  });
});

it('gathers console lines as the main log wants them', async () => {
  const records: ConsoleRecord[] = [];
  const local = { log: vi.fn(), warn: vi.fn() } as unknown as Console;
  const forwarding = createForwardingConsole(local, (gathered) => records.push(...gathered));
  forwarding.log('a', 1);
  forwarding.warn();
  // The lines wait for the gathering timer, so they are not there right after the calls.
  await vi.waitFor(() => expect(records).toHaveLength(2));
  // Each argument is preceded by a space: 'a' and 1 give ' a 1', and a call without arguments
  // gives an empty message.
  expect(records).toEqual([
    { level: 'log', message: ' a 1' },
    { level: 'warn', message: '' },
  ]);
  expect(local.warn).toHaveBeenCalledWith();
});
