/*
 * Checks how works are grouped into commits, against a real database file in a temporary folder.
 * One connection writes through the commits, while a second one reads and so sees only what has
 * been committed. The clock is a variable that a test moves by hand.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite, { type Database } from 'better-sqlite3';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Commits } from './commits';

let folder: string;
let database: Database;
let reader: Database;
let commits: Commits;
let time: number;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'drive-commits-'));
  database = new Sqlite(join(folder, 'test.db'));
  // The deferred reference is checked only at the commit, so a work can succeed by itself and
  // still make the whole commit fail.
  database.exec(`PRAGMA journal_mode = WAL;
    CREATE TABLE words (word TEXT PRIMARY KEY, after REFERENCES words DEFERRABLE INITIALLY DEFERRED)`);
  reader = new Sqlite(database.name);
  commits = new Commits(database);
  time = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => time);
});
afterEach(() => {
  vi.restoreAllMocks();
  reader.close();
  database.close();
  rmSync(folder, { recursive: true });
});

const add = (word: string, after: string | null = null) =>
  database.prepare('INSERT INTO words VALUES (?, ?)').run(word, after);
const committed = () => reader.prepare('SELECT word FROM words').pluck().all();

it('commits the works of one turn together, without the one that failed, and answers after', async () => {
  // The second work fails on the duplicate 'a' and loses its 'b' too. The third reads before the
  // commit and finds nothing.
  const results = await Promise.allSettled([
    commits.run(() => add('a')).then(committed),
    commits.run(() => [add('b'), add('a')]),
    commits.run(() => add('c') && committed()),
  ]);
  expect(results).toMatchObject([{ value: ['a', 'c'] }, { status: 'rejected' }, { value: [] }]);
});

it('tells all works of a commit that it failed, and goes on', async () => {
  const works = [commits.run(() => add('a')), commits.run(() => add('b', 'nothing'))];
  const results = await Promise.allSettled(works);
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  await commits.run(() => add('c'));
  expect(committed()).toEqual(['c']);
});

it('lets a new work pass the long ones', async () => {
  let steps = 0;
  let passing: Promise<number> | undefined;
  function* long() {
    for (let step = 0; step < 10; step += 1) {
      time += 1000;
      steps += 1;
      // Queued after ten of thirty steps: the answer 10 shows that no further step ran before it.
      if (steps === 10) passing = commits.run(() => steps);
      yield;
    }
  }
  await Promise.all([long(), long(), long()].map((work) => commits.inSlices(work)));
  expect(await passing).toBe(10);
});
