import type { PageSettings } from '@bridge';
import { bridge } from '../bridge';

/** One of the client's settings; empty when it has no value. */
export function pageSetting(name: keyof PageSettings): string {
  return bridge().env.settings?.[name] ?? '';
}
