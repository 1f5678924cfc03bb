import type { Steps } from './commits';
import type { Database } from './database';
import { keywordPattern } from './keywordPattern';
import { Library } from './libraries';
import type { PictureField } from './pictureWords';
import { isSeen, sightParameters, unseen, type Sight } from './sight';

/** Hits stand in descending order of these. */
export interface HitPlace {
  quality: number;
  modified: number;
  isFolder: number;
  id: number;
}

export interface SearchHit extends HitPlace {
  /** Number of all hits. */
  total: number;
  /** The text that holds the keyword, where that is not the name. */
  text?: string;
}

export type TextHit = Omit<SearchHit, 'total'>;

export interface Query {
  space: number;
  keyword: string;
  /** Only names with this ending, unless it is empty. */
  ending: string;
  after?: HitPlace;
  count: number;
  sight: Sight;
}

/** The database compares plain names by itself, many times faster than they are folded. */
const isOdd = `octet_length(name) > length(name) AND name GLOB '*[^ -~\u4e00-\u9fff]*'`;
const hasEnding = `(@ending = '' OR folded(name) LIKE @ending ESCAPE '!')`;
const nameHolds = `space = @space AND recycled IS NULL AND ${hasEnding}
  AND (name LIKE @inName ESCAPE '!' OR ${isOdd} AND instr(folded(name), @keyword))`;
const nameQuality = `iif(name LIKE @start ESCAPE '!', 1 + (length(name) = length(@keyword)), 0)`;
const hitsByName = (query: Query) => `
  SELECT ${nameQuality} AS quality, modified, 1 AS isFolder, id FROM folders
  WHERE ${nameHolds} AND parent IS NOT NULL ${isSeen(query.sight, 'id')}
  UNION ALL SELECT ${nameQuality}, modified, 0, id FROM files
  WHERE ${nameHolds} ${isSeen(query.sight, 'folder')}`;
const beforeAll: HitPlace = { quality: 9, modified: 0, isFolder: 0, id: 0 };

/** Finds folders and files of a space by their names, and documents and pictures by their words. */
export class Search {
  constructor(private readonly database: Database) {
    database.function('folded', { deterministic: true }, folded as never);
    database.function('holds', { deterministic: true }, keywordTest() as never);
  }

  /**
   * Letter case does not count. Names that equal the keyword come first, then those that begin with
   * it; the newest first. One hit more than asked for tells that there are further ones.
   */
  byName(query: Query): SearchHit[] {
    return this.page(hitsByName(query), query);
  }

  /** The newest pictures whose known words hold the keyword; one more, as by name. */
  byPicture(field: PictureField, query: Query): SearchHit[] {
    const hits = `SELECT 0 AS quality, modified, 0 AS isFolder, files.id, ${field} AS text
      FROM files JOIN picture_words USING (sha)
      WHERE space = @space AND recycled IS NULL AND library = ${Library.pictures}
        AND ${field} != '' AND holds(${field}, @typed) AND ${hasEnding}
        ${isSeen(query.sight, 'folder')}`;
    return this.page(hits, query);
  }

  /**
   * The newest documents whose known text holds the keyword; one more, as by name. A long text can take
   * a while.
   */
  *byDocumentText(query: Query): Steps<TextHit[]> {
    const documents = this.database
      .prepare<unknown[], HitPlace & { sha: string }>(
        `${unseen} SELECT 0 AS quality, modified, 0 AS isFolder, files.id, sha
         FROM files JOIN content_texts USING (sha)
         WHERE space = @space AND recycled IS NULL AND library = ${Library.documents}
           AND ${hasEnding} ${isSeen(query.sight, 'folder')}
           AND (0, modified, 0, files.id) < (@quality, @modified, @isFolder, @id)
         ORDER BY modified DESC, files.id DESC`,
      )
      .all(parametersOf(query));
    const textWithKeyword = this.database
      .prepare<[string, string], string>(
        'SELECT text FROM content_texts WHERE sha = ? AND holds(text, ?)',
      )
      .pluck();
    const hits: TextHit[] = [];
    for (const { sha, ...place } of documents) {
      const text = textWithKeyword.get(sha, query.keyword);
      if (text !== undefined) hits.push({ ...place, text });
      if (hits.length > query.count) break;
      yield;
    }
    return hits;
  }

  /** Documents of the space whose text is not known yet, each content once for each who brought it. */
  unreadDocuments(space: number): { sha: string; uploader: number }[] {
    return this.database
      .prepare<[number], { sha: string; uploader: number }>(
        `SELECT DISTINCT sha, uploader FROM files
         WHERE space = ? AND recycled IS NULL AND library = ${Library.documents}
           AND sha NOT IN (SELECT sha FROM content_texts)`,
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

  private page(hits: string, query: Query): SearchHit[] {
    return this.database
      .prepare<unknown[], SearchHit>(
        `${unseen}, hits AS MATERIALIZED (${hits})
         SELECT *, (SELECT count(*) FROM hits) AS total FROM hits
         WHERE (quality, modified, isFolder, id) < (@quality, @modified, @isFolder, @id)
         ORDER BY quality DESC, modified DESC, isFolder DESC, id DESC LIMIT @count + 1`,
      )
      .all(parametersOf(query));
  }
}

function parametersOf({ space, keyword, ending, after = beforeAll, count, sight }: Query) {
  return {
    ...after,
    space,
    count,
    ...sightParameters(sight),
    keyword: folded(keyword),
    inName: `%${literal(folded(keyword))}%`,
    start: `${literal(keyword)}%`,
    typed: keyword,
    ending: ending && `%.${literal(folded(ending))}`,
  };
}

/** One keyword is asked about many texts in a row. */
function keywordTest(): (text: string | null, keyword: string) => number {
  let last = { keyword: '', pattern: keywordPattern('') };
  return (text, keyword) => {
    if (keyword !== last.keyword) last = { keyword, pattern: keywordPattern(keyword) };
    return Number(last.pattern.test(text ?? ''));
  };
}

function literal(text: string): string {
  return text.replace(/[!%_]/g, '!$&');
}

function folded(text: string): string {
  return text.normalize('NFKC').toLowerCase();
}
