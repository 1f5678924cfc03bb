/*
 * Puts a page's globals on `window`: the bridge, `calcFileMd5`, `process`, `remoteRequire` and,
 * outside development mode, a console that forwards. Facts are plain values; the other data sits
 * behind getters that fetch the remote root on first need and share it from then on. On the way
 * each getter may wrap what it finds, and the wrapper decides which calls block the page and which
 * are posted. The quit handling comes after the bridge is built, because it replaces the bridge's
 * `on` and `off`.
 */
import type { BridgeListener, ZyvoJSBridge } from '@bridge';
import type { Desktop, RemoteFunction } from '@shell';
import { BRIDGE_ROOT, type BridgeFacts, type BridgeRoot } from '../bridgeFacts';
import { createForwardingConsole } from './forwardingConsole';
import { keepPageInPlace } from './keepPageInPlace';
import { processed } from './processed';
import { sdkOfSpaces } from './sdkOfSpaces';
import { createRemoteRequire } from './remoteRequire';
import { windowDownloads, windowUploads } from './transfers';
import { unblocked, type Blocking } from './unblocked';

const QUIT_CHANNEL = 'zv:renderQuit';

/** Builds `ZyvoJSBridge` and the window's other globals. */
export function installBridge(facts: BridgeFacts, desktop: Desktop = window.desktop): void {
  let known: BridgeRoot | undefined;
  // Kept after the first answer; building the bridge must not call it, or every window would pay
  // for the question at its start.
  const root = (): BridgeRoot => (known ??= desktop.remote.get(BRIDGE_ROOT) as BridgeRoot);

  const bridge = createBridge(facts, desktop, root);
  define('ZyvoJSBridge', bridge);
  // Posted, so the page goes on while the file is being read; the caller gets a promise.
  define('calcFileMd5', (path: string) =>
    (root().calcFileMd5 as unknown as RemoteFunction).post(path),
  );
  define('process', { env: facts.variables, platform: facts.platform });
  define('remoteRequire', createRemoteRequire(desktop, root));
  // `window.console` is read before it is redefined, so the forwarding console prints through the
  // original one and not through itself.
  if (!facts.env.devMode) {
    const forward = createForwardingConsole(window.console, (entries) =>
      desktop.send('zv:console', entries),
    );
    Object.defineProperty(window, 'console', {
      value: forward,
      writable: true,
      configurable: true,
      enumerable: false,
    });
  }
  keepPageInPlace(window);
  answerQuitForSilentPage(bridge, desktop);
}

/** The client waits until the page has saved its work; one that does not listen has nothing to save. */
function answerQuitForSilentPage(bridge: ZyvoJSBridge, desktop: Desktop): void {
  const listeners = new Set<BridgeListener>();
  // Taken before they are replaced; otherwise the wrappers below would call themselves without
  // end.
  const { on, off } = bridge;
  bridge.on = (channel, listener) => {
    if (channel === QUIT_CHANNEL) listeners.add(listener);
    on(channel, listener);
  };
  bridge.off = (channel, listener) => {
    if (channel === QUIT_CHANNEL) listeners.delete(listener);
    off(channel, listener);
  };
  // Registered with `desktop` and not with `bridge.on`, where it would count as a listener of the
  // page. The set is looked at when the message comes, so listeners added or removed later are
  // respected.
  desktop.on(QUIT_CHANNEL, () => {
    if (listeners.size === 0) bridge.ui.setRenderFinish();
  });
}

/**
 * Nothing here reads the root: every use of it is wrapped in a function. `env` is copied first, so
 * the live getters are not defined on the caller's `facts`.
 */
function createBridge(facts: BridgeFacts, desktop: Desktop, root: () => BridgeRoot): ZyvoJSBridge {
  const { env, platform, sentryVer } = facts;
  const { mainStartTime, mainInitTime, mainIpcTime, mainBaseTime } = facts;
  const members = {
    platform,
    sentryVer,
    mainStartTime,
    mainInitTime,
    mainIpcTime,
    mainBaseTime,
    env: withLive({ ...env }, ['screenPrimaryDisplay', 'reqDebugEnv'], () => root().env),
    close: () => desktop.send('zv:close'),
    minimize: () => desktop.send('zv:minimize'),
    maximize: () => desktop.send('zv:maximize'),
    logout: () => desktop.send('zv:logout'),
    quit: () => desktop.send('zv:quit'),
    on: (channel: string, listener: BridgeListener) => desktop.on(channel, listener),
    off: (channel: string, listener: BridgeListener) => desktop.off(channel, listener),
    emit: (channel: string, ...args: unknown[]) => desktop.send(channel, ...args),
  };
  const sdk = withLive({}, ['user', 'disk', 'team', 'note'], () => root().sdk, processed);
  // A method and not a getter, because it needs an argument; it is added to the same object as the
  // four live members.
  const inSpace = sdkOfSpaces(() => root().sdk);
  Object.defineProperty(members, 'sdk', {
    value: Object.assign(sdk, { inSpace }),
    enumerable: true,
  });
  withLive(members, ['relq'], root, processed);
  withLive(members, ['upload'], root, windowUploads);
  withLive(members, ['download'], root, windowDownloads);
  for (const [name, methods] of Object.entries(blocking)) {
    withLive(members, [name], root, (member) => unblocked(member, methods));
  }
  return withLive(members, liveMembers, root) as unknown as ZyvoJSBridge;
}

type Service =
  | 'fs'
  | 'preferences'
  | 'app'
  | 'autoLauncherService'
  | 'shellUploadService'
  | 'preloadService'
  | 'clipboard';

/**
 * Names the methods that are called directly because their result is no promise. An empty object
 * means that every method is posted; a method missing here or listed wrongly does not compile.
 */
const blocking: { [Name in Service]: Blocking<NonNullable<ZyvoJSBridge[Name]>> } = {
  fs: { rawFs: true, isRootDirectiry: true },
  preferences: {},
  app: { showModalIfExist: true },
  autoLauncherService: { getIsEnable: true, getHttpProxy: true, getLastHttpProxy: true },
  shellUploadService: {},
  preloadService: { getCacheData: true, getCanUse: true },
  clipboard: {},
};

/**
 * Handed over as the remote objects themselves, without a wrapper, so their methods are called as
 * they are.
 */
const liveMembers = [
  'ui',
  'enc',
  'nativeMonitor',
  'loginInfo',
  'commandLine',
  'promlyData',
] as const satisfies (keyof BridgeRoot)[];

/** Members that are read from another object, and only when somebody wants them. */
function withLive<Target extends object>(
  target: Target,
  names: readonly string[],
  source: () => unknown,
  prepare: (value: object) => unknown = (value) => value,
): Target {
  for (const name of names) {
    // One wrapper per name, kept while the source yields the same object: `bridge.relq ===
    // bridge.relq` holds, and what a wrapper remembers, such as open uploads, survives the next
    // read.
    let prepared: { from: unknown; value: unknown } | undefined;
    Object.defineProperty(target, name, {
      enumerable: true,
      get() {
        const from = (source() as Record<string, unknown> | undefined)?.[name];
        // Primitives, functions and missing members have nothing to wrap and are read afresh each
        // time; a missing source gives undefined.
        if (typeof from !== 'object' || from === null) return from;
        if (prepared?.from !== from) prepared = { from, value: prepare(from) };
        return prepared.value;
      },
    });
  }
  return target;
}

function define(name: string, value: unknown): void {
  // Left configurable, so installing a second time in the same window replaces the global instead
  // of throwing.
  Object.defineProperty(window, name, { value, configurable: true, writable: true });
}
