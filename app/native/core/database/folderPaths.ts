import type { Database } from 'better-sqlite3';
import type { PlainRecord } from '../records';

interface KnownFolder {
  parent: string;
  is_top: number;
  record: string;
}

const DEEPEST = 200;

/** The ways from the top of a space down to the folders that were opened. */
export class FolderPaths {
  constructor(private readonly database_: Database) {}

  /** `folders` from the top down. */
  keep(folders: readonly PlainRecord[]): void {
    const keep = this.database_.prepare(
      'INSERT OR REPLACE INTO folders (key, parent, is_top, record) VALUES (?, ?, ?, ?)',
    );
    folders.forEach((folder, index) => {
      const parent = folder.pdir_key ?? '';
      keep.run(folder.dir_key, parent, index === 0 ? 1 : 0, JSON.stringify(folder));
    });
  }

  /** The folder's record, but only when the whole way up to the top is known. */
  find(key: string): string | undefined {
    const folder = this.get_(key);
    let next = folder;
    for (let depth = 0; next && !next.is_top; depth += 1) {
      if (depth > DEEPEST) return undefined;
      next = this.get_(next.parent);
    }
    return next && folder?.record;
  }

  /** A folder was listed: what is known of the folders in it follows. */
  update(parent: string, folders: readonly PlainRecord[]): void {
    const known = this.database_
      .prepare<[string], string>('SELECT key FROM folders WHERE parent = ? AND NOT is_top')
      .pluck()
      .all(parent);
    if (known.length === 0) return;
    const listed = new Map(folders.map((folder) => [folder.dir_key as string, folder]));
    const change = this.database_.prepare('UPDATE folders SET record = ? WHERE key = ?');
    for (const key of known) {
      const folder = listed.get(key);
      if (folder) change.run(JSON.stringify(folder), key);
      else this.forget([key]);
    }
  }

  forget(keys: readonly string[]): void {
    const forget = this.database_.prepare('DELETE FROM folders WHERE key = ?');
    for (const key of keys) forget.run(key);
  }

  private get_(key: string): KnownFolder | undefined {
    return this.database_
      .prepare<[string], KnownFolder>('SELECT parent, is_top, record FROM folders WHERE key = ?')
      .get(key);
  }
}
