import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { resultText } from '@protocol';
import { answer, answerJson, HttpError } from '../http/bodies';
import { letPageRead } from '../http/letPageRead';
import type { ServiceCore, ServicePart } from '../part';
import { LIFETIME_OF_UPLOADS } from '../transfer/uploadRoad';
import { fetchThroughGateway } from './gateway';
import { takeOlderUpload } from './olderUpload';
import { pictureType } from './pictureType';
import { preUploadCommands } from './preUpload';

const PICTURES = '/notepic/';
const GATEWAY = '/mv_tls_gate=';
const OLDER_UPLOAD = /^(\/proxy\/domain\/[^/]+)?\/pic_uploader\.fcg$/;

/** The pictures in notes: those that users upload, and those of other sites. */
export function startNotePictures(core: ServiceCore): ServicePart {
  const { store, blobs, outside } = core;
  return {
    commands: preUploadCommands,

    async handle(request, response, { pathname, search, searchParams }) {
      if (pathname.startsWith(PICTURES)) {
        const sha = store.notePictures.byKey(pathname.slice(PICTURES.length))?.sha;
        if (!sha) throw new HttpError(404, 'There is no such picture');
        answerPicture(response, await readFile(blobs.path(sha)));
      } else if (pathname.startsWith(GATEWAY)) {
        const address = pathname.slice(GATEWAY.length) + search;
        answerPicture(response, await fetchThroughGateway(outside, address));
      } else if (OLDER_UPLOAD.test(pathname) && request.method === 'POST') {
        letPageRead(request, response);
        const retcode = await takeOlderUpload(core, request, searchParams.get('pid') ?? '');
        const retmsg = retcode ? resultText(retcode) : '';
        answerJson(response, 200, { rsp_header: { retcode, retmsg } });
      } else return false;
      return true;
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
