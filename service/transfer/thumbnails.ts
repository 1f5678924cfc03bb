import { mkdirSync, rmSync } from 'node:fs';
import { access, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Asker } from '../asker';
import { HttpError } from '../http/bodies';
import { Unreadable, type Readers } from '../readers';
import { Library } from '../store/libraries';
import { lacksDiskRoom } from './diskRoom';

export const thumbnailSizes = [64, 128, 256, 750] as const;

export interface ThumbnailSource {
  path: string;
  sha: string;
  library: number;
}

/** Small pictures of pictures and videos, made when first wanted and kept. */
export class Thumbnails {
  private readonly making = new Map<string, Promise<string | undefined>>();
  /** Contents that took too much once are not tried again. */
  private readonly excessive = new Set<string>();

  constructor(
    private readonly folder: string,
    private readonly readers: Readers,
  ) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }

  /** Path of a WebP picture that fits into a square of this size; nothing when none can be made. */
  async get(asker: Asker, source: ThumbnailSource, size: number): Promise<string | undefined> {
    const path = join(this.folder, `${source.sha}-${size}.webp`);
    const isThere = await access(path).then(
      () => true,
      () => false,
    );
    if (isThere) return path;
    const making = this.making.get(path) ?? this.make(asker, source, size, path);
    this.making.set(path, making);
    return making.finally(() => this.making.delete(path));
  }

  remove(sha: string): void {
    this.excessive.delete(sha);
    for (const size of thumbnailSizes) {
      rmSync(join(this.folder, `${sha}-${size}.webp`), { force: true });
    }
  }

  private async make(
    asker: Asker,
    source: ThumbnailSource,
    size: number,
    path: string,
  ): Promise<string | undefined> {
    if (this.excessive.has(source.sha)) return undefined;
    const isVideo = source.library === Library.videos;
    try {
      const small = await this.readers.read(asker, 'smallPicture', source.path, isVideo, size);
      if (lacksDiskRoom(this.folder, small.length)) throw new HttpError(507, 'The disk is full');
      await writeFile(`${path}.new`, small, { mode: 0o600 });
      await rename(`${path}.new`, path);
      return path;
    } catch (error) {
      if (!(error instanceof Unreadable)) throw error;
      if (error.isExcessive) this.excessive.add(source.sha);
      return undefined;
    }
  }
}
