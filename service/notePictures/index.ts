import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { resultText } from '@protocol';
import { answer, answerJson, HttpError } from '../http/bodies';
import { letPageRead } from '../http/letPageRead';
import type { ServiceCore, ServicePart } from '../part';
import { LIFETIME_OF_UPLOADS } from '../transfer/uploadRoad';
import { fetchThroughGateway } from './gateway';
import { takeOlderUpload } from './olderUpload';
import { pictureType } from './pictureType';
import { preUploadCommands } from './preUpload';

/** The pictures in notes: those that users upload, and those of other sites. */
export function startNotePictures(core: ServiceCore): ServicePart {
  const { store, blobs, outside } = core;

  async function takePicture(request: IncomingMessage, response: ServerResponse, url: URL) {
    letPageRead(request, response);
    const retcode = await takeOlderUpload(core, request, url.searchParams.get('pid') ?? '');
    const retmsg = retcode ? resultText(retcode) : '';
    answerJson(response, 200, { rsp_header: { retcode, retmsg } });
  }

  return {
    commands: preUploadCommands,

    roads: {
      async '/notepic/*'(_request, response, _url, key) {
        const sha = store.notePictures.byKey(key)?.sha;
        if (!sha) throw new HttpError(404, 'There is no such picture');
        answerPicture(response, await readFile(blobs.path(sha)));
      },

      async '/mv_tls_gate=**'(_request, response, { search }, address) {
        answerPicture(response, await fetchThroughGateway(outside, address + search));
      },

      'POST /pic_uploader.fcg': takePicture,
      async 'POST /proxy/domain/**'(request, response, url, rest) {
        if (!/^[^/]+\/pic_uploader\.fcg$/.test(rest))
          throw new HttpError(404, 'There is nothing here');
        await takePicture(request, response, url);
      },
    },

    tidy: () => store.notePictures.removeMissing(2 * LIFETIME_OF_UPLOADS),
  };
}

function answerPicture(response: ServerResponse, content: Buffer): void {
  const type = pictureType(content);
  if (!type) throw new HttpError(415, 'This is no picture');
  answer(response, 200, type, content, {
    'cache-control': 'private, max-age=86400',
    // A drawing must never act as a page of the service.
    'content-security-policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'",
  });
}
