import type { IncomingMessage, ServerResponse } from 'node:http';
import { readBody } from '../http/bodies';
import type { Roads } from '../http/roadTable';
import type { ServiceCore } from '../part';

/** One request for a page. */
export interface Visit {
  core: ServiceCore;
  request: IncomingMessage;
  response: ServerResponse;
  url: URL;
  /** What stands in place of the route's "*". */
  key: string;
  /** The text that was posted, and its fields where it is a form. */
  body: string;
  form: URLSearchParams;
}

/** Named as `Roads` are. */
export type Routes = Record<string, (visit: Visit) => void | Promise<void>>;

const LONGEST_BODY = 64 * 1024;

export function pageRoads(core: ServiceCore, routes: Routes): Roads {
  const roads = Object.entries(routes).map(([name, page]): [string, Roads[string]] => [
    name,
    async (request, response, url, key) => {
      const body = request.method === 'POST' ? String(await readBody(request, LONGEST_BODY)) : '';
      await page({ core, request, response, url, key, body, form: new URLSearchParams(body) });
    },
  ]);
  return Object.fromEntries(roads);
}

/** After a change: the page that the browser then shows can be reloaded without harm. */
export function answerRedirect(response: ServerResponse, path: string): void {
  response.writeHead(303, { location: path, 'cache-control': 'no-store' }).end();
}

/** By the path alone within the site: cookies hold for the name by which its visitor came. */
export function sendOn(
  { core, response }: Pick<Visit, 'core' | 'response'>,
  location: string,
): void {
  const own = core.address();
  const isWithin = location.startsWith(`${own}/`) && location[own.length + 1] !== '/';
  answerRedirect(response, isWithin ? location.slice(own.length) : location);
}

/** For requests whose answer nobody reads. */
export function acknowledge({ response }: Visit): void {
  response.writeHead(204, { 'cache-control': 'no-store' }).end();
}
