import type { Desktop, RemoteFunction } from '@shell';
import type { BridgeRoot } from '../bridgeFacts';
import { unblocked } from './unblocked';

/** Modules whose functions all answer a promise or nothing. */
const neverBlocking = ['exifr', 'log', 'net'];

/** Modules of the main process by their name; each is asked for once. */
export function createRemoteRequire(
  desktop: Desktop,
  root: () => BridgeRoot,
): (name: string) => object | undefined {
  const modules = new Map<string, object | undefined>();
  const load = (name: string): object | undefined => {
    if (name === 'desktop') return desktopModule(desktop, root);
    const { utilities } = root();
    if (!neverBlocking.includes(name)) return utilities.find(name);
    return onItsWay((utilities.find as unknown as RemoteFunction).post(name));
  };
  return (name) => {
    if (!modules.has(name)) modules.set(name, load(name));
    const found = modules.get(name);
    if (!found) console.error(`require remote error ${name}`);
    return found;
  };
}

/** What it takes from the main process is asked for when somebody wants it. */
function desktopModule(desktop: Desktop, root: () => BridgeRoot): object {
  return {
    ...desktop,
    remote: { get: (name: string) => unblocked(desktop.remote.get(name) as object) },
    get shell() {
      return root().utilities.find('shell');
    },
  };
}

/** Not even the first call blocks the page: the main process may be busy with thousands of files. */
function onItsWay(module: Promise<unknown>): object {
  return new Proxy(Object.preventExtensions({}), {
    get(_, name) {
      if (typeof name !== 'string' || name === 'then' || name in Object.prototype) return undefined;
      return async (...args: unknown[]) =>
        ((await module) as Record<string, RemoteFunction>)[name]!.post(...args);
    },
  });
}
