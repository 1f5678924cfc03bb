import { HttpClient } from '@base/http';
import type { HttpProxy } from '@bridge';
import { toProxy } from '../common';

/** Resolves when the proxy passes a request on, and rejects with the reason when it doesn't. */
export type VerifyProxy = (proxy: HttpProxy) => Promise<void>;

const LONGEST_TEST = 10_000;

export function verifyHttpProxy(address: string): VerifyProxy {
  return async (proxy) => {
    const client = new HttpClient({ proxy: () => toProxy(proxy) });
    const answer = await client.request(address, { method: 'HEAD', patience: LONGEST_TEST });
    const { statusCode = 0 } = answer.resume();
    if ([407, 502, 504].includes(statusCode)) throw new Error(`The proxy answered ${statusCode}`);
  };
}
