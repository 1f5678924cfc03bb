/*
 * Keeps the groups that an account's notes are sorted into. The fixed ones exist only in code, the
 * account's own as rows of `note_groups`; reading covers both, while writing changes rows alone.
 * Notes refer to either kind by `group_id`.
 */
import type { Database } from './database';

export interface NoteGroup {
  id: number;
  name: string;
}

export const UNGROUPED = 1;

/** Every account has these. */
export const fixedNoteGroups: readonly NoteGroup[] = [
  { id: UNGROUPED, name: '未分组' },
  { id: 10, name: '网页收藏' },
  { id: 20, name: '语音速记' },
  { id: 30, name: '聊天收藏' },
];

export class NoteGroups {
  constructor(private readonly database: Database) {}

  /** The fixed ones, then the user's, oldest first. */
  list(uin: number): NoteGroup[] {
    const own = this.database
      .prepare<[number], NoteGroup>('SELECT id, name FROM note_groups WHERE uin = ? ORDER BY id')
      .all(uin);
    return [...fixedNoteGroups, ...own];
  }

  /**
   * A fixed id is answered without the database. Other ids must belong to `uin`, so another
   * account's group isn't found.
   */
  find(uin: number, id = 0): NoteGroup | undefined {
    return (
      fixedNoteGroups.find((group) => group.id === id) ??
      this.database
        .prepare<[number, number], NoteGroup>(
          'SELECT id, name FROM note_groups WHERE uin = ? AND id = ?',
        )
        .get(uin, id)
    );
  }

  add(uin: number, name: string): NoteGroup {
    return this.database
      .prepare<[number, string], NoteGroup>(
        'INSERT INTO note_groups (uin, name) VALUES (?, ?) RETURNING id, name',
      )
      .get(uin, name)!;
  }

  rename(id: number, name: string): void {
    this.database.prepare('UPDATE note_groups SET name = ? WHERE id = ?').run(name, id);
  }

  /** Its notes belong to no group from now on. */
  remove(uin: number, id: number): void {
    // Comes before the deletion, so that no note is left with the id of a missing group. Notes in
    // the recycle bin move too.
    this.database
      .prepare('UPDATE notes SET group_id = ? WHERE uin = ? AND group_id = ?')
      .run(UNGROUPED, uin, id);
    this.database.prepare('DELETE FROM note_groups WHERE id = ?').run(id);
  }

  removeAll(uin: number): void {
    // `list` puts the fixed ones first, so the slice leaves the account's own.
    for (const { id } of this.list(uin).slice(fixedNoteGroups.length)) this.remove(uin, id);
  }
}
