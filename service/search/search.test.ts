/*
 * Runs searches against a started test service, mostly through the client's command, and checks
 * names, texts in documents, tags and words of pictures, paging, and the hits of other areas. Each
 * test begins with a new service and the user "mira", which the helpers share as variables of the
 * module; a test that restarts the service must set both again. Where commands can't bring about a
 * state, tests write to the store or replace `core.readers.read`. What is read in the background
 * is awaited by polling.
 */
import sharp from 'sharp';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { resultCodes } from '@protocol';
import type { ServiceCore } from '../part';
import { Unreadable, type Wish } from '../readers';
import { archive } from '../seed/contents';
import type { ServiceOptions } from '../service';
import { startTestService, type TestService, type TestUser } from '../testing';

let service: TestService;
let user: TestUser;
let core: ServiceCore;

function start(options: Partial<ServiceOptions> = {}): Promise<TestService> {
  // Adds no part: `moreParts` is used just to get hold of the core. Each start replaces `core`, so
  // after a restart it belongs to the new service.
  return startTestService({ ...options, moreParts: (given) => ((core = given), []) });
}

beforeEach(async () => {
  service = await start();
  user = await service.addUser('mira');
});
// Removes whichever service the variable holds by then, so a restarted one has to be assigned to
// it.
afterEach(() => service.remove());

async function search(request: Parameters<typeof user.command<'FileSearchbyKeyWord'>>[1]) {
  const answer = await user.command('FileSearchbyKeyWord', request);
  // A folder among the hits would give `undefined` here, since `dir_item` is not looked at.
  const names = answer.search_result_list!.map(
    ({ file_item, note_item }) => file_item?.filename ?? note_item?.note_basic_info?.note_title,
  );
  return { ...answer, names };
}

const blank = (background: string) =>
  sharp({ create: { width: 8, height: 8, channels: 3, background } });

it('puts the best names first, whatever their case and width, and keeps to an ending', async () => {
  const names = ['my Plan.txt', 'plan b.pdf', 'PLAN', 'ein ｐｌａｎ.md', 'plum.txt', 'ÉTÉ.txt'];
  names.forEach((name, time) => service.addFile(user.mainFolder, name, time + 1));
  // The whole name comes first, then the one that begins with the keyword, then those that hold it
  // further on. Of the last two, the file added with time 4 stands before the one with time 1.
  expect(await search({ keyword: 'plan' })).toMatchObject({
    names: ['PLAN', 'plan b.pdf', 'ein ｐｌａｎ.md', 'my Plan.txt'],
    total_number: 4,
    finish_flag: true,
  });
  expect((await search({ keyword: 'plan', suffix: 'TXT' })).names).toEqual(['my Plan.txt']);
  expect((await search({ keyword: 'été' })).names).toEqual(['ÉTÉ.txt']);
  // In an SQL `LIKE` the underscore stands for any character, so unescaped it would find "plan".
  expect((await search({ keyword: 'p_an' })).names).toEqual([]);
});

it('finds words of a text in any letter case, and across the end of a line', async () => {
  const { sha } = service.addFile(user.mainFolder, 'a.txt');
  // "İ" becomes two code units in lower case. If the place of a hit were sought in a lower-cased
  // copy, it would be 99 too far on, and the summary cut from the text would miss the keyword.
  service.store.search.saveText(sha, `${'İ'.repeat(99)} Été (a+b) ends\nhere 合同\n条款`);
  // Brackets and "+" mean something in a regular expression and must be taken literally here.
  // "ends here" meets the line break as a space, "合同条款" meets it as nothing.
  for (const keyword of ['été', '(A+B)', '+', 'ends here', '合同条款']) {
    const { search_result_list: hits } = await search({ keyword, type: 10 });
    const summaries = hits!.map((hit) => hit.search_high_light_info!.summary!.toLowerCase());
    expect(summaries).toEqual([expect.stringContaining(keyword.toLowerCase())]);
  }
  // As a pattern, "e.ds" would match "ends".
  expect((await search({ keyword: 'e.ds', type: 10 })).names).toEqual([]);
});

it('pages through the documents that hold a word', async () => {
  const { sha } = service.addFile(user.mainFolder, '0.txt', Buffer.from('apple'));
  // All 270 files have the same content, so this one text, kept by its `sha`, serves them all.
  service.store.search.saveText(sha, 'apple');
  for (let number = 1; number < 270; number += 1) {
    service.addFile(user.mainFolder, `${number}.txt`, Buffer.from('apple'));
  }
  const found: unknown[] = [];
  let context: string | undefined = '';
  // The first page holds 50 by default and later ones up to 200, which leaves 270 - 50 - 200 = 20
  // for the third.
  for (const length of [50, 200, 20]) {
    const page = await search({ keyword: 'apple', type: 10, local_context: context });
    expect(page.names).toHaveLength(length);
    found.push(...page.names);
    context = page.server_context;
  }
  // 270 different names show that no page repeats a hit, and the empty context that nothing
  // follows.
  expect([new Set(found).size, context]).toEqual([270, '']);
});

it('reads a document again whose reading ran out of time', async () => {
  service.addFile(user.mainFolder, 'a.txt', Buffer.from('apple'));
  const tooSlow = new Unreadable('too slow', true);
  // Only the first two readings fail; from the third call on, the spy passes on to the real
  // reader, and the polled search can find the file.
  vi.spyOn(core.readers, 'read').mockRejectedValueOnce(tooSlow).mockRejectedValueOnce(tooSlow);
  const names = async () => (await search({ keyword: 'apple', type: 10 })).names;
  expect(await names()).toEqual([]);
  await expect.poll(names, { timeout: 50_000 }).toEqual(['a.txt']);
});

it('finds documents by what an older version had read of them, until they are read anew', async () => {
  const table = await archive({
    'xl/worksheets/sheet1.xml': Buffer.from('<row><c><v>88</v></c><c><v>99</v></c></row>'),
  });
  // The first content is a table that can be read, the second just four bytes from which no
  // reading gets a text.
  const [sound, broken] = [table, Buffer.from('PK\x03\x04')].map((content, index) => {
    const { sha } = service.addFile(user.mainFolder, `${index}.xlsx`, content);
    service.store.search.saveText(sha, 'apple 88');
    // Marks the saved text as outdated by hand, as if an older version had read it.
    service.store.database.prepare('INSERT INTO outdated_texts VALUES (?)').run(sha);
    return sha;
  });
  const namesFor = async (keyword: string) => (await search({ keyword, type: 10 })).names.sort();
  expect(await namesFor('88')).toEqual(['0.xlsx', '1.xlsx']);
  expect(service.store.search.outdatedTexts(9)).toEqual([sound, broken].sort());

  await service.close();
  service = await start({ dataFolder: service.dataFolder, restBeforeReading: 0 });
  user = await service.signInUser('mira');
  // The broken file leaves this list too, though no new text came of it.
  await expect.poll(() => service.store.search.outdatedTexts(9), { timeout: 50_000 }).toEqual([]);
  // The new text of the sound table holds 88 and 99 but no "apple". The broken one keeps its old
  // text, so "apple" still finds it.
  expect(await namesFor('99')).toEqual(['0.xlsx']);
  expect(await namesFor('apple')).toEqual(['1.xlsx']);
});

it('finds the documents that one person has brought while those of another are being read', async () => {
  const other = (await service.addUser('noah')).tickets.uin;
  const slow = service.addFile(user.mainFolder, 'slow.txt', Buffer.from('apple pie'));
  // The file stays in mira's folder but counts as brought by noah, so its reading is asked for in
  // his name.
  service.store.database.prepare('UPDATE files SET uploader = ? WHERE id = ?').run(other, slow.id);
  service.addFile(user.mainFolder, 'a.txt', Buffer.from('apple'));
  const { readers } = core;
  // Bound before the spy takes the method's place; otherwise the mock would call itself.
  const read = readers.read.bind(readers) as (...order: unknown[]) => Promise<never>;
  // Readings for noah never end, those for anybody else are really done. If all waited in one row,
  // "a.txt" might never be reached.
  vi.spyOn(readers, 'read').mockImplementation((wish, ...reading) =>
    (wish as Wish).asker === other ? new Promise(() => {}) : read(wish, ...reading),
  );
  const hits = await search({ keyword: 'apple', type: 10 });
  // The answer comes once the search's patience has run out, with the hits there are and the note
  // that reading goes on.
  expect(hits).toMatchObject({ names: ['a.txt'], is_reading: true });
});

it('knows a document by its content, whatever others call it and whoever searches first', async () => {
  const document = await archive({ 'word/document.xml': Buffer.from('<w:t>apple</w:t>') });
  const stranger = await service.addUser('noah');
  service.addFile(stranger.mainFolder, 'a.txt', document);
  // This search meets the content under a name that doesn't tell its kind. Whatever comes of that
  // must not spoil the later search for the same content as "a.docx".
  await stranger.command('FileSearchbyKeyWord', { keyword: 'apple', type: 10 });
  service.addFile(user.mainFolder, 'a.docx', document);
  expect((await search({ keyword: 'apple', type: 10 })).names).toEqual(['a.docx']);
});

it('lets accounts take turns with their unread pictures, and sets those aside that took too long', async () => {
  const stranger = await service.addUser('noah');
  const add = ({ mainFolder }: TestUser, name: string) => service.addFile(mainFolder, name).sha;
  const own = add(user, 'own.jpg');
  const [first, second, third] = ['1.jpg', '2.jpg', '3.jpg'].map((name) => add(stranger, name));
  const { pictureWords } = service.store;
  pictureWords.putOff('text', second);
  const order: string[] = [];
  // Starting as if mira had just had her turn gives the first one to noah.
  let last = user.tickets.uin;
  for (let next = pictureWords.nextUnread('text', false, last); next;) {
    order.push(next.sha);
    // Saving empty words marks the picture as read; without it the same one could come again and
    // the loop would not end.
    pictureWords.save('text', next.sha, '');
    last = next.uploader;
    next = pictureWords.nextUnread('text', false, last);
  }
  // Noah's latest comes first, then mira's only one, then noah's next. The one put off is left
  // out, and appears only when asked for with `true`.
  expect(order).toEqual([third, own, first]);
  expect(pictureWords.nextUnread('text', true, last)?.sha).toBe(second);
});

it('skips no name when hits are deleted between two pages', async () => {
  // More than the 50 of a first page, so 20 are left for the second.
  for (let number = 0; number < 70; number += 1) service.addFile(user.mainFolder, `a${number}`);
  const first = await search({ keyword: 'a' });
  expect(first).toMatchObject({ total_number: 70, finish_flag: false });
  // A search in documents never sets `finish_flag`, because the names tell where the joint list
  // ends.
  expect(await search({ keyword: 'a', type: 10 })).toMatchObject({ finish_flag: false });
  // The last five include the very hit that the context points behind. Counting 50 hits from the
  // start again would skip five names: 65 are left, which would give 15 and not 20.
  const file_list = first.search_result_list!.slice(-5).map(({ file_item }) => file_item!);
  await user.command('DiskDirFileBatchDelete', { file_list });
  const second = await search({ keyword: 'a', local_context: first.server_context });
  expect(second.finish_flag).toBe(true);
  expect([...first.names, ...second.names]).toHaveLength(70);
  expect(new Set([...first.names, ...second.names]).size).toBe(70);
});

it('finds pictures by the keywords that they carry, and offers those as tips', async () => {
  const xmp = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
    <rdf:Description xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:subject><rdf:Bag>
    <rdf:li>海边</rdf:li><rdf:li>Sunset</rdf:li></rdf:Bag></dc:subject></rdf:Description></rdf:RDF></x:xmpmeta>`;
  const plain = await blank('red').jpeg().toBuffer();
  const keyword = Buffer.from('海边');
  const record = Buffer.from([0x1c, 2, 25, 0, keyword.length, ...keyword, 0]);
  const block = Buffer.from('Photoshop 3.0\x008BIM\x04\x04\0\0\0\0\0\x0b', 'latin1');
  // The length counts its own two bytes and is written into the lower one alone, so block and
  // record together may have 253 bytes at most.
  const segment = Buffer.from([0xff, 0xed, 0, block.length + record.length + 2]);
  // The segment goes right behind the two bytes with which a JPEG begins.
  const withIptc = Buffer.concat([plain.subarray(0, 2), segment, block, record, plain.subarray(2)]);
  service.addFile(user.mainFolder, 'xmp.jpg', await blank('red').withXmp(xmp).jpeg().toBuffer());
  service.addFile(user.mainFolder, 'iptc.jpg', withIptc);
  service.addFile(user.mainFolder, 'plain.jpg', plain);
  // Holds the keyword as bare bytes without a picture around them, and must not be found.
  service.addFile(user.mainFolder, 'damaged.jpg', Buffer.from('海边'));
  const stranger = await service.addUser('noah');

  const tagged = async (word: string) => (await search({ keyword: word, type: 9 })).names.sort();
  // The search itself sets off the reading of tags, so it is repeated until both pictures are
  // there.
  await expect.poll(() => tagged('海边')).toEqual(['iptc.jpg', 'xmp.jpg']);
  expect(await tagged('sunset')).toEqual(['xmp.jpg']);
  expect(await user.command('FileSearchTipsList', {})).toEqual({
    tips_word_list: ['海边', 'Sunset'],
  });
  const foreign = await stranger.command('FileSearchbyKeyWord', { keyword: '海边', type: 9 });
  expect(foreign.search_result_list).toEqual([]);
});

it('reads the words in pictures by itself, also in those left from before a restart', async () => {
  const text = { text: '项目会议通知\nInvoice 2048', font: 'Noto Sans CJK SC 16', dpi: 200 };
  const sign = await sharp({ text }).extend(40).negate().png().toBuffer();
  const { key, sha } = service.addFile(user.mainFolder, 'sign.png', sign);
  // Has to end up as read without words, or `hasUnread` would stay true and the poll below would
  // run out of time.
  service.addFile(user.mainFolder, 'damaged.png', Buffer.from('no picture'));
  await service.close();
  // With a rest of 50 the service looks every 50 milliseconds whether a file has come, and begins
  // to read by itself when none has. No search is needed for it.
  service = await start({ dataFolder: service.dataFolder, restBeforeReading: 50 });
  user = await service.signInUser('mira');

  const isUnread = () => service.store.pictureWords.hasUnread('text');
  await expect.poll(isUnread, { timeout: 100_000 }).toBe(false);
  expect((await search({ keyword: '会议通知', type: 8 })).names).toEqual(['sign.png']);
  expect((await search({ keyword: 'invoice 2048', type: 8 })).names).toEqual(['sign.png']);

  await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id: key }] });
  // In the recycle bin the picture is no longer found, but its words may still be kept. They have
  // to go once the bin is cleared.
  expect((await search({ keyword: '会议通知', type: 8 })).names).toEqual([]);
  await user.command('DiskRecycleClear', {});
  const kept = service.store.database.prepare('SELECT text FROM picture_words WHERE sha = ?');
  await expect.poll(() => kept.get(sha)).toBeUndefined();
}, 120_000);

it('says that the program for text in pictures is missing, until it is installed', async () => {
  service.addFile(user.mainFolder, 'plain.jpg', await blank('red').jpeg().toBuffer());
  onTestFinished(() => void vi.unstubAllEnvs());
  // No program is found in a `PATH` that names only the data folder.
  vi.stubEnv('PATH', service.dataFolder);
  await expect(search({ keyword: 'a', type: 8 })).rejects.toMatchObject({
    ret: resultCodes.noTextRecognition,
  });
  vi.unstubAllEnvs();
  // The same service looks for the program again, so installing it takes no restart.
  expect((await search({ keyword: 'a', type: 8 })).names).toEqual([]);
});

it("adds the hits of other areas to those of the user's drive", async () => {
  const note = (note_title: string) => ({
    hits: [{ type: 3, note_item: { note_basic_info: { note_title } } }],
    place: '',
    hasMore: false,
  });
  // These finders return a plain page, while the next test has one that works in steps. Both are
  // allowed.
  core.search.sources.push({ byName: () => note('by name'), byText: () => note('by text') });
  service.addFile(user.mainFolder, 'trip');
  expect(await search({ keyword: 'trip' })).toMatchObject({
    names: ['trip', 'by name'],
    total_number: 2,
  });
  expect((await search({ keyword: 'trip', type: 10 })).names).toEqual(['by text']);
  // With an ending the other areas are not asked, and the folderless name "trip" has none, so
  // nothing is left.
  expect((await search({ keyword: 'trip', suffix: 'txt' })).names).toEqual([]);
});

it('searches for the names before all else that is asked with them', async () => {
  let begin = () => {};
  // Resolves when the search for names has reached the source, so the others are surely asked
  // after it.
  const hasBegun = new Promise<void>((resolve) => (begin = resolve));
  let isHeld = true;
  const nothing = { hits: [], place: '', hasMore: false };
  core.search.sources.push({
    *byName() {
      begin();
      // Yields for as long as it is held, which lets other commands run between the steps.
      while (isHeld) yield;
      return nothing;
    },
    byText: () => nothing,
  });
  const answered: string[] = [];
  const ask = async (keyword: string, type: number) => {
    await search({ keyword, type });
    answered.push(keyword);
  };
  const names = ask('trip', 0);
  await hasBegun;
  // These share session and keyword with the held search and must wait for it. Those with other
  // keywords below go through.
  const others = [8, 9, 10].map((type) => ask('trip', type));
  for (const keyword of ['another', 'third']) await ask(keyword, 9);
  expect(answered).toEqual(['another', 'third']);
  isHeld = false;
  await Promise.all([names, ...others]);
});
