/*
 * Builds a random but repeatable drive in a temporary database and checks that the store's
 * listings, counts and searches agree with plain filtering and sorting of the raw rows. Hundreds
 * of changes run first, each in its own transaction, over two spaces of one account. The live rows
 * are then read once and serve as the reference for each comparison that follows. Expected orders
 * include their tie-breakers, since the sizes and times are drawn from so few values that ties are
 * common.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { Library } from '@base/fileKinds';
import { Store } from '.';
import { openDatabase } from './database';
import type { DriveFile } from './files';
import type { Folder } from './folders';
import { folded } from './grams';
import { keywordPattern } from './keywordPattern';
import type { HitPlace, Query } from './search';
import { wholeSight } from './sight';

/**
 * Covers the hard cases of matching: letters whose length or form changes with case (lowercased,
 * 'ΣΑΣ' ends in 'ς', not 'σ'), full-width letters, the wildcards of SQL's LIKE, and an emoji that
 * takes two UTF-16 units.
 */
const pieces = [
  '合同',
  '同',
  'Été',
  'ｐｌａｎ',
  'plan',
  'İ',
  'ß',
  'ΣΑΣ',
  'σ',
  'a',
  ' ',
  '.',
  '_%',
  '😀',
  '1',
];
const endings = ['txt', 'pdf', 'jpg', 'PNG', 'mp4', 'zip'];
/**
 * Some keywords only match across the seam of two pieces: 'lan合' needs 'plan' followed by '合同'.
 */
const keywords = [
  ...pieces.filter((piece) => piece.trim()),
  '合',
  'PLAN',
  'lan合',
  'été a',
  '同1',
  'ς',
];

/** The same numbers each time, so that a failure comes again. */
function dice(seed: number) {
  let state = seed;
  return <Side>(sides: readonly Side[]): Side => {
    // The product stays below 2^53, so the arithmetic is exact. The state never reaches the
    // modulus, which keeps the index in range: seed 7919 gives 382258049, about 0.178 of the way,
    // so four sides yield index 0. An empty list yields undefined.
    state = (state * 48271) % 0x7fffffff;
    return sides[Math.floor((state / 0x7fffffff) * sides.length)]!;
  };
}

/** Each answer is also found by looking at every row, whatever the indexes say. */
it.each([1, 2, 3])('answers from its indexes what all rows say, drive %i', (seed) => {
  const data = mkdtempSync(join(tmpdir(), 'drive-answers-'));
  const database = openDatabase(join(data, 'drive.db'));
  onTestFinished(() => {
    database.close();
    rmSync(data, { recursive: true });
  });
  // The store's clock, which moves on by one with each change. It is also part of new names, which
  // makes clashes within a folder rare.
  let now = 1;
  const store = new Store(database, () => now);
  const { uin } = store.accounts.add({
    kind: 'kesh',
    name: 'mira',
    nickname: 'mira',
    password: '',
    totalSpace: 1e9,
  });
  const space = store.spaces.driveOf(uin).id;
  // Rows of a second space must stay out of the answers for the first.
  store.spaces.add('group', uin, 'another');
  const roll = dice(seed * 7919);
  const text = () => Array.from({ length: roll([1, 2, 3, 5]) }, () => roll(pieces)).join('');
  const all = <Row>(table: string) => database.prepare<[], Row>(`SELECT * FROM ${table}`).all();
  const live = <Row extends { recycled: number | null }>(table: string) =>
    all<Row>(table).filter(({ recycled }) => recycled === null);
  // Runs all steps within the caller's transaction, so no change is left half done when the next
  // begins.
  const finish = (steps: Iterator<unknown>) => {
    while (!steps.next().done);
  };

  // Far fewer contents than files, so several files share one content and its saved text or tags.
  const contents = Array.from({ length: 40 }, (_, number) => `${number}`);
  for (const sha of contents) store.uploads.addContent(sha, 1, '');
  const bringFile = (folder: Folder) => {
    const sha = roll(contents);
    const name = `${text()}${now}.${roll(endings)}`;
    const size = roll([1, 2, 3]);
    const details = { take_time: roll([1, 2, 3]) };
    store.files.add(folder, { name, size, sha, modified: roll([1, 2, 3]), details, uploader: uin });
  };
  // Of the 37 entries 25 bring a file, so the drive grows despite deletions. The file is undefined
  // while none is live, hence the guards. Top folders have no parent and can't go to the bin. The
  // index is updated and purged at random moments, and not by this test after the last one, so
  // searches may meet an index that lags behind.
  const changes: ((folder: Folder, file: DriveFile | undefined) => void)[] = [
    ...Array.from({ length: 25 }, () => bringFile),
    (folder) => store.folders.add(folder, `${text()}${now}`),
    (_, file) => file && store.files.rename(file, `${text()}${now}.${roll(endings)}`),
    (folder, file) => file && store.files.move(file, folder, `${now}${file.name}`),
    (_, file) => file && store.recycleBin.putFile(file, roll([0, 1e9])),
    (_, file) => file && store.files.replace(file.id, { ...file, sha: '1', details: {} }),
    (_, file) => file?.library === Library.pictures && store.libraries.setGroup(file, roll([1, 2])),
    (_, file) => file?.name.endsWith('.txt') && store.libraries.setGroup(file, 50),
    (_, file) => file && store.search.saveText(file.sha, `${text()}\n${text()}`),
    (_, file) => file && store.pictureWords.save(roll(['tags', 'text']), file.sha, text()),
    (folder) =>
      folder.parent !== null && finish(store.recycleBin.putFolder(folder, roll([0, 1e9]))),
    () => finish(store.search.index.update()),
    () => finish(store.search.index.purge()),
  ];
  for (; now < 400; now += 1) {
    store.transaction(() =>
      roll(changes)(roll(live<Folder>('folders')), roll(live<DriveFile>('files'))),
    );
  }

  const files = live<DriveFile & { taken: number; name_order: string }>('files');
  const own = files.filter((file) => file.space === space);
  const folders = live<Folder & { modified: number }>('folders').filter(
    (each) => each.space === space,
  );
  // Guards against comparisons that pass because there is hardly anything to compare.
  expect(own.length).toBeGreaterThan(20);
  expect(store.spaces.byId(space)).toMatchObject({
    files: own.length,
    folders: folders.length - 1,
  });

  const value = (one: number | string, other: number | string) =>
    one < other ? -1 : Number(one > other);
  for (const [order, field, sign] of [
    ['largest', 'size', -1],
    ['oldest', 'modified', 1],
  ] as const) {
    // The sign turns the tie-breaker too: of two files of size 3 with ids 4 and 9, 'largest' puts
    // 9 first.
    const sorted = own.toSorted((a, b) => sign * (a[field] - b[field] || a.id - b.id));
    const first = store.files.first(space, order, 10);
    expect(first.map(({ id }) => id)).toEqual(sorted.slice(0, 10).map(({ id }) => id));
  }
  for (const [library, group] of [
    [1, 1],
    [1, 50],
    [1, 0],
    [2, 1],
    [2, 2],
    [4, 0],
  ] as const) {
    // Group 1 of library 1 also takes in the files of group 50, while group 0 sets no limit.
    const listed = library === 1 && group === 1 ? [1, 50] : [group];
    const among = own.filter(
      (file) => file.library === library && (!group || listed.includes(file.library_group)),
    );
    for (const order of ['modified', 'name_order', 'taken', 'size'] as const) {
      const query = { space, library, group, order, descending: true, count: 5 };
      // Descending by the chosen column, but ties go by ascending key.
      const sorted = among.toSorted((a, b) => value(b[order], a[order]) || value(a.key, b.key));
      expect(store.libraries.list(query).map(({ key }) => key)).toEqual(
        sorted.slice(0, 5).map(({ key }) => key),
      );
    }
  }

  const textOf = new Map(
    all<{ sha: string; text: string }>('content_texts').map((row) => [row.sha, row.text]),
  );
  const words = new Map(
    all<{ sha: string; text: string | null; tags: string | null }>('picture_words').map((row) => [
      row.sha,
      row,
    ]),
  );
  const unread = own.filter(
    ({ library, sha }) => library === Library.documents && !textOf.has(sha),
  );
  expect(
    store.search
      .unreadDocuments(space)
      .map(({ sha }) => sha)
      .sort(),
  ).toEqual([...new Set(unread.map(({ sha }) => sha))].sort());

  const places = (
    items: { id: number; modified: number }[],
    isFolder: number,
    quality = (_: never) => 0,
  ) =>
    items.map((item) => ({
      quality: quality(item as never),
      modified: item.modified,
      isFolder,
      id: item.id,
    }));
  // Folders come before files of equal quality and time; ids decide only within one kind.
  const inOrder = (a: HitPlace, b: HitPlace) =>
    b.quality - a.quality || b.modified - a.modified || b.isFolder - a.isFolder || b.id - a.id;
  // A for-of loop would drop the generator's return value, which holds the hits.
  const result = <Hit>(steps: Generator<void, Hit[], void>) => {
    for (;;) {
      const step = steps.next();
      if (step.done) return step.value.map((hit) => hit as HitPlace & { id: number });
    }
  };
  const plainPlaces = (hits: HitPlace[]) =>
    hits.map(({ quality, modified, isFolder, id }) => ({ quality, modified, isFolder, id }));
  const ascii = (name: string) => name.replace(/[A-Z]/g, (letter) => letter.toLowerCase());
  for (const keyword of keywords) {
    const query: Query = { space, keyword, ending: '', count: 1000, sight: wholeSight };
    const holds = ({ name }: { name: string }) =>
      folded(name).includes(folded(keyword)) || ascii(name).includes(ascii(folded(keyword)));
    // 2 for a name as long as the keyword that starts with it, 1 for a longer one that starts with
    // it, otherwise 0. Spreading counts code points, so the emoji counts once.
    const quality = ({ name }: { name: string }) =>
      ascii(name).startsWith(ascii(keyword))
        ? 1 + Number([...name].length === [...folded(keyword)].length)
        : 0;
    const byName = [
      ...places(
        folders.filter((folder) => folder.parent !== null && holds(folder)),
        1,
        quality,
      ),
      ...places(own.filter(holds), 0, quality),
    ].sort(inOrder);
    const found = result(store.search.byName(query));
    expect([keyword, plainPlaces(found)]).toEqual([keyword, byName]);
    // The search resumes behind the first hit, and a count of 3 brings up to four hits, one beyond
    // the count.
    const behindFirst = result(store.search.byName({ ...query, after: byName[0], count: 3 }));
    expect(plainPlaces(behindFirst)).toEqual(byName.slice(1, 5));

    const pattern = keywordPattern(keyword);
    const documents = own.filter(
      ({ library, sha }) => library === Library.documents && pattern.test(textOf.get(sha) ?? ''),
    );
    // Hits in texts have no ranking by quality, so time and id alone order them.
    expect(plainPlaces(result(store.search.byDocumentText(query)))).toEqual(
      places(documents, 0).sort(inOrder),
    );
    for (const field of ['text', 'tags'] as const) {
      const pictures = own.filter(
        ({ library, sha }) =>
          library === Library.pictures && pattern.test(words.get(sha)?.[field] ?? ''),
      );
      expect(plainPlaces(result(store.search.byPicture(field, query)))).toEqual(
        places(pictures, 0).sort(inOrder),
      );
    }
  }
});
