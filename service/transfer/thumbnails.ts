import { rmSync } from 'node:fs';
import { access, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Asker } from '../asker';
import { freshFolder } from '../freshFolder';
import { HttpError } from '../http/bodies';
import { Unreadable, type Readers } from '../readers';
import { newKey } from '../store/keys';
import { lacksDiskRoom } from './diskRoom';

export const thumbnailSizes = [64, 128, 256, 750] as const;
/** On a busy machine a sound picture takes too much time as well. */
const MOST_TRIES = 3;

interface Content {
  path: string;
  sha: string;
}

/** Small pictures of pictures and videos, made when first wanted and kept. */
export class Thumbnails {
  /** By asker and picture, so that nobody waits for the turns of another. */
  private readonly making = new Map<string, Promise<string | undefined>>();
  /** How often a content has taken too much. */
  private readonly tries = new Map<string, number>();
  private readonly unfinished: string;

  constructor(
    private readonly folder: string,
    private readonly readers: Readers,
  ) {
    this.unfinished = freshFolder(folder, 'unfinished');
  }

  /** Path of a WebP picture that fits into a square of this size; nothing when none can be made. */
  async get(asker: Asker, content: Content, size: number): Promise<string | undefined> {
    const path = join(this.folder, `${content.sha}-${size}.webp`);
    const isThere = await access(path).then(
      () => true,
      () => false,
    );
    if (isThere) return path;
    const wish = `${asker} ${path}`;
    const making = this.making.get(wish) ?? this.make(asker, content, size, path);
    this.making.set(wish, making);
    return making.finally(() => this.making.delete(wish));
  }

  remove(sha: string): void {
    this.tries.delete(sha);
    for (const size of thumbnailSizes) {
      rmSync(join(this.folder, `${sha}-${size}.webp`), { force: true });
    }
  }

  private async make(
    asker: Asker,
    { path: source, sha }: Content,
    size: number,
    path: string,
  ): Promise<string | undefined> {
    const tries = this.tries.get(sha) ?? 0;
    if (tries >= MOST_TRIES) return undefined;
    try {
      const small = await this.readers.read(asker, 'smallPicture', source, size);
      if (lacksDiskRoom(this.folder, small.length)) throw new HttpError(507, 'The disk is full');
      const unfinished = join(this.unfinished, newKey());
      await writeFile(unfinished, small, { mode: 0o600 });
      await rename(unfinished, path);
      return path;
    } catch (error) {
      if (!(error instanceof Unreadable)) throw error;
      if (error.isExcessive) this.tries.set(sha, tries + 1);
      return undefined;
    }
  }
}
