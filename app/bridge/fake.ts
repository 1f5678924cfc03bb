import type { BridgeListener, PageGlobals, ZyvoJSBridge } from './index';

export interface FakeBridge {
  bridge: ZyvoJSBridge;
  /** The bridge and what a page gets beside it, to be assigned to `window`. */
  globals: PageGlobals;
  /** The members that were called although nobody had named them. */
  refused: string[];
  /** Every call that a window made, such as `["relq.invoke", { name: "PwdAdd", … }]`. */
  calls: [member: string, ...args: unknown[]][];
  /** A message from the main process. */
  send(channel: string, ...args: unknown[]): void;
}

/**
 * A main process for tests and for pages in a plain browser. `members` says by path what a member
 * is ("platform") or what a call answers ("relq.invoke"). Any other call throws, so that no
 * test passes on an answer that it never gave. Modules go by "remoteRequire.fs.statSync".
 */
export function fakeBridge(members: Record<string, unknown> = {}): FakeBridge {
  const calls: FakeBridge['calls'] = [];
  const refused: string[] = [];
  const listeners = new Map<string, Set<BridgeListener>>();
  const known: Record<string, unknown> = {
    ...quietMainProcess,
    remoteRequire: (name: string) => member(`remoteRequire.${name}`),
    'remoteRequire.desktop.remote.get': (name: string) => member(name),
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
      if (typeof value === 'function') return (value as (...args: unknown[]) => unknown)(...args);
      refused.push(path);
      throw new Error(`The fake bridge has no answer for ${path}`);
    };
    return new Proxy(call, {
      get: (_call, name) =>
        typeof name === 'string' && name !== 'then'
          ? member(path ? `${path}.${name}` : name)
          : undefined,
    });
  };

  const bridge = member('') as ZyvoJSBridge;
  const { calcFileMd5, remoteRequire } = member('') as PageGlobals;
  return {
    bridge,
    globals: { ZyvoJSBridge: bridge, calcFileMd5, remoteRequire },
    refused,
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
  'env.serviceMark': '',
  'env.settings': {},
  'preloadService.getCacheData': () => undefined,
  'preloadService.getCanUse': () => false,
  'preloadService.setCanUse': () => {},
  'fs.documentsIn': async () => [],
  'app.notify': () => {},
  emit: () => {},
};
