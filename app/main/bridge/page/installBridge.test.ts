// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { Desktop } from '@shell';
import type { BridgeFacts, BridgeRoot } from '../bridgeFacts';
import { createForwardingConsole, type ConsoleRecord } from './forwardingConsole';
import { installBridge } from './installBridge';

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
const listeners = new Map<string, ((...args: never[]) => void)[]>();
const get = vi.fn();
const desktop = {
  on: (channel: string, listener: () => void) =>
    void listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
  off: () => {},
  send: () => {},
  remote: { get },
} as unknown as Desktop;

const shared = { dir_list: [{ name: 'a', left: undefined, call: () => {} }] };
const multiShot = { nocopy: () => true, then: () => {} };
const root = {
  sdk: {
    disk: {
      enveloped: () => Promise.resolve({ str: '[1]', needParse: true }),
      plain: () => Promise.resolve(shared),
      list: () => multiShot,
      fail: () => Promise.reject({ ret: -1, msg: '失败' }),
      now: () => shared,
    },
  },
  relq: {},
  ui: { setRenderFinish: vi.fn() },
  env: {},
};

beforeEach(() => {
  listeners.clear();
  get.mockReset().mockReturnValue(root as unknown as BridgeRoot);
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
    expect(get).not.toHaveBeenCalled();
    void [bridge.ui, bridge.sdk.disk, bridge.relq, bridge.ui];
    expect(get).toHaveBeenCalledTimes(1);
  });

  it('hands over plain data of its own, and multi-shot results as they are', async () => {
    const disk = window.ZyvoJSBridge.sdk.disk as unknown as Record<string, () => unknown>;
    expect(await disk.enveloped!()).toEqual([1]);
    const copied = (await disk.plain!()) as typeof shared;
    expect(copied).toEqual({ dir_list: [{ name: 'a' }] });
    expect(Object.keys(copied.dir_list[0]!)).toEqual(['name']);
    expect(disk.now!()).not.toBe(shared);
    expect(disk.list!()).toBe(multiShot);
    await expect(disk.fail!()).rejects.toEqual({ ret: -1, msg: '失败' });
    expect(disk.missing).toBeUndefined();
  });

  it('lets the client quit at once while the page has nothing to save', () => {
    const askToQuit = (): void => listeners.get('zv:renderQuit')!.forEach((listen) => listen());
    askToQuit();
    expect(root.ui.setRenderFinish).toHaveBeenCalledTimes(1);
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
  await vi.waitFor(() => expect(records).toHaveLength(2));
  expect(records).toEqual([
    { level: 'log', message: ' a 1' },
    { level: 'warn', message: '' },
  ]);
  expect(local.log).toHaveBeenCalledWith('a', 1);
});
