import { hash } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { resultCodes } from '@protocol';
import { readBody } from '../http/bodies';
import type { ServiceCore } from '../part';

/** The request's body is the whole picture that was announced under the key. Answers the result code. */
export async function takeOlderUpload(
  { store, blobs }: ServiceCore,
  request: IncomingMessage,
  key: string,
): Promise<number> {
  const picture = store.notePictures.byKey(key);
  if (!picture) return resultCodes.uploadGone;
  const content = await readBody(request, picture.size);
  if (hash('md5', content) !== picture.announced) return resultCodes.uploadMismatch;
  if (picture.sha) return resultCodes.done;
  const sha = hash('sha1', content);
  await store.commits.run(() => {
    blobs.add(content, sha);
    store.uploads.addContent(sha, content.length, picture.announced);
    store.notePictures.setContent(key, sha);
  });
  return resultCodes.done;
}
