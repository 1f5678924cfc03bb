/**
 * Pictures in notes lie among the file contents. Each is there for as long as a note of anybody's names it,
 * and counts against the space of all whose notes do (`store/notePictures.ts`). One that no note names yet,
 * or none any more, waits for a while.
 */
import type { ServiceCore, ServicePart } from '../part';
import { answerNotePicture, answerPicture } from './answerPicture';
import { fetchThroughGateway } from './gateway';
import { preUploadCommands } from './preUpload';

/** The pictures in notes: those that users upload, and those of other sites. */
export function startNotePictures(core: ServiceCore): ServicePart {
  const { store, blobs, outside } = core;

  return {
    whenFrozen: 'closed',
    commands: preUploadCommands,

    roads: {
      '/notepic/*': (_request, response, _url, key) =>
        answerNotePicture(blobs, response, store.notePictures.byKey(key)),

      async '/mv_tls_gate=**'(_request, response, { search }, address) {
        answerPicture(response, await fetchThroughGateway(outside, address + search));
      },
    },

    tidy: () => store.notePictures.removeForgotten(),
  };
}
