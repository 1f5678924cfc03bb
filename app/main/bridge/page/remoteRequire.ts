import type { Desktop } from '@shell';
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
    const { utilities } = root();
    if (name === 'desktop') return { ...desktop, shell: utilities.find('shell') };
    const found = utilities.find(name);
    return found && neverBlocking.includes(name) ? unblocked(found) : found;
  };
  return (name) => {
    if (!modules.has(name)) modules.set(name, load(name));
    const found = modules.get(name);
    if (!found) console.error(`require remote error ${name}`);
    return found;
  };
}
