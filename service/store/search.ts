import { Library } from '@base/fileKinds';
import type { Steps } from './commits';
import type { Database } from './database';
import { folded, type Field } from './grams';
import { keywordPattern } from './keywordPattern';
import type { PictureField } from './pictureWords';
import { SearchIndex } from './searchIndex';
import { sightParameters, unseen, type Sight } from './sight';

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
const hitsByName = `
  SELECT ${nameQuality}, modified, 1, folders.id, folders.id
  FROM json_each(@folders) CROSS JOIN folders ON folders.id = value
  WHERE ${nameHolds} AND folders.parent IS NOT NULL
  UNION ALL SELECT ${nameQuality}, modified, 0, files.id, folder
  FROM json_each(@files) CROSS JOIN files ON files.id = value WHERE ${nameHolds}`;
const hitsByWords = (field: PictureField) => `
  SELECT 0, modified, 0, files.id, folder
  FROM json_each(@files) CROSS JOIN files ON files.id = value CROSS JOIN picture_words USING (sha)
  WHERE space = @space AND recycled IS NULL AND library = ${Library.pictures} AND ${hasEnding}
    AND holds(${field}, @typed)`;

const MANY = 5000;

/** A place and the folder that decides who may know of the hit. */
type Row = [quality: number, modified: number, isFolder: number, id: number, folder: number];

/** Finds folders and files of a space by their names, and documents and pictures by their words. */
export class Search {
  readonly index: SearchIndex;

  constructor(private readonly database: Database) {
    this.index = new SearchIndex(database);
    database.function('folded', { deterministic: true }, folded as never);
    database.function('holds', { deterministic: true }, keywordTest() as never);
  }

  /**
   * Letter case does not count. Names that equal the keyword come first, then those that begin with
   * it; the newest first. One hit more than asked for tells that there are further ones.
   */
  byName(query: Query): Steps<SearchHit[]> {
    return this.page(this.hits(hitsByName, 'name', folded(query.keyword), query), query);
  }

  /** The newest pictures whose known words hold the keyword; one more, as by name. */
  *byPicture(field: PictureField, query: Query): Steps<SearchHit[]> {
    const hits = this.hits(hitsByWords(field), field, query.keyword, query);
    const page = yield* this.page(hits, query);
    const textOf = this.database
      .prepare<[number], string>(
        `SELECT ${field} FROM picture_words JOIN files USING (sha) WHERE files.id = ?`,
      )
      .pluck();
    return page.map((hit) => ({ ...hit, text: textOf.get(hit.id) }));
  }

  /**
   * The newest documents whose known text holds the keyword; one more, as by name. A long text can take
   * a while.
   */
  *byDocumentText(query: Query): Steps<TextHit[]> {
    const candidates = new Set<number>();
    for (const { files } of this.index.candidates(query.space, 'document', query.keyword)) {
      for (const file of files) candidates.add(file);
      yield;
    }
    // The newest of many are soon met among all documents.
    const areFew = candidates.size < MANY;
    const places = this.database
      .prepare<object, Row>(
        `SELECT 0, modified, 0, files.id, folder
         FROM ${areFew ? 'json_each(@files) CROSS JOIN files ON files.id = value' : 'files'}
         WHERE space = @space AND recycled IS NULL AND library = ${Library.documents}
           AND ${hasEnding} ORDER BY modified DESC, files.id DESC`,
      )
      .raw()
      .iterate({
        ...parametersOf(query),
        files: JSON.stringify(areFew ? Array.from(candidates) : []),
      });
    const textWithKeyword = this.database
      .prepare<[number, string], string>(
        `SELECT text FROM files JOIN content_texts USING (sha)
         WHERE files.id = ? AND holds(text, ?)`,
      )
      .pluck();
    const hidden = this.hiddenFolders(query.sight);
    const hits: TextHit[] = [];
    for (const row of places) {
      const place = placeIn(row);
      const isWanted =
        candidates.has(place.id) && !hidden.has(row[4]) && isBehind(place, query.after);
      const text = isWanted ? textWithKeyword.get(place.id, query.keyword) : undefined;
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
        `SELECT DISTINCT sha, uploader
         FROM unread_documents AS unread CROSS JOIN files ON files.id = unread.file
         WHERE unread.space = ? AND recycled IS NULL`,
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

  /** Contents of which a former version has read only a part, in order. */
  outdatedTexts(count: number, after = ''): string[] {
    return this.database
      .prepare<[string, number], string>(
        'SELECT sha FROM outdated_texts WHERE sha > ? ORDER BY sha LIMIT ?',
      )
      .pluck()
      .all(after, count);
  }

  /** Without a newer text the former one stays. */
  renewText(sha: string, text: string | undefined): void {
    const wasThere = this.database.prepare('DELETE FROM outdated_texts WHERE sha = ?').run(sha);
    if (!text || wasThere.changes === 0) return;
    this.database.prepare('DELETE FROM content_texts WHERE sha = ?').run(sha);
    this.saveText(sha, text);
  }

  /** The hits that may be known, from some candidates in each step. */
  private *hits(
    among: string,
    field: Field,
    keyword: string,
    query: Query,
  ): Generator<HitPlace[], void, void> {
    const parameters = parametersOf(query);
    const hidden = this.hiddenFolders(query.sight);
    // As one text they come over from the database faster than as many rows.
    const find = this.database
      .prepare<object, string>(
        `WITH hits (quality, modified, isFolder, id, folder) AS (${among})
         SELECT json_group_array(json_array(quality, modified, isFolder, id, folder)) FROM hits`,
      )
      .pluck();
    for (const { folders, files } of this.index.candidates(query.space, field, keyword)) {
      const some = { folders: JSON.stringify(folders), files: JSON.stringify(files) };
      const rows = JSON.parse(find.get({ ...parameters, ...some })!) as Row[];
      yield rows.filter((row) => !hidden.has(row[4])).map(placeIn);
    }
  }

  private hiddenFolders(sight: Sight): Set<number> {
    if (sight.hidden.length === 0) return new Set();
    const find = this.database.prepare<object, number>(`${unseen} SELECT id FROM unseen`).pluck();
    return new Set(find.all(sightParameters(sight)));
  }

  private *page(
    hits: Generator<HitPlace[], void, void>,
    { after, count }: Query,
  ): Steps<SearchHit[]> {
    let total = 0;
    let first: HitPlace[] = [];
    for (const some of hits) {
      total += some.length;
      first.push(...some.filter((place) => isBehind(place, after)));
      if (first.length > 2 * count) first = first.sort(inOrder).slice(0, count + 1);
      yield;
    }
    first = first.sort(inOrder).slice(0, count + 1);
    return first.map((place) => ({ ...place, total }));
  }
}

function placeIn([quality, modified, isFolder, id]: Row): HitPlace {
  return { quality, modified, isFolder, id };
}

function inOrder(one: HitPlace, other: HitPlace): number {
  return (
    other.quality - one.quality ||
    other.modified - one.modified ||
    other.isFolder - one.isFolder ||
    other.id - one.id
  );
}

function isBehind(place: HitPlace, after: HitPlace | undefined): boolean {
  return !after || inOrder(place, after) > 0;
}

function parametersOf({ space, keyword, ending }: Query) {
  return {
    space,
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
