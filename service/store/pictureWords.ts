import { Library } from '@base/fileKinds';
import type { Database } from './database';

/** What is seen in a picture, and the keywords that it carries, one a line. */
export type PictureField = 'text' | 'tags';

export interface UnreadPicture {
  sha: string;
  uploader: number;
}

const MOST_TRIES = 3;
const PICTURES_FOR_TIPS = 500;

/** What pictures say, by their contents. Each picture that comes gets its row, still unread. */
export class PictureWords {
  constructor(private readonly database: Database) {}

  /** Accounts take turns: the newest picture of the one that comes next behind the `last`. */
  nextUnread(field: PictureField, isPutOff: boolean, last: number): UnreadPicture | undefined {
    const find = this.database.prepare<[number], UnreadPicture>(
      `SELECT sha, uploader FROM picture_words
       WHERE ${field} IS NULL AND tries ${isPutOff ? '>' : '='} 0 AND uploader > ?
       ORDER BY uploader, id DESC LIMIT 1`,
    );
    return find.get(last) ?? find.get(-1);
  }

  hasUnread(field: PictureField): boolean {
    const find = this.database.prepare(
      `SELECT 1 FROM picture_words WHERE ${field} IS NULL LIMIT 1`,
    );
    return find.get() !== undefined;
  }

  save(field: PictureField, sha: string, words: string): void {
    this.database.prepare(`UPDATE picture_words SET ${field} = ? WHERE sha = ?`).run(words, sha);
  }

  /** After some tries the picture counts as saying nothing. */
  putOff(field: PictureField, sha: string): void {
    this.database
      .prepare(
        `UPDATE picture_words SET tries = tries + 1, ${field} = iif(tries + 1 < ?, NULL, '')
         WHERE sha = ?`,
      )
      .run(MOST_TRIES, sha);
  }

  /** Changes whenever a file comes to any space. */
  latestFile(): number {
    return this.database.prepare('SELECT coalesce(max(id), 0) FROM files').pluck().get() as number;
  }

  /** The tags that the newest pictures of the space carry most often. */
  usualTags(space: number, count: number): string[] {
    const lists = this.database
      .prepare(
        `SELECT tags FROM picture_words JOIN (
           SELECT sha FROM files WHERE space = ? AND library = ${Library.pictures}
             AND recycled IS NULL ORDER BY modified DESC LIMIT ${PICTURES_FOR_TIPS}) USING (sha)
         WHERE tags != ''`,
      )
      .pluck()
      .all(space) as string[];
    const uses = new Map<string, number>();
    for (const tag of lists.flatMap((list) => list.split('\n'))) {
      uses.set(tag, (uses.get(tag) ?? 0) + 1);
    }
    return [...uses.keys()].sort((a, b) => uses.get(b)! - uses.get(a)!).slice(0, count);
  }
}
