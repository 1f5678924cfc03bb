/*
 * Builds the roads for uploads that a page makes without a client and gives them to the service as
 * one part. Both piece addresses lead to one `SliceRoad`, and the `Slices` it works on are the
 * same ones that `tidy` looks after.
 */
import { answerText, HttpError } from '@service/http/bodies';
import type { CommandRoad } from '@service/http/commandRoad';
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
      '/vantorup_v2/zyvo': sliceRoad.handle.bind(sliceRoad),
      '/upload_test/zyvo': sliceRoad.handle.bind(sliceRoad),
      // A form's size is checked while it arrives, so `FormRoad` reads the request itself.
      async '/diffsync/'(request, response) {
        if (request.method !== 'POST') throw new HttpError(405, 'Only POST is understood here');
        await formRoad.handle(request, response);
      },
      async '/vantor_report/zyvo'(request, response) {
        await noteStatistics(core, request);
        answerText(response, 200, '');
      },
    },
    tidy: () => slices.tidy(),
  };
}
