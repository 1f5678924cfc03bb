import type { Database } from './database';
import { newKey } from './keys';

/** A file as it was or as it has become, or a folder whose files have another place now. */
export type LibraryChange =
  | { file: string; name: string; library: number }
  | { folder: number; name?: undefined; library?: undefined };

const allOf = (condition: string) =>
  `SELECT change_file(space, key, name, library) FROM files WHERE ${condition}`;
const row = (state: string) =>
  `SELECT change_file(${state}.space, ${state}.key, ${state}.name, ${state}.library)`;
const folder = (id: string) => `SELECT change_folder(space, id) FROM folders WHERE id = ${id}`;

/** All that shows in the lists of libraries. */
const followed: [change: string, told: string][] = [
  ['INSERT ON main.files', row('NEW')],
  ['UPDATE ON main.files', `${row('OLD')}; ${row('NEW')}`],
  // What is freed from the recycle bin has left the lists before.
  ['DELETE ON main.files WHEN OLD.recycled IS NULL', row('OLD')],
  ['UPDATE OF md5 ON main.contents', allOf('sha = NEW.sha')],
  ['INSERT ON main.inbox_senders', allOf('id = NEW.file')],
  ['UPDATE OF name, parent ON main.folders', folder('NEW.id')],
  ['INSERT ON main.inboxes', folder('NEW.folder')],
  ['DELETE ON main.inboxes', folder('OLD.folder')],
];

/** More take as long as a whole list. */
const MOST_CHANGES = 5000;
/** Their memory is bounded: those that were not asked for longest give way. */
const MOST_SPACES = 300;

interface Log {
  name: string;
  /** So many changes are forgotten already. */
  dropped: number;
  changes: LibraryChange[];
}

/**
 * Tells clients what has changed in a library since they listed it. Kept in memory, for the spaces of which
 * somebody has asked: after a restart they list it anew.
 */
export class LibraryChanges {
  private readonly logs = new Map<number, Log>();

  constructor(private readonly database: Database) {}

  /** From now on every change by this connection counts, whatever command it comes from. */
  follow(): void {
    const note = (space: number, change: LibraryChange) => {
      const log = this.logs.get(space);
      if (!log) return null;
      log.changes.push(change);
      if (log.changes.length > 2 * MOST_CHANGES) {
        log.dropped += log.changes.splice(0, MOST_CHANGES).length;
      }
      return null;
    };
    const changeFile = (space: number, file: string, name: string, library: number) =>
      note(space, { file, name, library });
    const changeFolder = (space: number, folder: number) => note(space, { folder });
    this.database.function('change_file', changeFile as never);
    this.database.function('change_folder', changeFolder as never);
    for (const [index, [change, told]] of followed.entries()) {
      this.database.exec(
        `CREATE TEMP TRIGGER library_changed_${index} AFTER ${change} BEGIN ${told}; END`,
      );
    }
  }

  markOf(space: number): string {
    const log = this.logs.get(space) ?? { name: newKey().slice(0, 8), dropped: 0, changes: [] };
    this.logs.delete(space);
    this.logs.set(space, log);
    if (this.logs.size > MOST_SPACES) this.logs.delete(this.logs.keys().next().value!);
    return `${log.name}.${log.dropped + log.changes.length}`;
  }

  /** Nothing where that isn't known any more, or is too much. */
  since(mark: string, space: number, library: number): LibraryChange[] | undefined {
    const log = this.logs.get(space);
    const [name, count] = mark.split('.');
    if (!log || name !== log.name || !(Number(count) >= log.dropped)) return undefined;
    const changes = log.changes
      .slice(Number(count) - log.dropped)
      .filter((change) => change.library === undefined || change.library === library);
    return changes.length > MOST_CHANGES ? undefined : changes;
  }
}
