/*
 * Answers a picture, or a small one made of it, to whoever brings a key in the path. The key is
 * tried as a file's own first and as a signed one after that; the size asked for then decides
 * between the stored content and a thumbnail. Both leave through `sendContent`, and only those
 * opened by a file's own key may be kept by browsers.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { askerOf } from '../asker';
import { HttpError } from '../http/bodies';
import type { ServiceCore } from '../part';
import type { DriveFile } from '../store/files';
import type { Access } from './accessKeys';
import type { BlobStore } from './blobStore';
import { sendContent } from './sendContent';
import { thumbnailSizes, type Thumbnails } from './thumbnails';

/** `GET /thumb/<key>`: pages show these without a cookie, so the key alone opens them. */
export class ThumbnailRoad {
  constructor(
    private readonly core: ServiceCore,
    private readonly blobs: BlobStore,
    private readonly thumbnails: Thumbnails,
  ) {}

  async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    // `/thumb/abc/128` splits into an empty part, `thumb`, `abc` and `128`, so the first two are
    // skipped.
    const [, , key = '', sizeInPath] = url.pathname.split('/');
    const own = this.ownPicture(key);
    const signed = own ? undefined : this.signedPicture(key);
    const file = own ?? signed?.file;
    if (!file) throw new HttpError(404, 'There is no such picture');
    // A size in the path goes before one in the query, and neither gives 0.
    const asked = Number(sizeInPath || url.searchParams.get('size') || 0);
    const mayTake = own ?? this.core.keys.read(key, 'content');
    // 0 stands for the content itself, which takes a file's own key or one that also reads as
    // `content`. For others 0 becomes Infinity, which ends at the largest small picture.
    const wanted = mayTake ? asked : asked || Infinity;
    const { name, sha } = file;
    const manner = { isShown: true, mayBeKept: own !== undefined };
    if (wanted === 0) {
      return this.blobs.read(sha, (path) =>
        sendContent(request, response, { path, name, sha, ...manner }),
      );
    }
    // The next size up is taken: 100 gives 128. Above 750, or for what is no number, it is 750.
    const size = thumbnailSizes.find((each) => each >= wanted) ?? thumbnailSizes.at(-1)!;
    const { owner } = this.core.store.spaces.byId(file.space)!;
    const asker = signed ? askerOf(signed.caller.uin, request) : owner;
    const path = await this.thumbnails.get(asker, sha, size);
    if (!path) {
      this.core.store.libraries.noteUnreadable(sha);
      throw new HttpError(404, 'There is no small picture of this file');
    }
    // The size is part of the etag, so a range begun with one size is not continued with another.
    const small = { path, name: `${name}.webp`, sha: `${sha}-${size}`, ...manner };
    await sendContent(request, response, small);
  }

  /** A file's own key is given to the owner of its drive alone, and holds while it lies there. */
  private ownPicture(key: string): DriveFile | undefined {
    const { store, rights } = this.core;
    const file = store.files.byThumbKey(key);
    const space = file && store.spaces.byId(file.space);
    if (!file || space?.kind !== 'drive') return undefined;
    const owner = { uin: space.owner, session: '', proof: {} };
    return rights.allows(owner, 'read', file) ? file : undefined;
  }

  /**
   * The key holds for the content it was made for, and ends when the file gets another.
   */
  private signedPicture(key: string): Access | undefined {
    const access = this.core.keys.read(key, 'small picture');
    return access?.isPicture && access.file.sha === access.sha ? access : undefined;
  }
}
