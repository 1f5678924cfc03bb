import { Library } from '@base/fileKinds';
import type { Steps } from './commits';
import type { Database } from './database';
import { folded, gramsOf, questionFor, type Field } from './grams';

/** Ids of what may hold a keyword. */
export interface Candidates {
  folders: number[];
  files: number[];
}

interface IndexedFile {
  space: number;
  name: string;
  document: string | null;
  text: string | null;
  tags: string | null;
}

const CANDIDATES_OF_STEP = 500;
const PAGES_OF_STEP = 64;

/** The next ids, as one text: it comes over from the database faster than many rows. */
const nextOf = (table: keyof Candidates, condition = 'TRUE') => `
  SELECT json_group_array(id) FROM (
    SELECT id FROM ${table} INDEXED BY ${table}_of_space
    WHERE space = @space AND recycled IS NULL AND id > @last AND ${condition}
    ORDER BY id LIMIT ${CANDIDATES_OF_STEP})`;
const nextPictures = { files: nextOf('files', `library = ${Library.pictures}`) };
/** What has the field at all. */
const nextWith: Record<Field, Partial<Record<keyof Candidates, string>>> = {
  name: { folders: nextOf('folders'), files: nextOf('files') },
  document: { files: nextOf('files', `library = ${Library.documents}`) },
  text: nextPictures,
  tags: nextPictures,
};

/**
 * Which folders and files may hold a keyword, in their names or in their known words. What has changed since
 * the index was written waits in a table, and may hold any.
 */
export class SearchIndex {
  constructor(private readonly database: Database) {}

  /** Some in each step. Who asks looks whether they do hold it. */
  *candidates(space: number, field: Field, keyword: string): Generator<Candidates> {
    const question = questionFor(space, field, keyword);
    if (!question) return yield* this.allWith(field, space);
    // One number names an item of both kinds.
    const entries = this.database
      .prepare<[string], number>(
        `SELECT rowid FROM search_index(?) WHERE rowid NOT IN (SELECT entry FROM unindexed)
         UNION ALL SELECT entry FROM unindexed`,
      )
      .pluck()
      .iterate(question);
    let some: Candidates = { folders: [], files: [] };
    for (const entry of entries) {
      some[entry % 2 ? 'folders' : 'files'].push(Math.floor(entry / 2));
      if (some.folders.length + some.files.length < CANDIDATES_OF_STEP) continue;
      yield some;
      some = { folders: [], files: [] };
    }
    yield some;
  }

  private *allWith(field: Field, space: number): Generator<Candidates> {
    for (const [table, next] of Object.entries(nextWith[field])) {
      const find = this.database.prepare<object, string>(next).pluck();
      let ids: number[] = [];
      do {
        ids = JSON.parse(find.get({ space, last: ids.at(-1) ?? 0 })!) as number[];
        yield { folders: [], files: [], [table]: ids };
      } while (ids.length === CANDIDATES_OF_STEP);
    }
  }

  /** Takes in what has changed. */
  *update(): Steps {
    const next = this.database.prepare<[], number>('SELECT entry FROM unindexed LIMIT 1').pluck();
    for (let entry = next.get(); entry !== undefined; entry = next.get()) {
      this.database.prepare('DELETE FROM search_index WHERE rowid = ?').run(entry);
      const grams = this.gramsOf(entry);
      if (grams) {
        this.database
          .prepare('INSERT INTO search_index (rowid, grams) VALUES (?, ?)')
          .run(entry, grams);
      }
      this.database.prepare('DELETE FROM unindexed WHERE entry = ?').run(entry);
      yield;
    }
  }

  /** What was deleted stays in the index until its parts are written anew, as one. */
  *purge(): Steps {
    const merge = this.database.prepare<[number]>(
      "INSERT INTO search_index (search_index, rank) VALUES ('merge', ?)",
    );
    const changes = this.database.prepare<[], number>('SELECT total_changes()').pluck();
    for (let pages = -PAGES_OF_STEP; ; pages = PAGES_OF_STEP) {
      const before = changes.get()!;
      merge.run(pages);
      if (changes.get()! - before < 2) return;
      yield;
    }
  }

  private gramsOf(entry: number): string {
    const id = Math.floor(entry / 2);
    if (entry % 2) {
      const folder = this.database
        .prepare<[number], IndexedFile>('SELECT space, name FROM folders WHERE id = ?')
        .get(id);
      return folder ? gramsOfName(folder) : '';
    }
    const file = this.database
      .prepare<[number], IndexedFile>(
        `SELECT space, name, content_texts.text AS document, picture_words.text, tags FROM files
         LEFT JOIN content_texts ON content_texts.sha = files.sha
         LEFT JOIN picture_words ON picture_words.sha = files.sha WHERE files.id = ?`,
      )
      .get(id);
    if (!file) return '';
    const fields = ['document', 'text', 'tags'] as const;
    return [
      gramsOfName(file),
      ...fields.map((field) => gramsOf(file.space, field, file[field] ?? '')),
    ].join(' ');
  }
}

/** As it was written, and as it is compared. */
function gramsOfName({ space, name }: IndexedFile): string {
  const forms = new Set([name, folded(name)]);
  return Array.from(forms, (form) => gramsOf(space, 'name', form)).join(' ');
}
