import { request } from 'node:http';
import type { HttpProxy } from '@bridge';

/** Resolves when the proxy passes a request on, and rejects with the reason when it doesn't. */
export type VerifyProxy = (proxy: HttpProxy) => Promise<void>;

const LONGEST_TEST = 10_000;

export function verifyHttpProxy(address: string): VerifyProxy {
  return (proxy) =>
    new Promise((resolve, reject) => {
      const test = request(
        {
          host: proxy.proxyUrl ?? '',
          port: Number(proxy.proxyPort) || 80,
          path: address,
          method: 'HEAD',
          headers: { host: new URL(address).host, ...credentials(proxy) },
          timeout: LONGEST_TEST,
        },
        (response) => {
          response.resume();
          const status = response.statusCode ?? 0;
          if (status === 407 || status === 502 || status === 504) {
            reject(new Error(`The proxy answered ${status}`));
          } else resolve();
        },
      );
      test.on('timeout', () => test.destroy(new Error('The proxy did not answer')));
      test.on('error', reject);
      test.end();
    });
}

function credentials({ proxyUser, proxyPassword }: HttpProxy): Record<string, string> {
  if (!proxyUser && !proxyPassword) return {};
  const pair = Buffer.from(`${proxyUser ?? ''}:${proxyPassword ?? ''}`).toString('base64');
  return { 'proxy-authorization': `Basic ${pair}` };
}
