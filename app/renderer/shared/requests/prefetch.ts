import type { BatchRecord, JsonEnvelope } from '@bridge';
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

/** Takes the folder page that was fetched during the start; the first miss ends its use. */
export function pagePrefetch(): (key: string) => JsonEnvelope<BatchRecord> | undefined {
  let isOver = false;
  return (key) => {
    if (isOver) return undefined;
    const service = bridge().preloadService;
    const page = service?.getCanUse() && takePrefetched<JsonEnvelope<BatchRecord>>(key);
    if (page) return page;
    isOver = true;
    service?.setCanUse(false);
    return undefined;
  };
}
