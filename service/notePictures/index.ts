/** Pictures in notes lie among the file contents, for as long as their account lives. */
import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { answer, HttpError } from '../http/bodies';
import type { ServiceCore, ServicePart } from '../part';
import { LIFETIME_OF_UPLOADS } from '../transfer/uploadRoad';
import { fetchThroughGateway } from './gateway';
import { pictureType } from './pictureType';
import { preUploadCommands } from './preUpload';

/** The pictures in notes: those that users upload, and those of other sites. */
export function startNotePictures(core: ServiceCore): ServicePart {
  const { store, blobs, outside } = core;

  return {
    whenFrozen: 'closed',
    commands: preUploadCommands,

    roads: {
      async '/notepic/*'(_request, response, _url, key) {
        const sha = store.notePictures.byKey(key)?.sha;
        if (!sha) throw new HttpError(404, 'There is no such picture');
        answerPicture(response, await blobs.read(sha, (path) => readFile(path)));
      },

      async '/mv_tls_gate=**'(_request, response, { search }, address) {
        answerPicture(response, await fetchThroughGateway(outside, address + search));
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
