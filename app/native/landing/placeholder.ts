import { randomBytes } from 'node:crypto';
import {
  closeSync,
  existsSync,
  openSync,
  readlinkSync,
  rmSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { findNear, searchDisks } from './findCopy';

/** Programs that take files but have no folders show these to the user. */
const NAME = '云端文件，请先下载';
const TEXT = '这里只有云端文件的占位符。请先将它们拖放或粘贴到文件夹或桌面，下载完成后再使用。\n';

export const OPEN_FILES = '/proc/self/fd';
/** What the system adds to the name of an open file that exists no more. */
const DELETED = / \(deleted\)$/;
/** Programs take a file and empty the clipboard in any order, this many milliseconds apart at most. */
const MOMENT = 500;

/** A copy comes this long after the drag at the latest. */
const COPY_TAKES = 5_000;
const BETWEEN_LOOKS = 300;

/** Gets the folder into which it was taken; by then it is gone from there. */
export type Landed = (folder: string) => void;

/**
 * A small file that stands for cloud items where other programs want files. File managers are asked
 * to move it, and as it is held open here, the system tells where it has gone.
 */
export class Placeholder {
  readonly path: string;
  private file_ = -1;
  private landed_: Landed = () => {};
  private landedAt_ = -Infinity;
  /** When a file manager said itself where it has put the file. */
  private toldAt_ = -Infinity;
  private search_?: Promise<void>;

  constructor(folder: string) {
    this.path = join(folder, `${NAME} ${randomBytes(3).toString('hex')}.txt`);
    this.lay_();
  }

  standFor(landed: Landed): void {
    this.landed_ = landed;
    if (this.file_ < 0) this.lay_();
  }

  remove(): void {
    if (this.file_ >= 0) closeSync(this.file_);
    this.file_ = -1;
    rmSync(this.path, { force: true });
  }

  /** Whether a file manager has taken it. */
  look(): void {
    const hasLeft = !existsSync(this.path) && existsSync(dirname(this.path));
    if (!hasLeft || this.file_ < 0) return;
    const place = readlinkSync(join(OPEN_FILES, String(this.file_)));
    this.lay_();
    if (!DELETED.test(place)) return void this.take_(place);
    // A move to another disk is a copy, after which the file is deleted here.
    this.search_ = this.searchDisks_().catch(() => {});
  }

  /** A file manager has put files there. */
  addedTo(folder: string): void {
    if (this.take_(join(folder, basename(this.path)))) this.toldAt_ = performance.now();
  }

  /** Some file managers copy what is dropped on them, though they were asked to move it. */
  async findCopy(): Promise<void> {
    const until = performance.now() + COPY_TAKES;
    while (performance.now() < until && this.landedAt_ < 0) {
      const copy = await findNear(this.path);
      if (copy) return void this.take_(copy);
      await delay(BETWEEN_LOOKS);
    }
  }

  /** Whether a program is taking it, or has just done so. */
  async isBeingTaken(): Promise<boolean> {
    const since = performance.now() - MOMENT;
    await delay(MOMENT);
    await this.search_;
    return this.landedAt_ > since;
  }

  private lay_(): void {
    if (this.file_ >= 0) closeSync(this.file_);
    this.file_ = -1;
    try {
      writeFileSync(this.path, TEXT);
      this.file_ = openSync(this.path, 'r');
    } catch {
      // The next drag or copy tries again.
    }
  }

  private async searchDisks_(): Promise<void> {
    const since = performance.now();
    const isWanted = () => this.toldAt_ < since;
    const copy = (await findNear(this.path)) ?? (await searchDisks(this.path, isWanted));
    if (copy) this.take_(copy);
  }

  private take_(place: string): boolean {
    try {
      unlinkSync(place);
    } catch {
      return false; // It was found in another way, too.
    }
    this.landedAt_ = performance.now();
    const folder = dirname(place);
    const trashed = join(folder, '../info', `${basename(place)}.trashinfo`);
    if (existsSync(trashed)) rmSync(trashed);
    else this.landed_(folder);
    return true;
  }
}
