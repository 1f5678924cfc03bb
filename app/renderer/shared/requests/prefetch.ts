import { bridge } from '../bridge';

/** Takes an answer that the main process fetched during the start; each can be taken once. */
export function takePrefetched<Value>(key: string): Value | undefined {
  const service = bridge().preloadService;
  const text = service?.getCacheData(key);
  if (!text) return undefined;
  service.clearCacheData(key);
  try {
    return JSON.parse(text) as Value;
  } catch {
    return undefined;
  }
}
