import { rmSync } from 'node:fs';
import { access, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Asker } from '../asker';
import { freshFolder } from '../freshFolder';
import { HttpError } from '../http/bodies';
import { Unreadable, type Readers } from '../readers';
import { newKey } from '../store/keys';
import type { BlobStore } from './blobStore';
import { lacksDiskRoom } from './diskRoom';

export const thumbnailSizes = [64, 128, 256, 750] as const;
/** Milliseconds for which a picture is awaited that is somebody else's wish. */
const PATIENCE = 2000;
/** On a busy machine a sound picture takes too much time as well. */
const MOST_TRIES = 3;

interface Making {
  picture: Promise<string | undefined>;
  /** Ends all further wishes for the same picture. */
  isMade: AbortController;
}

/** Small pictures of pictures and videos, made when first wanted and kept. */
export class Thumbnails {
  private readonly making = new Map<string, Making>();
  /** How often a content has taken too much. */
  private readonly tries = new Map<string, number>();
  private readonly unfinished: string;

  constructor(
    private readonly folder: string,
    private readonly blobs: Pick<BlobStore, 'read'>,
    private readonly readers: Pick<Readers, 'read'>,
  ) {
    this.unfinished = freshFolder(folder, 'unfinished');
  }

  /** Path of a WebP picture that fits into a square of this size; nothing when none can be made. */
  async get(asker: Asker, sha: string, size: number): Promise<string | undefined> {
    const path = join(this.folder, `${sha}-${size}.webp`);
    const isThere = await access(path).then(
      () => true,
      () => false,
    );
    if (isThere) return path;
    const first = this.making.get(path);
    if (first) {
      const late = wait(PATIENCE, undefined, { ref: false });
      const end = await Promise.race([first.picture.then((picture) => ({ picture })), late]);
      // The other one may have asked for much before.
      return end ? end.picture : this.make(asker, sha, size, path, first.isMade);
    }
    const isMade = new AbortController();
    const picture = this.make(asker, sha, size, path, isMade);
    this.making.set(path, { picture, isMade });
    return picture.finally(() => this.making.delete(path));
  }

  remove(sha: string): void {
    this.tries.delete(sha);
    for (const size of thumbnailSizes) {
      rmSync(join(this.folder, `${sha}-${size}.webp`), { force: true });
    }
  }

  private async make(
    asker: Asker,
    sha: string,
    size: number,
    path: string,
    isMade: AbortController,
  ): Promise<string | undefined> {
    const tries = this.tries.get(sha) ?? 0;
    if (tries >= MOST_TRIES) return undefined;
    const wish = { asker, signal: isMade.signal };
    try {
      const small = await this.blobs.read(sha, (source) =>
        this.readers.read(wish, 'smallPicture', source, size),
      );
      if (lacksDiskRoom(this.folder, small.length)) throw new HttpError(507, 'The disk is full');
      const unfinished = join(this.unfinished, newKey());
      await writeFile(unfinished, small, { mode: 0o600 });
      await rename(unfinished, path);
      isMade.abort();
      return path;
    } catch (error) {
      if (isMade.signal.aborted) return path;
      if (!(error instanceof Unreadable)) throw error;
      if (error.isExcessive) this.tries.set(sha, tries + 1);
      return undefined;
    }
  }
}
