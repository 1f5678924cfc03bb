/*
 * Answers a fixed set of upload paths and leaves every other path alone. `handle` looks the path
 * up in a table made once at the start, so both slice paths share one `SliceRoad`, and `tidy`
 * works on the same `Slices` that this road was given.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { answerText, HttpError } from '../http/bodies';
import type { CommandRoad } from '../http/commandRoad';
import { letPageRead } from '../http/letPageRead';
import type { ServiceCore, ServicePart } from '../part';
import type { UploadRoad } from '../transfer/uploadRoad';
import { FormRoad } from './formRoad';
import { SliceRoad } from './sliceRoad';
import { Slices } from './slices';
import { noteStatistics } from './statistics';

type Road = (request: IncomingMessage, response: ServerResponse, url: URL) => Promise<void>;

/** Uploads by a browser alone: in pieces or by a plain form, and what it reports of them. */
export function startPageUploads(
  core: ServiceCore,
  commands: CommandRoad,
  uploads: UploadRoad,
): ServicePart {
  const slices = new Slices(core.store, uploads);
  const sliceRoad = new SliceRoad(core, commands, slices);
  const formRoad = new FormRoad(core);
  const roads: Record<string, Road | undefined> = {
    '/vantorup_v2/zyvo': (...exchange) => sliceRoad.handle(...exchange),
    '/upload_test/zyvo': (...exchange) => sliceRoad.handle(...exchange),
    '/diffsync/': async (request, response) => {
      if (request.method !== 'POST') throw new HttpError(405, 'Only POST is understood here');
      await formRoad.handle(request, response);
    },
    '/vantor_report/zyvo': async (request, response) => {
      await noteStatistics(core, request);
      answerText(response, 200, '');
    },
  };
  return {
    async handle(request, response, url) {
      const road = roads[url.pathname];
      // False tells that nothing has been done with the request or the response. A path begins
      // with a slash, so names that the table inherits, such as `constructor`, never match.
      if (!road) return false;
      // Goes before both branches, because headers can no longer be set once `writeHead` has run.
      letPageRead(request, response);
      if (request.method === 'OPTIONS') response.writeHead(204).end();
      else await road(request, response, url);
      return true;
    },
    tidy: () => slices.tidy(),
  };
}
