import type { IncomingMessage, ServerResponse } from 'node:http';
import { HttpError } from '../http/bodies';
import type { Store } from '../store';
import type { BlobStore } from './blobStore';
import { sendContent } from './sendContent';
import { thumbnailSizes, type Thumbnails } from './thumbnails';

/** `GET /thumb/<key>`: pages show these without a cookie, so the key alone opens them. */
export class ThumbnailRoad {
  constructor(
    private readonly store: Store,
    private readonly blobs: BlobStore,
    private readonly thumbnails: Thumbnails,
  ) {}

  async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    const [, , key, sizeInPath] = url.pathname.split('/');
    const wanted = Number(sizeInPath || url.searchParams.get('size') || 0);
    const file = key ? this.store.files.byThumbKey(key) : undefined;
    if (!file) throw new HttpError(404, 'There is no such picture');
    const original = this.blobs.path(file.sha);
    const { name, sha } = file;
    if (wanted === 0) {
      await sendContent(request, response, { path: original, name, sha, isShown: true });
      return;
    }
    const size = thumbnailSizes.find((each) => each >= wanted) ?? thumbnailSizes.at(-1)!;
    const path = await this.thumbnails.get({ ...file, path: original }, size);
    if (!path) throw new HttpError(404, 'There is no small picture of this file');
    const small = { path, name: `${name}.webp`, sha: `${sha}-${size}`, isShown: true };
    await sendContent(request, response, small);
  }
}
