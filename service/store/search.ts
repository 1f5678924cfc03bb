import type { Database } from './database';
import { Library } from './libraries';

export interface SearchHit {
  kind: 'folder' | 'file';
  id: number;
  /** Number of all hits. */
  total: number;
}

export interface TextHit {
  id: number;
  text: string;
}

/** Finds folders and files of a space by their names and documents by their words. */
export class Search {
  constructor(private readonly database: Database) {
    database.function('name_match', { deterministic: true }, nameMatch as never);
  }

  /**
   * Letter case does not count. Names that equal the keyword come first, then those that begin with
   * it; the newest first.
   */
  byName(
    space: number,
    keyword: string,
    ending: string,
    start: number,
    count: number,
  ): SearchHit[] {
    return this.database
      .prepare<unknown[], SearchHit>(
        `WITH hits AS (
           SELECT 'folder' AS kind, id, modified, name_match(name, @keyword, @ending) AS quality
           FROM folders WHERE space = @space AND recycled IS NULL AND parent IS NOT NULL
           UNION ALL
           SELECT 'file', id, modified, name_match(name, @keyword, @ending)
           FROM files WHERE space = @space AND recycled IS NULL)
         SELECT kind, id, count(*) OVER () AS total FROM hits WHERE quality > 0
         ORDER BY quality DESC, modified DESC, kind, id LIMIT @count OFFSET @start`,
      )
      .all({ space, keyword: folded(keyword), ending: folded(ending), start, count });
  }

  /** The newest documents whose known text holds the keyword. */
  byText(space: number, keyword: string, ending: string, count: number): TextHit[] {
    return this.database
      .prepare<unknown[], TextHit>(
        `SELECT files.id, text FROM files JOIN content_texts ON content_texts.sha = files.sha
         WHERE space = @space AND recycled IS NULL AND library = ${Library.documents}
           AND text LIKE @pattern ESCAPE '!' AND name_match(name, '', @ending) > 0
         ORDER BY modified DESC, files.id DESC LIMIT @count`,
      )
      .all({
        space,
        pattern: `%${keyword.replace(/[!%_]/g, '!$&')}%`,
        ending: folded(ending),
        count,
      });
  }

  /** Documents of the space whose text is not known yet, each content once. */
  unreadDocuments(space: number): { sha: string; name: string }[] {
    return this.database
      .prepare<[number], { sha: string; name: string }>(
        `SELECT sha, min(name) AS name FROM files
         WHERE space = ? AND recycled IS NULL AND library = ${Library.documents}
           AND sha NOT IN (SELECT sha FROM content_texts)
         GROUP BY sha`,
      )
      .all(space);
  }

  /** Keeps a document's text. Its files may have gone while it was read. */
  saveText(sha: string, text: string): void {
    this.database
      .prepare(
        `INSERT INTO content_texts (sha, text) SELECT sha, ? FROM files WHERE sha = ? LIMIT 1
         ON CONFLICT DO NOTHING`,
      )
      .run(text, sha);
  }
}

function nameMatch(name: string, keyword: string, ending: string): number {
  const text = folded(name);
  if (ending && !text.endsWith(`.${ending}`)) return 0;
  if (text === keyword) return 3;
  if (text.startsWith(keyword)) return 2;
  return text.includes(keyword) ? 1 : 0;
}

function folded(text: string): string {
  return text.normalize('NFKC').toLowerCase();
}
