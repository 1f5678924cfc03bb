import { existsSync, mkdirSync, readdirSync, rmSync, watch } from 'node:fs';
import { basename, join } from 'node:path';
import { readSettings } from '@base/settings';
import { OPEN_FILES, Placeholder, type Landed } from './placeholder';

/** So many drags or copies may wait for a busy file manager. */
const KEPT = 50;
const BETWEEN_LOOKS = 500;

/**
 * One `Placeholder` for each drag or copy: a busy file manager takes it only when there have been others
 * since, and what it brings then must be what was dropped.
 */
export class Placeholders {
  private readonly files_: Placeholder[] = [];
  private next_: Placeholder;
  private isFollowing_ = false;

  /** Nothing where the system doesn't tell, or lets no file be made. What a crash left behind goes. */
  static make(purpose: string): Placeholders | undefined {
    const parent = join(readSettings().applicationData, 'Zyvo', 'placeholders', purpose);
    const folder = join(parent, String(process.pid));
    try {
      if (!existsSync(OPEN_FILES)) return undefined;
      rmSync(folder, { recursive: true, force: true });
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      // The client before this one may still be ending, and then removes its own.
      const left = readdirSync(parent).filter((owner) => !existsSync(join('/proc', owner)));
      left.forEach((owner) => rmSync(join(parent, owner), { recursive: true, force: true }));
      return new Placeholders(folder);
    } catch {
      return undefined;
    }
  }

  private constructor(private readonly folder_: string) {
    this.next_ = this.lay_();
    const look = () => this.files_.forEach((file) => file.look());
    const lookOften = () => void setInterval(look, BETWEEN_LOOKS).unref();
    try {
      watch(folder_, { persistent: false }, look).on('error', lookOften);
    } catch {
      lookOften(); // The system watches only so many folders.
    }
    process.once('exit', () => rmSync(folder_, { recursive: true, force: true }));
  }

  /** The file that will stand for the next items. */
  get nextPath(): string {
    return this.next_.path;
  }

  standFor(landed: Landed): Placeholder {
    const file = this.next_;
    file.standFor(landed);
    this.next_ = this.lay_();
    if (!this.isFollowing_) {
      this.isFollowing_ = true;
      const added = (folder: string) => this.files_.forEach((each) => each.addedTo(folder));
      import('./fileManagers').then(({ followKde }) => followKde(added)).catch(() => {});
    }
    return file;
  }

  has(path: string): boolean {
    return this.files_.some((file) => basename(file.path) === basename(path));
  }

  private lay_(): Placeholder {
    const file = new Placeholder(this.folder_);
    if (this.files_.push(file) > KEPT) this.files_.shift()!.remove();
    return file;
  }
}
