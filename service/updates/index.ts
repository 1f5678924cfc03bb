import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { answerJson, HttpError } from '../http/bodies';
import type { ServiceCore, ServicePart } from '../part';
import { pageRoads } from '../site/visit';
import { showDownloads } from './downloadPage';

/**
 * How clients stay up to date, from the folder "updates" of the service's data:
 * - `/update/<environment>.json`: the rules that say to whom which version is offered;
 * - `/update/feed/<file>`: the archives and the feed files that describe them;
 * - `/update/`: the page from which people fetch the client themselves.
 */
export function startUpdates(core: ServiceCore): ServicePart {
  const folder = join(core.dataFolder, 'updates');
  return {
    roads: pageRoads(core, {
      'GET /update/': (visit) => showDownloads(visit, join(folder, 'feed')),

      async 'GET /update/*'({ response, key: name }) {
        const [, environment] = /^(production|development|debug)\.json$/.exec(name) ?? [];
        if (!environment) throw new HttpError(404, 'There is nothing here');
        answerJson(response, 200, await readRules(folder, environment));
      },

      'GET /update/feed/*'({ response, key: name }) {
        if (!/^\w[\w.-]*$/.test(name)) throw new HttpError(404, 'There is nothing here');
        return sendFile(response, join(folder, 'feed', name));
      },
    }),
  };
}

/** Without a document nothing is offered; a damaged one is a failure that clients log. */
async function readRules(folder: string, environment: string): Promise<object> {
  try {
    return JSON.parse(await readFile(join(folder, `${environment}.json`), 'utf8')) as object;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return { update_info_list: [] };
    throw error;
  }
}

async function sendFile(response: ServerResponse, path: string): Promise<void> {
  const facts = await stat(path).catch(() => undefined);
  if (!facts?.isFile()) throw new HttpError(404, 'There is nothing here');
  response.writeHead(200, {
    'content-type': path.endsWith('.yml') ? 'text/yaml; charset=utf-8' : 'application/octet-stream',
    'content-length': facts.size,
    'cache-control': 'no-cache',
    'x-content-type-options': 'nosniff',
  });
  await pipeline(createReadStream(path), response).catch(() => response.destroy());
}
