import { createHash } from 'node:crypto';
import { NoteType } from '../notes/noteItems';
import { decodeEntities } from '../notes/wordsOf';
import { believedTime } from './believedTime';
import type { Steps } from './commits';
import type { Database } from './database';
import { folded } from './grams';
import { newKey } from './keys';
import type { NotePictures } from './notePictures';

/** What a writer says of a note. */
export interface NoteFields {
  group_id: number;
  type: number;
  subtype: number;
  title: string;
  summary: string;
  thumb: string;
}

/** A note without its content. */
export interface Note extends NoteFields {
  id: number;
  key: string;
  uin: number;
  md5: string;
  /** Grows with every change. */
  version: number;
  created: number;
  modified: number;
  /** When a note of the recycle bin ends; null outside it. */
  clear_time: number | null;
}

export interface NoteText {
  content: string;
  /** The content without its markup, for the search. */
  words: string;
}

/** Lists of notes stand in descending order of these. */
export type NotePlace = Pick<Note, 'modified' | 'id'>;

const head = `id, key, uin, group_id, type, subtype, title, summary, thumb, md5, version, created,
  modified, clear_time`;
const live = 'uin = @uin AND clear_time IS NULL AND (@group = 0 OR group_id = @group)';
const deleted = 'uin = @uin AND clear_time IS NOT NULL';
/** Only a Markdown note's title is stored with entities. */
const searched = {
  title: `iif(type = ${NoteType.markdown}, decoded(title), title)`,
  words: 'words',
};

const textBytes = 'octet_length(title) + octet_length(summary) + octet_length(content)';
const picturesOf = (notes: string) =>
  `SELECT picture FROM notes JOIN named_pictures ON note = notes.id WHERE ${notes}`;

/** Where a method takes a group, 0 means all of them. */
export class Notes {
  constructor(
    private readonly database: Database,
    private readonly pictures: NotePictures,
    private readonly now: () => number,
  ) {
    database.function('decoded', { deterministic: true }, decodeEntities as never);
  }

  byId(id: number): Note | undefined {
    return this.select('id = @id', { id })[0];
  }

  /** Also one that lies in the recycle bin. */
  byKey(uin: number, key = ''): Note | undefined {
    return this.select('key = @key AND uin = @uin', { key, uin })[0];
  }

  contentOf({ id }: Note): string {
    return this.read(id, 'content') as string;
  }

  /** Whether that is the note's content, which isn't read for it. */
  holds({ md5 }: Note, content: string): boolean {
    return md5 === md5Of(content);
  }

  wordsOf(id: number): string {
    return this.read(id, 'words') as string;
  }

  /** In bytes; a long text isn't read for it. */
  lengthOf({ id }: Note): number {
    return this.read(id, 'octet_length(content)') as number;
  }

  /** Ids, the last changed first. */
  list(uin: number, group: number): number[] {
    return this.ids(`${live} ORDER BY modified DESC, id DESC`, { uin, group });
  }

  count(uin: number, group: number): number {
    return this.countWhere(live, { uin, group });
  }

  /** Ids, the last deleted first. */
  listDeleted(uin: number): number[] {
    return this.ids(`${deleted} ORDER BY clear_time DESC, id DESC`, { uin });
  }

  /** Those that take the most room with their pictures. */
  largest(uin: number, count: number): (Note & { bytes: number })[] {
    return this.database
      .prepare<object, Note & { bytes: number }>(
        `SELECT ${head}, ${textBytes} + (
           SELECT coalesce(sum(size), 0) FROM named_pictures
             JOIN note_pictures ON note_pictures.id = picture
           WHERE note = notes.id AND sha IS NOT NULL) AS bytes
         FROM notes WHERE ${live} ORDER BY bytes DESC, id DESC LIMIT @count`,
      )
      .all({ uin, group: 0, count });
  }

  /** What clearing the deleted ones would free, and when the last of them ends. */
  deletedOnes(uin: number): { bytes: number; latest: number } {
    return this.database
      .prepare<object, { bytes: number; latest: number }>(
        `SELECT coalesce(max(clear_time), 0) AS latest, coalesce(sum(${textBytes}), 0) + (
           SELECT coalesce(sum(size), 0) FROM note_pictures WHERE sha IS NOT NULL
             AND id IN (${picturesOf(deleted)}) AND id NOT IN (${picturesOf(live)})) AS bytes
         FROM notes WHERE ${deleted}`,
      )
      .get({ uin, group: 0 })!;
  }

  /** The ids of those of a share link that are not deleted. */
  ofShare(share: number): number[] {
    const shared = 'SELECT note FROM share_items WHERE share = @share';
    return this.ids(`id IN (${shared}) AND clear_time IS NULL ORDER BY id`, { share });
  }

  /** The latest notes that hold the keyword in that column, whatever the case of its letters. */
  *search(
    uin: number,
    column: 'title' | 'words',
    keyword: string,
    count: number,
    after: NotePlace = { modified: Infinity, id: 0 },
  ): Steps<Note[]> {
    const isHit = this.database
      .prepare(`SELECT instr(folded(${searched[column]}), ?) FROM notes WHERE id = ?`)
      .pluck();
    const wanted = folded(keyword);
    const hits: Note[] = [];
    const behind = `${live} AND (modified, id) < (@modified, @id) ORDER BY modified DESC, id DESC`;
    for (const id of this.ids(behind, { uin, group: 0, ...after })) {
      if (isHit.get(wanted, id)) hits.push(this.byId(id)!);
      if (hits.length === count) break;
      yield;
    }
    return hits;
  }

  /** Under the key that the writer chose, unless that is taken. */
  add(uin: number, fields: NoteFields, text: NoteText, wanted = ''): Note {
    const isFree =
      /^[0-9a-f]{32}$/.test(wanted) && this.countWhere('key = @wanted', { wanted }) === 0;
    const key = isFree ? wanted : newKey();
    const note = this.database
      .prepare<object, Note>(
        `INSERT INTO notes (key, uin, group_id, type, subtype, title, summary, thumb, md5, version,
           created, modified, words, content)
         VALUES (@key, @uin, @group_id, @type, @subtype, @title, @summary, @thumb, @md5, @now,
           @now, @now, @words, @content) RETURNING ${head}`,
      )
      .get({ ...fields, ...text, key, uin, md5: md5Of(text.content), now: this.now() })!;
    this.pictures.setText(note.id, text.content);
    return note;
  }

  /** Without a text it keeps its own. */
  change({ id }: Note, fields: NoteFields, text?: NoteText): Note {
    if (text) this.pictures.setText(id, text.content);
    const withText = text ? ', md5 = @md5, words = @words, content = @content' : '';
    return this.database
      .prepare<object, Note>(
        `UPDATE notes SET group_id = @group_id, type = @type, subtype = @subtype, title = @title,
           summary = @summary, thumb = @thumb, version = max(version + 1, @now), modified = @now
           ${withText}
         WHERE id = @id RETURNING ${head}`,
      )
      .get({ ...fields, ...(text && { ...text, md5: md5Of(text.content) }), id, now: this.now() })!;
  }

  touch(note: Note): void {
    this.set(note, 'modified', this.now());
  }

  move(note: Note, group: number): void {
    this.set(note, 'group_id', group);
  }

  recycle(note: Note, keptFor: number): void {
    this.set(note, 'clear_time', this.now() + keptFor);
  }

  restore(note: Note): void {
    this.set(note, 'clear_time', null);
  }

  clear({ id }: Note): void {
    this.database.prepare('DELETE FROM notes WHERE id = ?').run(id);
  }

  clearAll(uin: number): void {
    this.database.prepare('DELETE FROM notes WHERE uin = ?').run(uin);
  }

  /** Those that would end until then. */
  clearDeleted(uin: number, until: number): void {
    this.database.prepare('DELETE FROM notes WHERE uin = ? AND clear_time <= ?').run(uin, until);
  }

  clearEnded(): void {
    const time = believedTime(this.database, this.now());
    this.database.prepare('DELETE FROM notes WHERE clear_time <= ?').run(time);
  }

  private read(id: number, column: string): unknown {
    return this.database.prepare(`SELECT ${column} FROM notes WHERE id = ?`).pluck().get(id);
  }

  private select(condition: string, values: object): Note[] {
    return this.database
      .prepare<object, Note>(`SELECT ${head} FROM notes WHERE ${condition}`)
      .all(values);
  }

  private ids(condition: string, values: object): number[] {
    const query = this.database.prepare(`SELECT id FROM notes WHERE ${condition}`);
    return query.pluck().all(values) as number[];
  }

  private countWhere(condition: string, values: object): number {
    const query = this.database.prepare(`SELECT count(*) FROM notes WHERE ${condition}`);
    return query.pluck().get(values) as number;
  }

  private set({ id }: Note, column: 'modified' | 'group_id' | 'clear_time', value: number | null) {
    this.database.prepare(`UPDATE notes SET ${column} = ? WHERE id = ?`).run(value, id);
  }
}

function md5Of(content: string): string {
  return createHash('md5').update(content).digest('hex');
}
