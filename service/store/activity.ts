import { Library } from '@base/fileKinds';
import type { Database } from './database';
import { newKey } from './keys';

/** What was done; also `feed_type` of the commands. */
export const ActivityAction = {
  uploaded: 1,
  made: 2,
  renamed: 3,
  saved: 4,
  viewed: 5,
  played: 6,
  shared: 7,
  written: 8,
} as const;

/** The id of one of these. */
export type ActivityItem = Partial<Record<'folder' | 'file' | 'share' | 'note', number>>;

/** One action of one batch and day, over items of one kind. */
export interface ActivityEntry {
  id: number;
  day: number;
  action: number;
  created: number;
  modified: number;
  folders: number;
  files: number;
  pictures: number;
  videos: number;
  notes: number;
  /** Position of its last item. */
  last: number;
}

export interface ActivityDetail {
  position: number;
  folder: number | null;
  file: number | null;
  share: number | null;
  note: number | null;
}

/** Of an entry's items, by their positions: new ones come last. */
export interface ActivitySection {
  after: number;
  until: number;
}

/** Position in a day's entries, newest first. */
export interface ActivityPosition {
  modified: number;
  id: number;
}

const LONGEST_PAUSE_IN_RUN = 60_000;
const UPLOADED_FOLDER = 'uploaded ';

const liveItems = `activity_items
  LEFT JOIN folders ON folders.id = activity_items.folder
  LEFT JOIN files ON files.id = activity_items.file
  LEFT JOIN notes ON notes.id = activity_items.note
  WHERE activity_items.activity = activity.id
    AND (folders.recycled IS NULL AND folders.id IS NOT NULL
      OR files.recycled IS NULL AND files.id IS NOT NULL
      OR activity_items.share IS NOT NULL
      OR notes.clear_time IS NULL AND notes.id IS NOT NULL)`;

/** What users did lately in their own drives. Entries whose items are all deleted stay out of sight. */
export class Activity {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  /** Actions with the same `batch` on one day are one entry for each kind of item. */
  add(uin: number, action: number, item: ActivityItem, batch?: string): void {
    const now = this.now();
    const kind = this.kindOf(item);
    const isLoose = !batch && action === ActivityAction.uploaded;
    if (isLoose && kind === 'file' && this.isToldByFolder(uin, item.file!, now)) return;
    const joinsRun = isLoose && kind === 'media';
    // Whoever writes a document saves it again and again.
    const single = isLoose && kind === 'file' ? `upload ${item.file}` : newKey();
    const key = joinsRun ? this.runOfMedia(uin, now) : `${kind} ${batch ?? single}`;
    const entry = this.database
      .prepare(
        `INSERT INTO activity (uin, day, action, batch, created, modified)
         VALUES (@uin, @day, @action, @batch, @now, @now)
         ON CONFLICT DO UPDATE SET modified = excluded.modified, hidden = 0 RETURNING id`,
      )
      .pluck()
      .get({ uin, day: startOfDay(now), action, batch: key, now }) as number;
    const { folder = null, file = null, share = null, note = null } = item;
    // With the "+" the item's own index is used; by the entry's, each file of a batch would look
    // at all before it.
    this.database
      .prepare(
        `INSERT INTO activity_items (activity, position, folder, file, share, note)
         SELECT @entry,
           coalesce((SELECT max(position) FROM activity_items WHERE activity = @entry), 0) + 1,
           @folder, @file, @share, @note
         WHERE NOT EXISTS (SELECT 1 FROM activity_items
           WHERE +activity = @entry AND (folder = @folder OR file = @file OR note = @note))`,
      )
      .run({ entry, folder, file, share, note });
  }

  /** It tells of the documents that come in it, too. Each with a line of its own, they would bury the day. */
  addUploadedFolder(uin: number, folder: number): void {
    this.add(uin, ActivityAction.made, { folder }, `${UPLOADED_FOLDER}${newKey()}`);
  }

  /** The newest day before `day` that has something to show. */
  dayBefore(uin: number, day: number): number | undefined {
    return this.database
      .prepare<[number, number]>(
        `SELECT day FROM activity WHERE uin = ? AND day < ? AND hidden = 0
           AND EXISTS (SELECT 1 FROM ${liveItems})
         ORDER BY day DESC LIMIT 1`,
      )
      .pluck()
      .get(uin, day) as number | undefined;
  }

  /** A day's entries after the position, newest first. */
  list(uin: number, day: number, after: ActivityPosition, count: number): ActivityEntry[] {
    return this.database
      .prepare<unknown[], ActivityEntry>(
        `SELECT id, day, action, created, modified,
           (SELECT count(folders.id) FROM ${liveItems}) AS folders,
           (SELECT count(files.id) FROM ${liveItems}) AS files,
           (SELECT count(notes.id) FROM ${liveItems}) AS notes,
           (SELECT count(files.id) FROM ${liveItems} AND files.library = ${Library.pictures})
             AS pictures,
           (SELECT count(files.id) FROM ${liveItems} AND files.library = ${Library.videos}) AS videos,
           (SELECT max(position) FROM activity_items WHERE activity = activity.id) AS last
         FROM activity
         WHERE uin = ? AND day = ? AND (modified, id) < (?, ?) AND hidden = 0
           AND EXISTS (SELECT 1 FROM ${liveItems})
         ORDER BY modified DESC, id DESC LIMIT ?`,
      )
      .all(uin, day, after.modified, after.id, count);
  }

  belongsTo(entry: number, uin: number): boolean {
    return Boolean(
      this.database.prepare('SELECT 1 FROM activity WHERE id = ? AND uin = ?').get(entry, uin),
    );
  }

  /** The entry's items between two positions that still lie in the drive. */
  items(entry: number, { after, until }: ActivitySection, count: number): ActivityDetail[] {
    return this.database
      .prepare<[number, number, number, number], ActivityDetail>(
        `SELECT position, activity_items.folder, activity_items.file, activity_items.share,
           activity_items.note
         FROM activity JOIN ${liveItems} AND activity.id = ?
           AND position > ? AND position <= ?
         ORDER BY position LIMIT ?`,
      )
      .all(entry, after, until, count);
  }

  hide(uin: number, entries: number[]): void {
    const hide = this.database.prepare('UPDATE activity SET hidden = 1 WHERE id = ? AND uin = ?');
    for (const entry of entries) hide.run(entry, uin);
  }

  /** Uploads to a drive name no batch. Pictures and videos that follow each other closely are one. */
  private runOfMedia(uin: number, now: number): string {
    const running = this.database
      .prepare(
        `SELECT batch FROM activity INDEXED BY activity_by_time
         WHERE uin = ? AND day = ? AND modified > ? AND hidden = 0 AND batch LIKE 'run %'
         ORDER BY modified DESC LIMIT 1`,
      )
      .pluck()
      .get(uin, startOfDay(now), now - LONGEST_PAUSE_IN_RUN) as string | undefined;
    return running ?? `run ${newKey()}`;
  }

  /** While the upload goes on. What is put there later has a line of its own. */
  private isToldByFolder(uin: number, file: number, now: number): boolean {
    const { changes } = this.database
      .prepare(
        `WITH RECURSIVE above(folder) AS (
           SELECT folder FROM files WHERE id = @file
           UNION ALL SELECT folders.parent FROM above JOIN folders ON folders.id = above.folder)
         UPDATE activity SET modified = @now WHERE id = (
           SELECT activity.id FROM above
             JOIN activity_items USING (folder) JOIN activity ON activity.id = activity_items.activity
           WHERE uin = @uin AND modified > @since AND batch LIKE 'folder ${UPLOADED_FOLDER}%' LIMIT 1)`,
      )
      .run({ uin, file, now, since: now - LONGEST_PAUSE_IN_RUN });
    return changes > 0;
  }

  /** Pictures and videos are counted and shown together, and no other file among them. */
  private kindOf({ file, note }: ActivityItem): string {
    if (note !== undefined) return 'note';
    if (file === undefined) return 'folder';
    const library = this.database
      .prepare('SELECT library FROM files WHERE id = ?')
      .pluck()
      .get(file);
    return library === Library.pictures || library === Library.videos ? 'media' : 'file';
  }
}

export function startOfDay(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0);
}
