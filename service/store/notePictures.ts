import { believedTime } from './believedTime';
import type { Database } from './database';
import { newKey } from './keys';

/** A picture of notes. It is no file of the drive; its content lies among theirs. */
export interface NotePicture {
  id: number;
  /** Whoever knows it may see the picture. */
  key: string;
  size: number;
  /** The digest by which it was announced: SHA-1, or MD5 in the older form. */
  announced: string;
  /** None until the content has arrived. */
  sha: string | null;
  /** Until then it has room in the space of whoever uploads it, without a note that names it. */
  held_until: number | null;
}

/** Its note may still be on its way, or it was cut out to be pasted elsewhere, or to be brought back. */
const KEPT_FOR = 30 * 24 * 60 * 60 * 1000;

/** So long may a picture take to its note until its room is free for others. */
const HELD_FOR = 24 * 60 * 60 * 1000;

const isNamed = 'EXISTS (SELECT 1 FROM named_pictures WHERE picture = note_pictures.id)';
/** What the account's notes would take more, if they named the picture too. */
const newBytes = `
  SELECT total(size) FROM note_pictures WHERE NOT EXISTS (
    SELECT 1 FROM named_pictures JOIN notes ON notes.id = note
    WHERE picture = note_pictures.id AND notes.uin = @uin)`;

/** Of a note's text. To look up as many as fit into the longest one would keep everybody waiting. */
export const MOST_PICTURES = 10_000;

/** A picture's key in its address, whatever the service's own was at that time. */
export const pictureAddress = /\/notepic\/([\da-f]{32})\b/g;

/** The keys of the pictures that a note's text names. Of too many, one more than are allowed. */
export function picturesIn(content: string): string[] {
  const keys = new Set<string>();
  for (const [, key] of content.matchAll(pictureAddress)) {
    keys.add(key);
    if (keys.size > MOST_PICTURES) break;
  }
  return [...keys];
}

/**
 * A picture is there for the notes that name it, whoever has uploaded it. With the last of them it goes: the
 * database sees to that, so it holds wherever a note ends. One that waits for a note has its time.
 */
export class NotePictures {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  /** The same picture of the same user keeps its key. From now on it waits for a note. */
  announce(uin: number, digest: string, size: number): NotePicture {
    return this.database
      .prepare<unknown[], NotePicture>(
        `INSERT INTO note_pictures (key, uin, announced, size, awaited) VALUES (?, ?, ?, ?, ?)
         ON CONFLICT (uin, announced, size) DO UPDATE SET awaited = excluded.awaited RETURNING *`,
      )
      .get(newKey(), uin, digest, size, this.now())!;
  }

  /** From now on nothing else takes the room that it needs. */
  hold({ id }: NotePicture): void {
    this.database
      .prepare('UPDATE note_pictures SET held_until = ? WHERE id = ?')
      .run(this.now() + HELD_FOR, id);
  }

  byKey(key: string): NotePicture | undefined {
    return this.database
      .prepare<[string], NotePicture>('SELECT * FROM note_pictures WHERE key = ?')
      .get(key);
  }

  /** One that a note of the link names. */
  inShare(share: number, id: number): NotePicture | undefined {
    return this.database
      .prepare<[number, number], NotePicture>(
        `SELECT * FROM note_pictures WHERE id = ? AND EXISTS (
           SELECT 1 FROM named_pictures JOIN notes ON notes.id = named_pictures.note
             JOIN share_items ON share_items.note = notes.id
           WHERE picture = note_pictures.id AND share = ? AND clear_time IS NULL)`,
      )
      .get(id, share);
  }

  /** Answers whether the picture is still wanted. */
  setContent(key: string, sha: string): boolean {
    const set = this.database.prepare(
      `UPDATE note_pictures SET sha = ?, held_until = iif(awaited IS NULL, NULL, held_until)
       WHERE key = ?`,
    );
    return set.run(sha, key).changes > 0;
  }

  /** The note's text is this one now. */
  setText(note: number, content: string): void {
    const find = this.database.prepare('SELECT id FROM note_pictures WHERE key = ?').pluck();
    const ids = new Set(picturesIn(content).flatMap((key) => find.get(key) ?? []));
    const before = this.database
      .prepare<[number], number>('SELECT picture FROM named_pictures WHERE note = ?')
      .pluck()
      .all(note);
    for (const id of ids) {
      this.database.prepare('INSERT OR IGNORE INTO named_pictures VALUES (?, ?)').run(note, id);
      this.database
        .prepare(
          `UPDATE note_pictures SET awaited = NULL, held_until = iif(sha IS NULL, held_until, NULL)
           WHERE id = ? AND awaited IS NOT NULL`,
        )
        .run(id);
    }
    for (const id of before.filter((each) => !ids.has(each))) {
      this.database
        .prepare('DELETE FROM named_pictures WHERE note = ? AND picture = ?')
        .run(note, id);
      this.database
        .prepare(`UPDATE note_pictures SET awaited = ? WHERE id = ? AND NOT ${isNamed}`)
        .run(this.now(), id);
    }
  }

  /** What a picture that was announced will take of the account's space, unless it has its room. */
  bytesOf(uin: number, { id, held_until }: NotePicture): number {
    if (held_until !== null && held_until > this.now()) return 0;
    return this.database.prepare(`${newBytes} AND id = @id`).pluck().get({ uin, id }) as number;
  }

  /** The same for those of a text. Its writer's own ones had room when they were uploaded. */
  bytesIn(uin: number, keys: string[]): number {
    return this.database
      .prepare(`${newBytes} AND key IN (SELECT value FROM json_each(@keys)) AND uin IS NOT @uin`)
      .pluck()
      .get({ uin, keys: JSON.stringify(keys) }) as number;
  }

  /** Bytes that the account has uploaded for notes that aren't there. */
  waitingBytes(uin: number): number {
    return this.database
      .prepare(
        `SELECT total(size) FROM note_pictures WHERE uin = ? AND sha IS NOT NULL AND NOT ${isNamed}`,
      )
      .pluck()
      .get(uin) as number;
  }

  /** Runs within the transaction that removes a picture with this content. */
  whenRemoved(tell: (sha: string) => void): void {
    this.database.function('tell_removed_picture', (sha: string) => {
      tell(sha);
      return null;
    });
    this.database.exec(
      `CREATE TEMP TRIGGER picture_removed AFTER DELETE ON main.note_pictures
       WHEN old.sha IS NOT NULL BEGIN SELECT tell_removed_picture(old.sha); END`,
    );
  }

  /** Removes those that have waited for a note in vain. */
  removeForgotten(): void {
    this.database
      .prepare(`DELETE FROM note_pictures WHERE awaited <= ? AND NOT ${isNamed}`)
      .run(believedTime(this.database, this.now()) - KEPT_FOR);
  }

  /** Removes those of the account's that no note names. */
  removeWaiting(uin: number): void {
    this.database.prepare(`DELETE FROM note_pictures WHERE uin = ? AND NOT ${isNamed}`).run(uin);
  }
}
