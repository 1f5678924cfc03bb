import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { claimFolder } from '../claimFolder';
import { openDatabase } from './database';
import { Store } from './index';
import { LibraryFiles } from './libraryFiles';
import { migrate } from './migrations';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'drive-database-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

it('opens what it made before without changing it', () => {
  const path = join(folder, 'new', 'drive.db');
  const first = openDatabase(path);
  const form = first.prepare('SELECT sql FROM sqlite_schema').all();
  first.close();
  const second = openDatabase(path);
  expect(second.prepare('SELECT sql FROM sqlite_schema').all()).toEqual(form);
  second.close();
});

it('brings an older database up to date and keeps what is in it', () => {
  const path = join(folder, 'drive.db');
  const old = new Sqlite(path);
  migrate(old, 1);
  old.pragma('foreign_keys = OFF');
  old.exec(`
    INSERT INTO contents VALUES ('a', 1, 'b');
    INSERT INTO spaces (id, kind, owner, root_key) VALUES (1, 'drive', 1, 'root');
    INSERT INTO picture_groups (space, number, name) VALUES (1, 7, 'Holiday')`);
  old.close();
  const updated = openDatabase(path);
  const former = new Sqlite(`${path}.former`);
  expect(former.pragma('user_version', { simple: true })).toBe(1);
  former.close();
  updated.exec("INSERT INTO content_texts VALUES ('a', 'text')");
  expect(updated.prepare('SELECT * FROM contents').all()).toEqual([
    { sha: 'a', size: 1, md5: 'b' },
  ]);
  expect(new LibraryFiles(updated).addPictureGroup(1, 'Work')).toBe(8);
  updated.close();
});

it('changes no form under a running service', () => {
  const path = join(folder, 'drive.db');
  const old = new Sqlite(path);
  migrate(old, 1);
  const running = claimFolder(folder);
  expect(() => Store.open(path)).toThrow('another service runs');
  expect(old.pragma('user_version', { simple: true })).toBe(1);
  running.close();
  old.close();
  Store.open(path).close();
});

it('leaves a database alone that a newer service wrote', () => {
  const path = join(folder, 'drive.db');
  const newer = new Sqlite(path);
  newer.pragma('user_version = 999');
  newer.close();
  expect(() => openDatabase(path)).toThrow(/form 999/);
  const unchanged = new Sqlite(path);
  expect(unchanged.prepare('SELECT count(*) FROM sqlite_schema').pluck().get()).toBe(0);
  unchanged.close();
});
