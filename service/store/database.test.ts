/*
 * Checks what opening a database does to one that an older or newer service left behind. Most
 * tests build an old form by migrating an empty file up to a given number, fill it with rows by
 * plain SQL, close it, and then open it again through openDatabase or a whole test service. What
 * they compare afterwards is the rows and what the stores make of them. Each test has a temporary
 * folder of its own.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { startTestService } from '../testing';
import { openDatabase } from './database';
import { LibraryFiles } from './libraryFiles';
import { migrate } from './migrations';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'drive-database-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

it('opens what it made before without changing it', () => {
  // The folder 'new' does not exist yet: opening has to make it as well.
  const path = join(folder, 'new', 'drive.db');
  const first = openDatabase(path);
  // The SQL texts of all tables and indexes, so that even a table made anew in another wording
  // would show.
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
  // The rows below name an account 1 that is never inserted, which enforced references could
  // refuse.
  old.pragma('foreign_keys = OFF');
  old.exec(`
    INSERT INTO contents VALUES ('a', 1, 'b');
    INSERT INTO spaces (id, kind, owner, root_key) VALUES (1, 'drive', 1, 'root');
    INSERT INTO picture_groups (space, number, name) VALUES (1, 7, 'Holiday')`);
  old.close();
  const updated = openDatabase(path);
  // Before it changes an older database, opening leaves a copy in the old form beside it, and this
  // copy must still say form 1.
  const former = new Sqlite(`${path}.former`);
  expect(former.pragma('user_version', { simple: true })).toBe(1);
  former.close();
  updated.exec("INSERT INTO content_texts VALUES ('a', 'text')");
  expect(updated.prepare('SELECT * FROM contents').all()).toEqual([
    { sha: 'a', size: 1, md5: 'b' },
  ]);
  // Number 7 is taken by 'Holiday', which came from the old form, so the next group gets 8.
  expect(new LibraryFiles(updated).addPictureGroup(1, 'Work')).toBe(8);
  updated.close();
});

it('has what was once left behind follow its folder before anything is cleared', async () => {
  const old = new Sqlite(join(folder, 'drive.db'));
  migrate(old, 32);
  // Folder 'inner' and its file 'b' are still booked to space 1, though the folder around them
  // lies in space 2. File 'a' lies in a deleted folder whose recycle bin entry is already cleared,
  // but its size has not been given back.
  old.exec(`
    INSERT INTO accounts (uin, kind, name, nickname, openid, password, total_space, created)
      VALUES (1, 'kesh', 'mira', 'mira', '1', '', 1000, 0);
    INSERT INTO spaces (id, kind, owner, root_key) VALUES (1, 'drive', 1, 'a'), (2, 'safebox', 1, 'b');
    INSERT INTO recycle_bin VALUES (1, 1, '', '[]', 0, 0, 1, 'cleared');
    INSERT INTO contents VALUES ('a', 1, 'b');
    INSERT INTO folders (id, key, space, parent, name, name_order, created, modified, recycled)
      VALUES (1, 'a', 1, NULL, 'deleted', '', 0, 0, 1), (2, 'b', 2, NULL, 'hidden', '', 0, 0, NULL),
        (3, 'c', 1, 2, 'inner', '', 0, 0, NULL), (4, 'd', 1, NULL, 'top', '', 0, 0, NULL);
    INSERT INTO files (key, space, folder, name, name_order, size, sha, created, modified, library,
        library_group, taken, details, uploader)
      VALUES ('a', 1, 1, 'deleted', '', 1, 'a', 0, 0, 0, 0, 0, '', 1),
        ('b', 1, 3, 'hidden', '', 1, 'a', 0, 0, 0, 0, 0, '', 1);
  `);
  old.close();
  const service = await startTestService({ dataFolder: folder });
  // Clearing goes on after the service has started, hence the polling for what it removes. File
  // 'b' must have moved to space 2 by then and survive it.
  const { files, spaces } = service.store;
  await expect.poll(() => files.byKey('a')).toBeUndefined();
  expect(files.byKey('b')).toMatchObject({ space: 2, creator: 1 });
  // Cleared by the older service, and freed by this one.
  await expect.poll(() => spaces.byId(1)).toMatchObject({ used_space: 0, items: 0 });
  await service.close();
});

it('knows which notes a saving had copied that an older service had begun', () => {
  const path = join(folder, 'drive.db');
  const old = new Sqlite(path);
  migrate(old, 41);
  old.pragma('foreign_keys = OFF');
  // Each task saves one folder and two files, three items in all. What is done beyond three counts
  // copied notes: 10 - 3 gives note 7, while 2 and 3 have not got past the items and stay as they
  // are.
  const begin = old.prepare(`
    INSERT INTO tasks (kind, uin, caller, input, state, created)
      VALUES ('save-share', 1, '{}', '{"folders":["a"],"files":["b","c"]}', ?, 0)`);
  for (const done of [2, 3, 10]) begin.run(JSON.stringify({ done }));
  old.close();
  const updated = openDatabase(path);
  const states = updated.prepare('SELECT state FROM tasks').pluck().all() as string[];
  expect(states.map((state) => JSON.parse(state) as object)).toEqual([
    { done: 2 },
    { done: 3 },
    { done: 3, note: 7 },
  ]);
  updated.close();
});

it('sorts out once which pictures the notes of an older database name', async () => {
  // Three pictures of 10, 20 and 40 bytes: the first is named in a note of HTML, the second in one
  // of Markdown, the third in none.
  const [rich, marked, lost] = ['a', 'b', 'c'].map((sign) => sign.repeat(32));
  const old = new Sqlite(join(folder, 'drive.db'));
  migrate(old, 46);
  old.exec(`
    INSERT INTO accounts (uin, kind, name, nickname, openid, password, total_space, created)
      VALUES (1, 'kesh', 'mira', 'mira', '1', '', 1000, 0);
    INSERT INTO note_pictures
      VALUES ('${rich}', 1, '1', 10, 0, 'a'), ('${marked}', 1, '2', 20, 0, 'b'), ('${lost}', 1, '3', 40, 0, 'c')`);
  const add = old.prepare(`
    INSERT INTO notes (key, uin, group_id, type, subtype, title, summary, thumb, md5, version, created,
        modified, clear_time, words, content)
      VALUES (?, 1, 1, ?, 0, '', '', '', '', 0, 0, 0, ?, '', ?)`);
  const texts = [
    `<img src="https://gate.test/mv_tls_gate=old.test/notepic/${rich}">`,
    `![](http://old.test/notepic/${marked}&#63;size=1)`,
  ];
  add.run('rich', 2, null, texts[0]);
  // A clear time far ahead: the note is deleted but not yet cleared, so its text and picture still
  // count as used.
  add.run('marked', 6, Number.MAX_SAFE_INTEGER, texts[1]);
  old.close();

  let time = Date.now();
  const { store, close } = await startTestService({ dataFolder: folder, now: () => time });
  const { notes, notePictures, spaces } = store;
  // Both texts and 10 + 20 bytes of pictures. The 40 bytes of the picture that no note names are
  // not charged.
  expect(spaces.usedBy(1)).toBe(texts.join('').length + 30);
  // Clearing the note takes its picture along at once, whereas the one that was never named has to
  // wait for removeForgotten.
  notes.clear(notes.byKey(1, 'marked')!);
  expect(spaces.usedBy(1)).toBe(texts[0].length + 10);
  const left = () => [rich, marked, lost].map((key) => notePictures.byKey(key) !== undefined);
  expect(left()).toEqual([true, false, true]);
  // Thirty-one daily rounds remove the unnamed picture, and must spare the one that a note still
  // names.
  for (let day = 0; day <= 30; day += 1) {
    time += 24 * 60 * 60 * 1000;
    notePictures.removeForgotten();
  }
  expect(left()).toEqual([true, false, false]);
  await close();
});

it('ends the links and invitations of those who have gone', () => {
  const old = new Sqlite(join(folder, 'drive.db'));
  migrate(old, 47);
  // Account 1 made the team and is in the group, account 3 is a plain member of the team, and
  // account 2 belongs to neither but owns the drive, space 3. Both invitations are booked to that
  // drive while their folder lies in the group. Account 2 loses its invitation all the same, so
  // membership where the folder lies is what decides.
  old.exec(`
    INSERT INTO accounts (uin, kind, name, nickname, openid, password, total_space, created)
      SELECT value, 'kesh', value, value, value, '', 0, 0 FROM json_each('[1, 2, 3]');
    INSERT INTO spaces (id, kind, owner, root_key, top_folder)
      VALUES (1, 'team', 1, 'a', 1), (2, 'group', 1, 'b', 2), (3, 'drive', 2, 'c', 3);
    INSERT INTO folders (id, key, space, name, name_order, created, modified)
      SELECT value, value, value, value, '', 0, 0 FROM json_each('[1, 2, 3]');
    INSERT INTO teams (space, most_members) VALUES (1, 9);
    INSERT INTO team_members (space, uin, name, level, joined)
      VALUES (1, 1, 'creator', 10, 0), (1, 3, 'member', 40, 0);
    INSERT INTO shared_groups (space, description, type) VALUES (2, '', 0);
    INSERT INTO group_members (space, uin) VALUES (2, 1);
    INSERT INTO shares (id, key, maker, space, name, kind, created)
      VALUES (1, 'of a member', 3, 1, '', 'items', 0), (2, 'of nobody', 2, 1, '', 'items', 0),
        (3, 'into the group', 1, 3, '', 'invitation', 0), (4, 'by nobody', 2, 3, '', 'invitation', 0),
        (5, 'own', 2, 3, '', 'items', 0);
    INSERT INTO share_items (share, folder) VALUES (1, 1), (2, 1), (3, 2), (4, 2), (5, 3);
    INSERT INTO team_invitations
      VALUES ('by the creator', 1, 1, 0, 9), ('by a former manager', 1, 3, 0, 9);
  `);
  old.close();
  const updated = openDatabase(join(folder, 'drive.db'));
  // The argument goes into the SQL as it is, which lets a caller add an order to the table's name.
  const keysOf = (table: string) => updated.prepare(`SELECT key FROM ${table}`).pluck().all();
  expect(keysOf('shares ORDER BY id')).toEqual(['of a member', 'into the group', 'own']);
  expect(keysOf('team_invitations')).toEqual(['by the creator']);
  updated.close();
});

it('keeps off a team folder whom somebody took off, and lets in whom a later group let in', () => {
  const path = join(folder, 'drive.db');
  const old = new Sqlite(path);
  migrate(old, 48);
  old.pragma('foreign_keys = OFF');
  // The order of the level rows matters. Member 1 was shut out before the group got its 60, so the
  // group lets them in and the 0 stays. Member 2 was shut out after it, which turns the 0 into -1.
  // On folder 2 no group has a level, so the 0 stays there, and the 50 of member 3 shuts nobody
  // out.
  old.exec(`
    INSERT INTO folders (id, key, space, name, name_order, created, modified)
      VALUES (1, 'a', 1, 'plans', '', 0, 0), (2, 'b', 1, 'year', '', 0, 0);
    INSERT INTO team_groups (id, space, name) VALUES (1, 1, 'printers');
    INSERT INTO team_group_members (member, member_group) VALUES (1, 1), (2, 1), (3, 1);
    INSERT INTO team_levels (folder, member, member_group, level)
      VALUES (1, 1, NULL, 0), (1, NULL, 1, 60), (1, 2, NULL, 0), (2, 2, NULL, 0), (1, 3, NULL, 50)`);
  old.close();
  const updated = openDatabase(path);
  const levels = updated.prepare('SELECT folder, member, level FROM team_levels').raw().all();
  expect(levels).toEqual([
    [1, 1, 0],
    [1, null, 60],
    [1, 2, -1],
    [2, 2, 0],
    [1, 3, 50],
  ]);
  updated.close();
});

it('leaves a database alone that a newer service wrote', () => {
  const path = join(folder, 'drive.db');
  const newer = new Sqlite(path);
  newer.pragma('user_version = 999');
  newer.close();
  expect(() => openDatabase(path)).toThrow(/form 999/);
  // Opened directly, since openDatabase would refuse it again. No table may have been made before
  // the refusal.
  const unchanged = new Sqlite(path);
  expect(unchanged.prepare('SELECT count(*) FROM sqlite_schema').pluck().get()).toBe(0);
  unchanged.close();
});
