import { DriveCache } from './driveCache';
import type { DriveCacheLink } from './driveCacheLink';

/** A database of lists in memory, which answers as the one in its thread does. */
export function cacheInMemory(): DriveCacheLink {
  const cache = new DriveCache();
  cache.open('');
  const link = {
    async call(name: keyof DriveCache, ...args: unknown[]) {
      const result = (cache[name] as (...args: unknown[]) => unknown).apply(cache, args);
      cache.flush();
      return result;
    },
  };
  return link as unknown as DriveCacheLink;
}
