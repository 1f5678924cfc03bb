import type { Database } from './database';

export interface NewTeamRecord {
  space: number;
  /** 0 for an outsider. */
  uin: number;
  /** The member's name in the team at that time, or the one that an outsider gave. */
  member: string;
  action: string;
  /** `op_type` of the commands. */
  type: number;
  /** Deeds of one batch are one record, as long as none comes long after the one before it. */
  batch: string | undefined;
  path: LoggedFolder[];
  item: LoggedItem;
}

/** A folder as it was at that time. Its key is empty when the folder was gone already. */
export interface LoggedFolder {
  key: string;
  name: string;
  /** Members had levels of their own on it. */
  isOwn: boolean;
}

export interface LoggedItem {
  key: string;
  name: string;
  /** Such as the new name. */
  detail: string;
  isFile: boolean;
  /** As in `LoggedFolder`. */
  isOwn: boolean;
}

/** The folder of some records, with those above it from below the team's top folder on. */
export interface LogPlace {
  id: number;
  path: LoggedFolder[];
}

export interface TeamRecord extends LogPlace {
  uin: number;
  member: string;
  action: string;
  type: number;
  created: number;
  /** Number of its items that the reader may know of. */
  items: number;
}

/** What a reader may know of. Without it: everything. */
export interface LogSight {
  /** Ids of `LogPlace`s. */
  places: number[];
  /** Keys of folders. */
  hidden: string[];
}

export interface LogFilter {
  space: number;
  sight?: LogSight;
  keyword?: string;
  types?: number[];
  /** Milliseconds, the end excluded; 0: without a bound. */
  begin?: number;
  end?: number;
  /** Only records older than the one with this id; 0: all. */
  before?: number;
}

const LONGEST_PAUSE_IN_BATCH = 60 * 60 * 1000;
/** Clients do a long deed in several requests, some of which name no batch. */
const LONGEST_PAUSE_WITHOUT_BATCH = 5000;
/** Whoever writes a document saves it again and again. */
const SAVES_ARE_ONE_WITHIN = 60 * 60 * 1000;

const knownItems = `team_record_items AS item WHERE item.record = team_records.id
  AND (@hidden IS NULL OR item.key NOT IN (SELECT value FROM json_each(@hidden))
    AND (NOT item.is_own OR EXISTS (SELECT 1 FROM folders WHERE folders.key = item.key)))`;
const holdsKeyword = 'instr(folded(item.name), folded(@keyword))';
const matching = `team_records JOIN team_log_places ON team_log_places.id = place
  WHERE team_records.space = @space
  AND (@places IS NULL OR place IN (SELECT value FROM json_each(@places)))
  AND (@types = '[]' OR type IN (SELECT value FROM json_each(@types)))
  AND created >= @begin AND (@end = 0 OR created < @end)
  AND (@before = 0 OR team_records.id < @before)
  AND EXISTS (SELECT 1 FROM ${knownItems}
    AND (@keyword = '' OR instr(folded(member), folded(@keyword)) OR ${holdsKeyword}))`;

/** What members did to the items of their teams. */
export class TeamLog {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  add({ item, path, batch = '', ...deed }: NewTeamRecord): void {
    const now = this.now();
    const place = this.placeOf(deed.space, path);
    const begun = (deed.action === 'replaced' && this.takeEarlierSave(deed, item.key)) || now;
    const pause = batch ? LONGEST_PAUSE_IN_BATCH : LONGEST_PAUSE_WITHOUT_BATCH;
    const running = item.detail
      ? undefined
      : this.database
          .prepare(
            `UPDATE team_records SET modified = @now WHERE id = (
               SELECT max(id) FROM team_records WHERE space = @space AND uin = @uin
                 AND member = @member AND batch = @batch AND place = @place
                 AND type = @type AND action = @action
                 AND modified > @since)
             RETURNING id`,
          )
          .pluck()
          .get({ ...deed, batch, place, now, since: now - pause });
    const record =
      running ??
      this.database
        .prepare(
          `INSERT INTO team_records (space, uin, member, action, type, batch, place, created, modified)
           VALUES (@space, @uin, @member, @action, @type, @batch, @place, @now, @now) RETURNING id`,
        )
        .pluck()
        .get({ ...deed, batch, place, now });
    // What is moved there, back and there again is one item.
    this.database
      .prepare('DELETE FROM team_record_items WHERE key = ? AND record = ?')
      .run(item.key, record);
    this.database
      .prepare(
        `INSERT INTO team_record_items (record, key, name, detail, is_file, is_own, begun)
         VALUES (@record, @key, @name, @detail, @isFile, @isOwn, @begun)`,
      )
      .run({ ...item, record, isFile: Number(item.isFile), isOwn: Number(item.isOwn), begun });
  }

  /**
   * The new save stands for the earlier ones of that hour, with a record as new as it is: ids stay in the order
   * of time, by which clients page. Answers when the first of them was.
   */
  private takeEarlierSave(
    deed: Pick<NewTeamRecord, 'space' | 'uin' | 'member' | 'action'>,
    key: string,
  ): number | undefined {
    const since = this.now() - SAVES_ARE_ONE_WITHIN;
    const earlier = this.database
      .prepare<object, { record: number; begun: number }>(
        `DELETE FROM team_record_items WHERE key = @key AND begun > @since AND record IN (
           SELECT id FROM team_records
           WHERE space = @space AND uin = @uin AND member = @member AND action = @action)
         RETURNING record, begun`,
      )
      .get({ ...deed, key, since });
    if (!earlier) return undefined;
    this.database
      .prepare(
        `DELETE FROM team_records WHERE id = ?
           AND NOT EXISTS (SELECT 1 FROM team_record_items WHERE record = team_records.id)`,
      )
      .run(earlier.record);
    return earlier.begun;
  }

  places(space: number): LogPlace[] {
    return this.database
      .prepare<[number], { id: number; path: string }>(
        'SELECT id, path FROM team_log_places WHERE space = ?',
      )
      .all(space)
      .map(({ id, path }) => ({ id, path: JSON.parse(path) as LoggedFolder[] }));
  }

  /** Newest first. */
  list(filter: LogFilter, start: number, count: number): TeamRecord[] {
    return this.database
      .prepare<object, Omit<TeamRecord, 'path'> & { path: string }>(
        `SELECT team_records.id, uin, member, action, type, created, path,
           (SELECT count(*) FROM ${knownItems}) AS items
         FROM ${matching} ORDER BY team_records.id DESC LIMIT @count OFFSET @start`,
      )
      .all({ ...parametersOf(filter), start, count })
      .map((record) => ({ ...record, path: JSON.parse(record.path) as LoggedFolder[] }));
  }

  count(filter: LogFilter): number {
    return this.database
      .prepare(`SELECT count(*) FROM ${matching}`)
      .pluck()
      .get(parametersOf(filter)) as number;
  }

  /** Those that hold the keyword come first. */
  items(
    record: number,
    { sight, keyword = '' }: Pick<LogFilter, 'sight' | 'keyword'>,
    start: number,
    count: number,
  ): LoggedItem[] {
    return this.database
      .prepare<object, LoggedItem>(
        `SELECT item.key, item.name, item.detail, item.is_file AS isFile, item.is_own AS isOwn
         FROM team_records, ${knownItems} AND team_records.id = @record
         ORDER BY @keyword != '' AND NOT ${holdsKeyword}, item.id LIMIT @count OFFSET @start`,
      )
      .all({ record, keyword, hidden: hiddenIn(sight), start, count });
  }

  private placeOf(space: number, path: LoggedFolder[]): number {
    const place = [space, JSON.stringify(path)];
    return (this.database
      .prepare('SELECT id FROM team_log_places WHERE space = ? AND path = ?')
      .pluck()
      .get(...place) ??
      this.database
        .prepare('INSERT INTO team_log_places (space, path) VALUES (?, ?) RETURNING id')
        .pluck()
        .get(...place)) as number;
  }
}

function parametersOf(filter: LogFilter) {
  const { space, sight, keyword = '', types = [], begin = 0, end = 0, before = 0 } = filter;
  const places = sight ? JSON.stringify(sight.places) : null;
  const hidden = hiddenIn(sight);
  return { space, places, hidden, keyword, types: JSON.stringify(types), begin, end, before };
}

function hiddenIn(sight: LogSight | undefined): string | null {
  return sight ? JSON.stringify(sight.hidden) : null;
}
