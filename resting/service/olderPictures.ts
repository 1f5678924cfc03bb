/*
 * Takes the bytes of a picture that was announced before, either directly or by the proxy path,
 * which ends in the same `take`. The body is checked against the announcement, stored as a blob,
 * and then recorded for the upload and for the note's picture. A refusal travels as `retcode` in
 * an ordinary answer.
 */
import { hash } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { resultCodes, resultText } from '@protocol';
import { answerJson, HttpError, readBody } from '@service/http/bodies';
import type { ServiceCore, ServicePart } from '@service/part';
import { Refusal } from '@service/refusal';

/** The road by which the older editor's pictures come, once `NotePreUpload` has announced them under a key. */
export function startOlderPictures(core: ServiceCore): ServicePart {
  async function take(request: IncomingMessage, response: ServerResponse, url: URL) {
    response.setHeader('access-control-allow-origin', request.headers.origin ?? '*');
    response.setHeader('access-control-allow-credentials', 'true');
    const retcode = await takePicture(core, request, url.searchParams.get('pid') ?? '').then(
      () => resultCodes.done,
      (error: unknown) => {
        // Only a `Refusal` becomes a code for the page; any other error goes on to the caller.
        if (error instanceof Refusal) return error.code;
        throw error;
      },
    );
    const retmsg = retcode ? resultText(retcode) : '';
    answerJson(response, 200, { rsp_header: { retcode, retmsg } });
  }

  return {
    roadsForAnyPage: {
      'POST /pic_uploader.fcg': take,
      async 'POST /proxy/domain/**'(request, response, url, rest) {
        // `h/pic_uploader.fcg` passes, `h/x/pic_uploader.fcg` doesn't: exactly one segment may
        // stand before the name.
        if (!/^[^/]+\/pic_uploader\.fcg$/.test(rest))
          throw new HttpError(404, 'There is nothing here');
        await take(request, response, url);
      },
    },
  };
}

/** The request's body is the whole picture that was announced under the key. */
async function takePicture({ store, blobs }: ServiceCore, request: IncomingMessage, key: string) {
  const picture = store.notePictures.byKey(key);
  if (!picture) throw new Refusal(resultCodes.uploadGone);
  const content = await readBody(request, picture.size);
  if (hash('md5', content) !== picture.announced) throw new Refusal(resultCodes.uploadMismatch);
  // A repeated upload of the same bytes counts as done and stores nothing twice.
  if (picture.sha) return;
  const sha = hash('sha1', content);
  // The blob is brought in before the records that name it, and let go only after they are made or
  // have failed.
  const letGo = await blobs.bring(content, sha);
  try {
    await store.commits.run(() => {
      store.uploads.addContent(sha, content.length, picture.announced);
      store.notePictures.setContent(key, sha);
    });
  } finally {
    letGo();
  }
}
