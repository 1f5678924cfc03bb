import { open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { freshFolder } from '../freshFolder';
import { HttpError } from '../http/bodies';
import { HeldMemory } from '../http/heldMemory';
import type { LongMarkup } from '../site/html';
import { newKey } from '../store/keys';
import { lacksDiskRoom } from '../transfer/diskRoom';

/**
 * Markup that readers write into files and not into the service's memory: a page of it may be long,
 * be asked for by many at once, and be taken slowly.
 */
export class MarkupFiles {
  private readonly folder: string;
  private readonly held: HeldMemory;

  /** `most`: bytes on the disk that pages on their way keep. */
  constructor(dataFolder: string, most = 1024 ** 3) {
    this.held = new HeldMemory(most);
    this.folder = freshFolder(dataFolder, 'markup');
  }

  /** What `write` has put into the file; or what it answers, which says why there is nothing. */
  async made<No = never>(
    write: (path: string) => Promise<No | undefined>,
  ): Promise<LongMarkup | NonNullable<No>> {
    if (lacksDiskRoom(this.folder, 0)) throw new HttpError(507, 'The disk is full');
    const path = join(this.folder, newKey());
    try {
      const no = await write(path);
      if (no) return no;
      const file = await open(path);
      const { size } = await file.stat();
      const markup = file.createReadStream();
      this.held.add(markup, size);
      return markup;
    } finally {
      // What is open can be read to its end.
      await rm(path, { force: true });
    }
  }
}
