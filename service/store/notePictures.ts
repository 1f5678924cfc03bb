import type { Database } from './database';
import { newKey } from './keys';

/** A picture of a note. It is no file of the drive; its content lies among theirs. */
export interface NotePicture {
  /** Whoever knows it may see the picture. */
  key: string;
  uin: number;
  size: number;
  /** The digest by which it was announced: SHA-1, or MD5 in the older form. */
  announced: string;
  /** None until the content has arrived. */
  sha: string | null;
}

export class NotePictures {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  /** The same picture of the same user keeps its key. */
  announce(uin: number, digest: string, size: number): NotePicture {
    return this.database
      .prepare<unknown[], NotePicture>(
        `INSERT INTO note_pictures (key, uin, announced, size, asked) VALUES (?, ?, ?, ?, ?)
         ON CONFLICT (uin, announced, size) DO UPDATE SET asked = excluded.asked RETURNING *`,
      )
      .get(newKey(), uin, digest, size, this.now())!;
  }

  byKey(key: string): NotePicture | undefined {
    return this.database
      .prepare<[string], NotePicture>('SELECT * FROM note_pictures WHERE key = ?')
      .get(key);
  }

  setContent(key: string, sha: string): void {
    this.database.prepare('UPDATE note_pictures SET sha = ? WHERE key = ?').run(sha, key);
  }

  bytesOf(uin: number): number {
    return this.database
      .prepare('SELECT total(size) FROM note_pictures WHERE uin = ? AND sha IS NOT NULL')
      .pluck()
      .get(uin) as number;
  }

  /** Forgets pictures that were announced `age` milliseconds ago and never came. */
  removeMissing(age: number): void {
    this.database
      .prepare('DELETE FROM note_pictures WHERE sha IS NULL AND asked < ?')
      .run(this.now() - age);
  }
}
