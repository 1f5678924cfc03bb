import type { IncomingMessage, ServerResponse } from 'node:http';

/**
 * Lets a page of another origin read the answer. All but reading requests come from trusted pages, or
 * they would not have been admitted.
 */
export function letPageRead({ method, headers }: IncomingMessage, response: ServerResponse): void {
  const isReading = method === 'GET' || method === 'HEAD';
  response.setHeader('access-control-allow-origin', (!isReading && headers.origin) || '*');
  response.setHeader('access-control-allow-credentials', 'true');
  response.setHeader('access-control-max-age', '600');
}
