/*
 * Takes in the content of a note picture that was announced earlier by size and MD5. The body is
 * read and checked first, then stored under its SHA-1 and tied to the picture's key. A Refusal
 * becomes its numeric code, while other errors go on to the caller.
 */
import { hash } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { resultCodes } from '@protocol';
import { readBody } from '../http/bodies';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';

/** The request's body is the whole picture that was announced under the key. Answers the result code. */
export async function takeOlderUpload(
  core: ServiceCore,
  request: IncomingMessage,
  key: string,
): Promise<number> {
  try {
    await takePicture(core, request, key);
    return resultCodes.done;
  } catch (error) {
    if (error instanceof Refusal) return error.code;
    throw error;
  }
}

async function takePicture({ store, blobs }: ServiceCore, request: IncomingMessage, key: string) {
  const picture = store.notePictures.byKey(key);
  if (!picture) throw new Refusal(resultCodes.uploadGone);
  const content = await readBody(request, picture.size);
  if (hash('md5', content) !== picture.announced) throw new Refusal(resultCodes.uploadMismatch);
  // A repeated upload ends here: its body has matched, and the stored content stays as it is.
  if (picture.sha) return;
  const sha = hash('sha1', content);
  const letGo = await blobs.bring(content, sha, () => store.uploads.isKnownContent(sha));
  try {
    await store.commits.run(() => {
      store.uploads.addContent(sha, content.length, picture.announced);
      store.notePictures.setContent(key, sha);
    });
  } finally {
    // Runs after the commit has ended, also when it failed.
    letGo();
  }
}
