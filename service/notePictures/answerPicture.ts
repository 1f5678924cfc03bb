/*
 * Answers a request with a picture, either one from the blob store or content already in memory.
 * Both ways end in `answerPicture`, which judges the type by the bytes and sets the headers, so no
 * picture leaves with a type that its uploader or another site merely claimed.
 */
import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { answer, HttpError } from '../http/bodies';
import type { NotePicture } from '../store/notePictures';
import type { BlobStore } from '../transfer/blobStore';
import { pictureType } from './pictureType';

const KEPT_BY_CLIENTS = 'private, max-age=86400';

export async function answerNotePicture(
  blobs: BlobStore,
  response: ServerResponse,
  picture: NotePicture | undefined,
  caching = KEPT_BY_CLIENTS,
): Promise<void> {
  // Covers an unknown key as well as a picture that has no content yet.
  if (!picture?.sha) throw new HttpError(404, 'There is no such picture');
  const content = await blobs.read(picture.sha, (path) => readFile(path));
  answerPicture(response, content, caching);
}

export function answerPicture(
  response: ServerResponse,
  content: Buffer,
  caching = KEPT_BY_CLIENTS,
): void {
  const type = pictureType(content);
  // Thrown before anything is written to the response, so the caller can still answer with the
  // error.
  if (!type) throw new HttpError(415, 'This is no picture');
  answer(response, 200, type, content, {
    'cache-control': caching,
    // A drawing must never act as a page of the service.
    'content-security-policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'",
  });
}
