import type { Database } from './database';

export interface SearchHit {
  kind: 'folder' | 'file';
  id: number;
  /** Number of all hits. */
  total: number;
}

/** Finds folders and files by their names, letter case ignored. */
export class Search {
  constructor(private readonly database: Database) {
    database.function('name_match', { deterministic: true }, nameMatch as never);
  }

  /** Names that equal the keyword come first, then those that begin with it; the newest first. */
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
