import type { Steps } from './commits';
import type { Database } from './database';
import type { Files } from './files';
import type { Folder, Folders } from './folders';
import type { Trees } from './trees';

/** Whether other levels were set on the folder than on `@original`. */
function levelsDiffer(folder: string): string {
  const levels = 'SELECT member, member_group, level FROM team_levels WHERE folder =';
  return `(EXISTS (${levels} ${folder} EXCEPT ${levels} @original)
    OR EXISTS (${levels} @original EXCEPT ${levels} ${folder}))`;
}

/**
 * Folders that were made for restored items while the folder in which these lay was still deleted.
 * When that one comes back to its place, it takes them in, so that there is one folder again.
 */
export class StandIns {
  constructor(
    private readonly database: Database,
    private readonly folders: Folders,
    private readonly files: Files,
    private readonly trees: Trees,
  ) {}

  /**
   * The folder in the parent to which what lay in the original comes back. In a team nobody comes to
   * see by it what the original hid from them.
   */
  inPlaceOf(original: Folder, parent: Folder): Folder {
    const namesake = this.database
      .prepare<object, Folder>(
        `SELECT * FROM folders WHERE parent = @parent AND name = @name
           AND NOT ${levelsDiffer('folders.id')}`,
      )
      .get({ parent: parent.id, name: original.name, original: original.id });
    return namesake ?? this.add(parent, original);
  }

  private add(parent: Folder, original: Folder): Folder {
    const folder = this.folders.add(parent, this.folders.freeName(parent.id, original.name));
    this.database.prepare('INSERT INTO stand_ins VALUES (?, ?)').run(folder.id, original.id);
    this.database
      .prepare(
        `INSERT OR REPLACE INTO team_levels (folder, member, member_group, level)
         SELECT ?, member, member_group, level FROM team_levels WHERE folder = ?`,
      )
      .run(folder.id, original.id);
    return folder;
  }

  /** None once its user has moved or renamed it: then it is a folder of its own. */
  find(original: Folder, parent: Folder): Folder | undefined {
    return this.database
      .prepare<[number, number, string], Folder>(
        `SELECT folders.* FROM stand_ins JOIN folders ON id = folder
         WHERE original = ? AND parent = ? AND name = ?`,
      )
      .get(original.id, parent.id, original.name);
  }

  /**
   * Brings all that lies in the stand-in into the original beside it, which then gets its name back, unless
   * somebody has renamed it since it was `given` another one.
   */
  *giveWay(standIn: Folder, { key, name }: Folder, given = name): Steps {
    for (;;) {
      // Others may have moved, renamed or deleted either since the last step.
      const from = this.folders.byKey(standIn.key);
      const to = this.folders.byKey(key);
      if (!from || !to || from.parent === null || from.parent !== to.parent) return;
      if (from.name !== standIn.name || this.mustStayApart(from, to)) return;
      const files = this.folders.fileIdsAfter(from.id, 0).map((id) => this.files.byId(id)!);
      for (const file of files) this.files.move(file, to, this.files.freeName(to.id, file.name));
      const [child] = this.folders.childrenAfter(from.id, 0);
      if (child) yield* this.takeIn(child, to);
      else if (files.length === 0) {
        this.database.prepare('DELETE FROM folders WHERE id = ?').run(from.id);
        if (to.name === given && !this.folders.inFolder(from.parent, name)) {
          this.folders.place(to.id, to.parent, name);
        }
        return;
      }
      yield;
    }
  }

  /** What is set up for one of them is not meant for the content of both. */
  private mustStayApart({ id: folder }: Folder, { id: original }: Folder): boolean {
    return (
      this.database
        .prepare(
          `SELECT EXISTS (SELECT 1 FROM uploads WHERE folder = @folder)
           OR EXISTS (SELECT 1 FROM share_items WHERE folder IN (@folder, @original))
           OR EXISTS (SELECT 1 FROM inboxes WHERE folder = @folder)
           OR ${levelsDiffer('@folder')}`,
        )
        .pluck()
        .get({ folder, original }) === 1
    );
  }

  private *takeIn(child: Folder, target: Folder): Steps {
    const original = this.database
      .prepare<[number, number, string], Folder>(
        `SELECT folders.* FROM stand_ins JOIN folders ON id = original
         WHERE folder = ? AND parent = ? AND name = ?`,
      )
      .get(child.id, target.id, child.name);
    const name = this.folders.freeName(target.id, child.name);
    yield* this.trees.move(child, target, name);
    if (original) yield* this.giveWay({ ...child, name }, original);
  }
}
