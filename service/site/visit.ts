import type { IncomingMessage, ServerResponse } from 'node:http';
import { readBody } from '../http/bodies';
import { answerRedirect } from '../pages/notices';
import type { ServiceCore, ServicePart } from '../part';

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

/** By method and path, as "GET /disk". A last part "*" stands for any one. */
export type Routes = Record<string, (visit: Visit) => void | Promise<void>>;

const LONGEST_BODY = 64 * 1024;

export function serveRoutes(core: ServiceCore, routes: Routes): ServicePart {
  return {
    async handle(request, response, url) {
      const name = `${request.method} ${url.pathname}`;
      const key = name.slice(name.lastIndexOf('/') + 1);
      const route = routes[name] ?? routes[`${name.slice(0, name.length - key.length)}*`];
      if (!route) return false;
      const body = request.method === 'POST' ? String(await readBody(request, LONGEST_BODY)) : '';
      await route({ core, request, response, url, key, body, form: new URLSearchParams(body) });
      return true;
    },
  };
}

/** By the path alone within the site: cookies hold for the name by which its visitor came. */
export function sendOn({ core, response }: Visit, location: string): void {
  const own = core.address();
  const isWithin = location.startsWith(`${own}/`) && location[own.length + 1] !== '/';
  answerRedirect(response, isWithin ? location.slice(own.length) : location);
}

/** For requests whose answer nobody reads. */
export function acknowledge({ response }: Visit): void {
  response.writeHead(204, { 'cache-control': 'no-store' }).end();
}
