/**
 * Pictures in notes lie among the file contents. Each is there for as long as a note of anybody's names it,
 * and counts against the space of all whose notes do (`store/notePictures.ts`). One that no note names yet,
 * or none any more, waits for a while.
 */
import type { IncomingMessage } from 'node:http';
import { HttpError } from '../http/bodies';
import type { ServiceCore, ServicePart } from '../part';
import { Refusal } from '../refusal';
import { sendOn } from '../site/visit';
import { browserAccount } from '../site/webSignIn';
import { answerNotePicture, answerPicture } from './answerPicture';
import { fetchThroughGateway } from './gateway';
import { preUploadCommands } from './preUpload';

/** The client shows who asks as with its commands. Guests of a link have its own pictures alone. */
function readerOf(core: ServiceCore, request: IncomingMessage): number {
  const { authorization } = request.headers;
  try {
    const uin = authorization
      ? core.signIn.sessionOf(authorization).account.uin
      : browserAccount(core, request);
    if (uin) return uin;
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
  }
  throw new HttpError(401, 'Only who is signed in gets pictures of other sites');
}

/** The pictures in notes: those that users upload, and those of other sites. */
export function startNotePictures(core: ServiceCore): ServicePart {
  const { store, blobs, outside } = core;

  return {
    whenFrozen: 'closed',
    commands: preUploadCommands,

    roads: {
      '/notepic/*': (_request, response, _url, key) =>
        answerNotePicture(blobs, response, store.notePictures.byKey(key)),

      async '/mv_tls_gate=**'(request, response, { search }, address) {
        const reader = readerOf(core, request);
        const own = new URL(core.address());
        // Who reaches the service by another name than its own takes its pictures for another site's.
        if (address.startsWith(`${own.host}/`)) {
          return sendOn({ core, response }, `${own.protocol}//${address}${search}`);
        }
        answerPicture(response, await fetchThroughGateway(outside, reader, address + search));
      },
    },

    tidy: () => store.notePictures.removeForgotten(),
  };
}
