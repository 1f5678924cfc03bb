import type { FolderTask } from './folderTask';
import type { zvTask } from './zvTask';

/**
 * Of each level, since those above have little to do but to wait. A folder holds four tasks at work at
 * most, and these come beside those that have their turn.
 */
const MOST_AHEAD = 4;

/** Folders whose children are prepared before they have their turn themselves, so many at a time. */
class FoldersAhead {
  private readonly begun = new Set<FolderTask>();
  private readonly waiting = new Set<FolderTask>();

  /** The folder begins as soon as there is room, unless it leaves before. */
  join(folder: FolderTask): void {
    this.waiting.add(folder);
    this.admit();
  }

  /** One that has begun before goes on with it. */
  rejoin(folder: FolderTask): void {
    this.begun.add(folder);
  }

  leave(folder: FolderTask): void {
    this.waiting.delete(folder);
    // The folder is still changing its state.
    if (this.begun.delete(folder) && this.waiting.size > 0) queueMicrotask(() => this.admit());
  }

  private admit(): void {
    for (const folder of this.waiting) {
      if (!this.hasRoom(levelOf(folder))) continue;
      this.waiting.delete(folder);
      this.begun.add(folder);
      folder.beginAhead();
    }
  }

  private hasRoom(level: number): boolean {
    return [...this.begun].filter((folder) => levelOf(folder) === level).length < MOST_AHEAD;
  }
}

function levelOf(folder: zvTask): number {
  const parent = folder.getParent();
  return parent ? levelOf(parent) + 1 : 0;
}

export const foldersAhead = new FoldersAhead();
