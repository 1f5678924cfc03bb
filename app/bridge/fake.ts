import type { BridgeListener, ZyvoJSBridge } from './index';

export interface FakeBridge {
  bridge: ZyvoJSBridge;
  /** Every call that a window made, such as `["relq.invoke", { name: "PwdAdd", … }]`. */
  calls: [member: string, ...args: unknown[]][];
  /** A message from the main process. */
  send(channel: string, ...args: unknown[]): void;
}

/**
 * A main process for tests and for pages in a plain browser. `members` says by path what a member
 * is ("platform") or what a call answers ("relq.invoke"); other calls answer an empty record.
 */
export function fakeBridge(members: Record<string, unknown> = {}): FakeBridge {
  const calls: FakeBridge['calls'] = [];
  const listeners = new Map<string, Set<BridgeListener>>();
  const known: Record<string, unknown> = {
    ...quietMainProcess,
    'sdk.inSpace': () => member('sdk'),
    on: (channel: string, listener: BridgeListener) => {
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener));
    },
    off: (channel: string, listener: BridgeListener) => listeners.get(channel)?.delete(listener),
    ...members,
  };

  const member = (path: string): unknown => {
    const value = known[path];
    if (path in known && typeof value !== 'function') return value;
    const call = (...args: unknown[]) => {
      calls.push([path, ...args]);
      return typeof value === 'function' ? value(...args) : Promise.resolve({});
    };
    return new Proxy(call, {
      get: (_call, name) =>
        typeof name === 'string' && name !== 'then'
          ? member(path ? `${path}.${name}` : name)
          : undefined,
    });
  };

  return {
    bridge: member('') as ZyvoJSBridge,
    calls,
    send(channel, ...args) {
      for (const listener of listeners.get(channel) ?? []) listener({}, ...(args as never[]));
    },
  };
}

const quietMainProcess = {
  platform: 'linux',
  'env.reqDebugEnv': null,
  sentryVer: 'fake',
  loginInfo: { loginType: 'kesh', uin: '10001' },
  'commandLine.content': [],
  mainStartTime: 0,
  mainInitTime: 0,
  mainIpcTime: 0,
  mainBaseTime: 0,
  'env.serviceAddress': 'http://zyvo.localhost:21080',
  'preloadService.getCacheData': () => undefined,
  'preloadService.getCanUse': () => false,
};
