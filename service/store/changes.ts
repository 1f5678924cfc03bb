import type { Database } from './database';
import { newKey } from './keys';

const driveOf = (uin: string) => `(SELECT id FROM spaces WHERE owner = ${uin} AND kind = 'drive')`;

const withFolder = (folder: string) => `(SELECT space FROM folders WHERE id = ${folder})`;
const withMember = (member: string) => `(SELECT space FROM team_members WHERE id = ${member})`;

const whenShown = 'WHEN OLD.recycled IS NULL OR NEW.recycled IS NULL';

/** All that shows in lists of items and of the recent activity, with the space that each belongs to. */
const followed = [
  // Of what lies in the recycle bin only the entry shows.
  ...['folders', 'files'].flatMap((items) => [
    { table: `${items} WHEN NEW.recycled IS NULL`, change: 'INSERT', space: 'NEW.space' },
    { table: `${items} ${whenShown}`, change: 'UPDATE', space: 'NEW.space' },
    { table: `${items} ${whenShown}`, change: 'UPDATE OF space', space: 'OLD.space' },
    { table: `${items} WHEN OLD.recycled IS NULL`, change: 'DELETE', space: 'OLD.space' },
  ]),
  { table: 'recycle_bin', change: 'INSERT', space: 'NEW.space' },
  {
    table: "recycle_bin WHEN 'kept' IN (OLD.state, NEW.state)",
    change: 'UPDATE OF state',
    space: 'NEW.space',
  },
  // They decide which items a member of a team is shown.
  { table: 'team_levels', change: 'INSERT', space: withFolder('NEW.folder') },
  { table: 'team_levels', change: 'UPDATE', space: withFolder('NEW.folder') },
  { table: 'team_levels', change: 'DELETE', space: withFolder('OLD.folder') },
  { table: 'team_group_members', change: 'INSERT', space: withMember('NEW.member') },
  { table: 'team_group_members', change: 'DELETE', space: withMember('OLD.member') },
  { table: 'team_members', change: 'UPDATE OF level', space: 'NEW.space' },
  { table: 'inboxes', change: 'INSERT', space: withFolder('NEW.folder') },
  { table: 'inboxes', change: 'UPDATE', space: withFolder('NEW.folder') },
  { table: 'activity', change: 'INSERT', space: driveOf('NEW.uin') },
  { table: 'activity', change: 'UPDATE', space: driveOf('NEW.uin') },
  { table: 'shares', change: 'DELETE', space: driveOf('OLD.maker') },
  { table: 'notes', change: 'UPDATE OF clear_time', space: driveOf('NEW.uin') },
];

const readIn = 'SELECT count_found(space) FROM files WHERE sha = NEW.sha';
const notesOf = `SELECT count_found(${driveOf('NEW.uin')})`;

/** What searches find beside that: notes, and the words that were read in documents and pictures. */
const found: [change: string, told: string][] = [
  ['INSERT ON main.notes', notesOf],
  ['UPDATE ON main.notes', notesOf],
  ['INSERT ON main.content_texts', readIn],
  ['UPDATE OF text, tags ON main.picture_words', readIn],
];

/**
 * Tells clients whether anything in a space has changed since they listed it. Counted in memory: a
 * restart counts as a change.
 */
export class Changes {
  private readonly start = newKey().slice(0, 8);
  private readonly changed = new Map<number, number>();
  private readonly found = new Map<number, number>();

  constructor(private readonly database: Database) {}

  /** From now on every change by this connection counts, whatever command it comes from. */
  follow(): void {
    const countBy = (name: string, counts: Map<number, number>) =>
      this.database.function(name, (space: number | null) => {
        if (space !== null) counts.set(space, (counts.get(space) ?? 0) + 1);
        return null;
      });
    countBy('count_change', this.changed);
    countBy('count_found', this.found);
    const listed = followed.map(({ table, change, space }) => [
      `${change} ON main.${table}`,
      `SELECT count_change(${space})`,
    ]);
    for (const [index, [change, told]] of [...listed, ...found].entries()) {
      this.database.exec(`CREATE TEMP TRIGGER counted_${index} AFTER ${change} BEGIN ${told}; END`);
    }
  }

  markOf(space: number): string {
    return `${this.start}.${this.changed.get(space) ?? 0}`;
  }

  /** Another one also when a search would find something else. */
  searchMarkOf(space: number): string {
    return `${this.markOf(space)}.${this.found.get(space) ?? 0}`;
  }
}
