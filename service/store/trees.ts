import type { Steps } from './commits';
import type { Database } from './database';
import { intoSpace } from './files';
import { ITEMS_OF_STEP, type Folder, type Folders } from './folders';
import { newKey } from './keys';

/** A folder whose content may not have followed it yet, and how far that has come. */
interface Unsettled {
  job: string;
  folder: number;
  last_file: number;
  last_folder: number;
}

/**
 * Every item names its space and its entry of the recycle bin, as the folder above it does. When a
 * folder changes these, its content follows step by step. What is left to do stands in the database,
 * and is right whatever else happens in between: an item only ever takes what its folder has now.
 */
export class Trees {
  constructor(
    private readonly database: Database,
    private readonly folders: Folders,
  ) {}

  /** Puts the folder into another, of any space, at once; the steps bring its content along. */
  move(folder: Folder, target: Folder, name: string): Steps {
    this.folders.place(folder.id, target.id, name);
    return this.mark(folder, target.space, target.recycled);
  }

  /** Takes the folder out of its parent, as the top of an entry of the recycle bin. */
  detach(folder: Folder, entry: number): Steps {
    this.folders.place(folder.id, null, folder.name);
    return this.mark(folder, folder.space, entry);
  }

  /** Ends what a crash has broken off. */
  *settleAll(): Steps {
    while (this.settleNext('TRUE')) yield;
  }

  /** One step of bringing the content of the entry's folders along; false when none is left. */
  settleInEntry(entry: number): boolean {
    return this.settleNext('(SELECT recycled FROM folders WHERE id = folder) = ?', entry);
  }

  private mark(folder: Folder, space: number, recycled: number | null): Steps {
    const job = newKey();
    if (folder.space !== space || folder.recycled !== recycled) {
      this.markFolder(job, folder.id, space, recycled);
    }
    return this.settle(job);
  }

  private *settle(job: string): Steps {
    while (this.settleNext('job = ?', job)) yield;
  }

  private markFolder(job: string, id: number, space: number, recycled: number | null): void {
    this.database
      .prepare('UPDATE folders SET space = ?, recycled = ? WHERE id = ?')
      .run(space, recycled, id);
    this.database.prepare('INSERT OR REPLACE INTO unsettled VALUES (?, ?, 0, 0)').run(job, id);
  }

  private settleNext(condition: string, ...values: unknown[]): boolean {
    const next = this.database
      .prepare<unknown[], Unsettled>(`SELECT * FROM unsettled WHERE ${condition} LIMIT 1`)
      .get(...values);
    if (!next) return false;
    const { id, space, recycled } = this.folders.byId(next.folder)!;

    const files = this.folders.fileIdsAfter(id, next.last_file);
    const lastFile = files.at(-1) ?? next.last_file;
    const range = { id, space, recycled, after: next.last_file, lastFile };
    const inRange = 'folder = @id AND id > @after AND id <= @lastFile';
    for (const change of [
      `${intoSpace} WHERE ${inRange} AND space != @space`,
      `recycled = @recycled WHERE ${inRange} AND recycled IS NOT @recycled`,
    ]) {
      this.database.prepare(`UPDATE files SET ${change}`).run(range);
    }

    const children = this.folders.childrenAfter(id, next.last_folder);
    for (const child of children) {
      if (child.space === space && child.recycled === recycled) continue;
      this.markFolder(next.job, child.id, space, recycled);
    }

    if (files.length < ITEMS_OF_STEP && children.length < ITEMS_OF_STEP) {
      this.database.prepare('DELETE FROM unsettled WHERE job = ? AND folder = ?').run(next.job, id);
    } else {
      this.database
        .prepare('REPLACE INTO unsettled VALUES (?, ?, ?, ?)')
        .run(next.job, id, lastFile, children.at(-1)?.id ?? next.last_folder);
    }
    return true;
  }
}
