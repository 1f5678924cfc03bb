import { answerText, HttpError } from '@service/http/bodies';
import type { CommandRoad } from '@service/http/commandRoad';
import { letPageRead } from '@service/http/letPageRead';
import type { Roads } from '@service/http/roadTable';
import type { ServiceCore, ServicePart } from '@service/part';
import type { UploadRoad } from '@service/transfer/uploadRoad';
import { FormRoad } from './formRoad';
import { SliceRoad } from './sliceRoad';
import { Slices } from './slices';
import { noteStatistics } from './statistics';

/** Uploads by a browser alone: in pieces or by a plain form, and what it reports of them. */
export function startPageUploads(
  core: ServiceCore,
  commands: CommandRoad,
  uploads: UploadRoad,
): ServicePart {
  const slices = new Slices(core.store, uploads);
  const sliceRoad = new SliceRoad(core, commands, slices);
  const formRoad = new FormRoad(core);
  return {
    roads: {
      '/vantorup_v2/zyvo': forPages(sliceRoad.handle.bind(sliceRoad)),
      '/upload_test/zyvo': forPages(sliceRoad.handle.bind(sliceRoad)),
      '/diffsync/': forPages(async (request, response) => {
        if (request.method !== 'POST') throw new HttpError(405, 'Only POST is understood here');
        await formRoad.handle(request, response);
      }),
      '/vantor_report/zyvo': forPages(async (request, response) => {
        await noteStatistics(core, request);
        answerText(response, 200, '');
      }),
    },
    tidy: () => slices.tidy(),
  };
}

/** Pages of other origins ask first whether they may. */
function forPages(road: Roads[string]): Roads[string] {
  return (request, response, url, rest) => {
    letPageRead(request, response);
    if (request.method === 'OPTIONS') return void response.writeHead(204).end();
    return road(request, response, url, rest);
  };
}
