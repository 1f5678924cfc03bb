/*
 * Sends the note commands to a test service as a client would and checks answers, refusals,
 * search, shared pages and used space. Each test gets a service of its own with one user, and the
 * service is removed afterwards. The service reads its clock from the variable time, so a test
 * lets time pass by adding to it. The small helpers send the usual requests for that user, and
 * some tests reach into the store directly, to write many notes, clear ended ones or shrink the
 * account's space.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { resultCodes, type FileSearchbyKeyWordMsgRsp, type NoteAddMsgReq } from '@protocol';
import { manage } from '../manage';
import { startTestService, type TestService, type TestUser } from '../testing';

const DAY = 24 * 60 * 60 * 1000;

let service: TestService;
let user: TestUser;
let time: number;

beforeEach(async () => {
  time = Date.now();
  service = await startTestService({ now: () => time });
  user = await service.addUser('mira');
});
afterEach(() => service.remove());

/**
 * The same shape serves as part of a request and as the expected part of an answer.
 */
const text = (note_html_content: string) => ({ item_htmltext: { note_html_content } });
/**
 * The extra fields come last and so replace the defaults. The id in the answer is returned, which
 * need not be the one asked for.
 */
const add = async (note_title: string, more: NoteAddMsgReq = {}) =>
  (await user.command('NoteAdd', { note_type: 2, note_title, ...text('<p>x</p>'), ...more }))
    .note_id!;
/**
 * Group 0 lists the notes of all groups.
 */
const titles = async (group_id = 0, reader = user) =>
  (await reader.command('NotePageListGet', { group_id })).items!.map(
    ({ note_basic_info }) => note_basic_info!.note_title,
  );
const addGroup = async (group_name: string) =>
  (await user.command('NoteGroupAdd', { group_name })).group_item!.group_id!;

it('gives the content back as sent, and a new version for a change only', async () => {
  // A character beyond 16 bits, an entity, a null character and a Windows line end: a store or
  // parser that normalises or cuts text would change one of them.
  const content = '<p>𠮷&nbsp;\u0000\r\n</p>';
  // The thumb address counts as no picture, and no group has the id -1, so the note is kept with
  // an empty thumb in group 1.
  const note_id = await add('a', { ...text(content), thumb_url: 'http://', group_id: -1 });
  const { item } = await user.command('NoteDetail', { note_id });
  expect(item).toMatchObject({ ...text(content), note_basic_info: { group_id: 1, thumb_url: '' } });
  const version = item!.note_basic_info!.diff_version!;
  const same = await user.command('NoteModify', { note_id, ...text(content) });
  // The local_mtime doesn't match the version, but without keep_newer that is no obstacle.
  const changed = await user.command('NoteModify', { note_id, local_mtime: 1, note_title: 'b' });
  expect([same.diff_version, changed.diff_version]).toEqual([version, version + 1]);
  // A change of the title alone leaves the text as it was.
  expect((await user.command('NoteDetail', { note_id })).item).toMatchObject(text(content));
});

it('replaces a change that the writer has not seen only when asked to', async () => {
  const note_id = await add('a');
  const { diff_version: local_mtime } = await user.command('NoteModify', { note_id, ...text('b') });
  // Each write claims to know the version that had the text b, however far the note has moved on.
  const write = (note_html_content: string, keep_newer?: boolean) =>
    user.command('NoteModify', { note_id, local_mtime, keep_newer, ...text(note_html_content) });
  const { diff_version } = await write('c', true);
  // The note holds c by now, so its version differs from local_mtime and d is refused.
  await expect(write('d', true)).rejects.toMatchObject({ ret: resultCodes.noteChanged });
  // The same old version passes here, because c is what the note holds already and nothing has to
  // be written.
  expect(await write('c', true)).toMatchObject({ diff_version });
  await write('d');
  expect((await user.command('NoteDetail', { note_id })).item).toMatchObject(text('d'));
});

it('makes one note of a repeated request, keeps what was written since, and gives no id away', async () => {
  const note_id = 'a'.repeat(32);
  // The second request finds the note of the first and has nothing to change, so both answer the
  // same id.
  expect([await add('first', { note_id }), await add('first', { note_id })]).toEqual([
    note_id,
    note_id,
  ]);
  await user.command('NoteModify', { note_id, note_title: 'last' });
  const late = { ret: resultCodes.noteChanged };
  // The repetition would bring the old title back over the newer one.
  await expect(add('first', { note_id })).rejects.toMatchObject(late);
  const other = await service.addUser('noor');
  const taken = await other.command('NoteAdd', { note_id, note_title: 'theirs' });
  // The other user gets a note under another id instead of a refusal.
  expect(taken.note_id).not.toBe(note_id);
  expect(await titles()).toEqual(['last']);
  await user.command('NoteDelete', { note_ids: [note_id] });
  // The note lies in the bin, and a late first save may neither revive it nor make a second one.
  await expect(add('late', { note_id })).rejects.toMatchObject({ ret: resultCodes.noteGone });
  // An id of this form isn't taken over; the note gets another one.
  expect(await add('odd', { note_id: '../' })).not.toContain('/');
  expect(await titles()).toEqual(['odd']);
});

it("keeps others from a user's notes and groups", async () => {
  const group_id = await addGroup('mine');
  const note_id = await add('secret', { group_id });
  const other = await service.addUser('noor');
  const note_ids = [note_id];
  // Deleting an unknown note raises no error, so the last line of the test has to show that the
  // note is still there.
  await other.command('NoteDelete', { note_ids });
  const moved = await other.command('NoteMoveToGroup', { note_ids, dst_group_id: 1 });
  // A move answers for each note separately, hence a result code here where the commands below are
  // refused as a whole.
  expect(moved.ret_msg).toMatchObject([{ retcode: resultCodes.noteGone }]);
  await expect(other.command('NoteDetail', { note_id })).rejects.toThrow();
  await expect(other.command('NoteModify', { note_id, note_title: 'x' })).rejects.toThrow();
  await expect(other.command('NoteGroupDelete', { group_id })).rejects.toThrow();
  await expect(other.command('ZyvoShareAddV2', { note_list: note_ids })).rejects.toThrow();
  expect(await titles(group_id)).toEqual(['secret']);
});

// The blank is empty once trimmed, and 31 characters are one too many. 未分组 isn't among the
// reserved names: it is refused because a group of that name is in every user's list.
it.each([' ', '全部笔记', '最近删除', '未分组', 'taken', '长'.repeat(31)])(
  'refuses the group name "%s"',
  async (name) => {
    await addGroup('taken');
    // A group with a valid name, so that the renaming below fails because of the new name and not
    // for want of a group.
    const group_id = await addGroup('other');
    await expect(addGroup(name)).rejects.toThrow();
    await expect(
      user.command('NoteGroupModify', { group_id, dst_group_name: name }),
    ).rejects.toThrow();
  },
);

it('marks the list of deleted notes anew when one comes, is restored or cleared, and only then', async () => {
  const [a, b, c] = [await add('a'), await add('b'), await add('c')];
  // One item per page is enough, since the mark covers the whole bin.
  const mark = async () => (await user.command('NoteRecycleGet', { count: 1 })).change_mark;
  const empty = await mark();
  await user.command('NoteDelete', { note_ids: [a, b] });
  const both = await mark();
  // Touching a live note doesn't concern the bin.
  await user.command('NoteInfoRefresh', { note_id: c });
  expect(await mark()).toBe(both);
  await user.command('NoteRecycleRestore', { note_ids: [a] });
  const one = await mark();
  await user.command('NoteRecycleClear', { note_ids: [b] });
  // The bin went from empty to a and b, then to b, then back to empty: three different marks, and
  // the last equal to the first.
  expect([new Set([empty, both, one]).size, await mark()]).toEqual([3, empty]);
});

it("recycles a deleted group's notes, restores them without a group, and ends them in time", async () => {
  const group_id = await addGroup('trip');
  const kept = await add('kept', { group_id });
  await add('ending', { group_id });
  // Group 1 is a fixed one.
  await expect(user.command('NoteGroupDelete', { group_id: 1 })).rejects.toThrow();
  await user.command('NoteGroupDelete', { group_id });
  await expect(user.command('NoteModify', { note_id: kept })).rejects.toThrow();
  expect(await user.command('NoteRecycleGet', { count: 1 })).toMatchObject({
    total_count: 2,
    finish_flag: false,
  });
  // As if two machines sent the same request: the second finds the note restored already and still
  // gets a success.
  for (let machine = 0; machine < 2; machine += 1) {
    const restored = await user.command('NoteRecycleRestore', { note_ids: [kept, 'unknown'] });
    expect(restored.rsp_item_list).toEqual([{ note_id: kept, retcode: 0 }]);
  }
  const cleared = await user.command('NoteRecycleClear', { note_ids: [kept, 'unknown'] });
  // The restored note is live and can't be cleared, while an unknown one counts as gone already.
  expect(cleared.rsp_item_list).toMatchObject([
    { note_id: kept, retcode: resultCodes.recycleItemGone },
    { note_id: 'unknown', retcode: 0 },
  ]);
  // Its group no longer exists, so the note is back in group 1.
  expect(await titles(1)).toEqual(['kept']);

  const { notes } = service.store;
  // Moves the clock on a day at a time, clears what has ended and counts what is left in the bin.
  const left = Array.from({ length: 30 }, () => {
    time += DAY;
    notes.clearEnded();
    return notes.listDeleted(Number(user.tickets.uin)).length;
  });
  // The note that wasn't restored is still there after 29 days and gone after 30.
  expect(left.slice(-2)).toEqual([1, 0]);
});

it('lists all notes at once, or what one answer can hold', async () => {
  const { notes } = service.store;
  const fields = { group_id: 1, type: 2, subtype: 0, title: '', thumb: '' };
  // Goes past the commands and writes in a single transaction, which keeps hundreds of notes quick
  // to make.
  const addMany = (count: number, summary: string) =>
    service.store.transaction(() => {
      for (let left = count; left > 0; left -= 1)
        notes.add(user.tickets.uin, { ...fields, summary }, { content: '', words: '' });
    });
  const list = async (offset = 0) => {
    const { items, ...page } = await user.command('NotePageListGet', { offset });
    return { ...page, length: items!.length };
  };
  addMany(100, 'short');
  expect(await list()).toEqual({ total_count: 100, finish_flag: true, length: 100 });
  // 300 summaries of 64,000 characters make 19.2 million, more than the 16,777,216 that end a
  // page, so two requests are needed.
  addMany(300, 'long'.repeat(16_000));
  const first = await list();
  expect(first).toMatchObject({ total_count: 400, finish_flag: false });
  // The number of notes received is the next offset, and the second page must hold exactly the
  // rest.
  expect(await list(first.length)).toMatchObject({ finish_flag: true, length: 400 - first.length });
});

it('shows a note in the search and once in the activity, until it is deleted', async () => {
  const note_id = await add('Plan');
  await user.command('NoteModify', { note_id, ...text('<p>the&nbsp;<b>light</b>house</p>') });
  const seen = async () => {
    const count = async (keyword: string, type: number) =>
      (await user.command('FileSearchbyKeyWord', { keyword, type })).search_result_list!.length;
    const { feed_list } = await user.command('GetRecentFeedDayList', {});
    const feeds = feed_list!.flatMap((day) => day.feed_items!.map((item) => item.note_total_num));
    // By title in another case, by words across an entity and a tag, and by the name of the
    // entity, which no reader sees and which must find nothing. The feeds hold the number of notes
    // in each activity entry.
    return [await count('plan', 0), await count('e lighth', 10), await count('nbsp', 10), feeds];
  };
  // The note was saved twice, yet the activity counts it once.
  expect(await seen()).toEqual([1, 1, 0, [1]]);
  await user.command('NoteDelete', { note_ids: [note_id] });
  expect(await seen()).toEqual([0, 0, 0, []]);
});

it('finds letters of any script whatever their case, in titles and texts', async () => {
  await user.command('NoteAdd', { note_title: 'Überfahrt', ...text('<p>Ёлка ＡＢＣ</p>') });
  const hits = async (keyword: string, type: number) =>
    (await user.command('FileSearchbyKeyWord', { keyword, type })).search_result_list!.length;
  // Ü and Ё match their other case, and the full-width letters are found by plain ones.
  expect([await hits('überfahrt', 0), await hits('ёЛКА abc', 10)]).toEqual([1, 1]);
});

it('finds the words of a long note, which lists show without its text', async () => {
  // 30 bytes 5000 times over make 150,000, well past the 65,536 up to which lists include a text.
  const content = '<p>lor&amp;em <b>ipsum</b></p>'.repeat(5000);
  const note_id = await add('long', text(content));
  // The added word is split by a tag and stands at the very end, so it is found only if the whole
  // text was read and the tag didn't part it.
  await user.command('NoteModify', { note_id, ...text(`${content}<i>l</i>ast`) });
  // Spans a decoded entity, a tag and the end of a paragraph, which the words hold as a line
  // break.
  const search = { keyword: 'lor&em ipsum\nlast', type: 10 };
  const { search_result_list } = await user.command('FileSearchbyKeyWord', search);
  const { feed_list } = await user.command('GetRecentFeedDayList', {});
  const listed = [
    search_result_list![0].note_item!,
    feed_list![0].feed_items![0].feed_detail!.note_list![0],
  ];
  for (const note of listed) {
    expect(note).toMatchObject({ note_basic_info: { note_id } });
    // The note is listed, but its text isn't sent along.
    expect(note.item_htmltext).toBeFalsy();
  }
});

it('finds all notes of a word, page by page beside the files', async () => {
  service.addFile(user.mainFolder, 'n.txt');
  for (let number = 0; number < 120; number += 1) {
    // The clock moves for every second note, so that pairs such as 1 and 2 share a modification
    // time and a page that ends between them must go on by id.
    time += number % 2;
    await add(`n${number}`, text('<p>near</p>'));
  }
  // Type 0 searches names, files included, and type 10 searches texts.
  for (const type of [0, 10]) {
    const found: unknown[] = [];
    let answer: FileSearchbyKeyWordMsgRsp = {};
    do {
      // The context of one answer goes back with the next request and tells where to continue.
      const local_context = answer.server_context;
      answer = await user.command('FileSearchbyKeyWord', { keyword: 'n', type, local_context });
      const hits = answer.search_result_list!;
      found.push(
        ...hits.map((hit) => hit.file_item?.file_id ?? hit.note_item!.note_basic_info!.note_id),
      );
    } while (type === 0 ? !answer.finish_flag : answer.server_context);
    // 120 notes, and for names the file as well. The set has the same size only if no page repeats
    // a hit.
    expect([found.length, new Set(found).size]).toEqual(Array(2).fill(type === 0 ? 121 : 120));
  }
});

it('finds a Markdown note by its title as it was typed', async () => {
  await add('List&lt;Text&gt;', { note_type: 6, item_markdown: { markdown_content: '' } });
  const count = async (keyword: string) =>
    (await user.command('FileSearchbyKeyWord', { keyword, type: 0 })).search_result_list!.length;
  // The title arrives with entities, but is found by the characters they stand for and not by
  // their names.
  expect([await count('list<text>'), await count('lt')]).toEqual([1, 0]);
});

it('shows shared notes to strangers without anything that runs, until they are deleted', async () => {
  // A script, a picture with a handler and an unquoted address, a link that runs code, and a tag
  // that never ends.
  const attack =
    '<script>a()</script><img src=x onerror=a()><a href="javascript:a()">go</a><svg/onload=a()';
  const note_list = [
    await add('rich', text(`<p onclick="a()"><strong>1&lt;2</strong></p>${attack}`)),
    await add('marked', {
      note_type: 6,
      item_markdown: {
        markdown_content: `# Title&#63;\n[x](javascript:a())\n${attack}\n\n\`\`\`flow\na=>start\nb=>end\na->b\n\`\`\``,
      },
    }),
  ];
  const { raw_url, share_key } = await user.command('ZyvoShareAddV2', { note_list });
  const page = await (await fetch(raw_url!)).text();
  // The handler is gone and the entity has been written anew as a number.
  expect(page).toContain('<p><strong>1&#60;2</strong></p>');
  expect(page).toMatch(/<h1 id="[^"]*">Title\?<\/h1>/);
  // The diagram arrives as an embedded picture and not as elements of the page.
  expect(page).toMatch(/<img src="data:image\/svg\+xml,[^"<]*" alt="" \/>/);
  // The page's own guards its form.
  expect(page.match(/<script/g)).toHaveLength(1);
  // Looks inside tags alone, since the same words may well stand in the text. The page must not
  // offer to download everything either.
  expect(page).not.toMatch(/<[^<>]*(\bon[a-z]+=|javascript:)|下载全部/);
  const other = await service.addUser('noor');
  const order = { share_key, dst_pdir_key: other.mainFolder };
  const saving = await other.command('ZyvoSharePartSaveData', order);
  // Saving goes on after the answer, so its progress is asked for until it reaches 100.
  while ((await other.command('ZyvoShareSaveProgressQuery', saving)).status !== 100);
  // The other user now owns copies of both notes.
  expect(await titles(0, other)).toEqual(['marked', 'rich']);
  expect((await fetch(`${raw_url}?download`)).status).toBe(404);
  await user.command('NoteDelete', { note_ids: note_list });
  expect((await fetch(raw_url!)).status).toBe(404);
});

it('sends a page of long notes no faster than it is taken, and makes it only then', async () => {
  // Too long to lie ready in buffers, so the rest of the page has to wait for the reader.
  const long = text(`<p>${'x'.repeat(15_000_000)}</p>`);
  const note_list = [await add('long', long), await add('late', text('<p>never sent</p>'))];
  const { raw_url } = await user.command('ZyvoShareAddV2', { note_list });
  const { body } = await fetch(raw_url!);
  const reader = body!.getReader();
  // One part is taken and then the reader stops, so the second note isn't written yet when it is
  // deleted.
  await reader.read();
  await user.command('NoteDelete', { note_ids: [note_list[1]] });
  let [length, end] = [0, ''];
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    length += part.value.length;
    // Keeps just the end, enough to see how the page closes without holding 15 MB of text.
    end = (end + Buffer.from(part.value).toString()).slice(-5000);
  }
  expect(length).toBeGreaterThan(15_000_000);
  // The long note is complete and the page ends properly, without the note that was deleted
  // meanwhile.
  expect(end).toMatch(/xxx<\/p><\/article>(?!.*never sent).*<\/html>$/s);
});

it('counts notes against the space of their owner, until they are deleted for good', async () => {
  const used = async () => (await user.command('DiskUserInfoGet', {})).used_space;
  const note_id = await add('a', text('笔记'));
  // One byte for the title and three for each of the two characters.
  expect(await used()).toBe(7);
  // Leaves room for 20 bytes, few enough to fill exactly.
  service.store.database.prepare('UPDATE accounts SET total_space = 20').run();
  const write = (content: string) => user.command('NoteModify', { note_id, ...text(content) });
  // With the title this makes 20, and a space that is exactly full is allowed. One byte more is
  // refused below.
  await write('x'.repeat(19));
  const full = { ret: resultCodes.noSpaceLeft };
  await expect(write('x'.repeat(20))).rejects.toMatchObject(full);
  await expect(add('b', text('x'))).rejects.toMatchObject(full);
  // Files share the space with notes, so a full one refuses even a single byte.
  await expect(
    user.command('DiskFileUpload', {
      pdir_key: user.mainFolder,
      filename: 'a',
      file_size: 1,
      file_sha: 'a'.repeat(40),
    }),
  ).rejects.toMatchObject(full);
  // Shrinking passes although the space is full.
  await write('x');
  expect(await used()).toBe(2);
  await user.command('NoteDelete', { note_ids: [note_id] });
  // A note in the bin still takes its space; clearing it gives the space back.
  expect(await used()).toBe(2);
  await user.command('NoteRecycleClear', { note_ids: [note_id] });
  expect(await used()).toBe(0);
});

it('loses notes and groups with the reset of the account', async () => {
  await add('a', { group_id: await addGroup('g') });
  await manage(service.store, ['state', 'mira', 'reset', 'delete-all-files']);
  expect(await titles()).toEqual([]);
  // The added group is gone, and the four fixed ones remain.
  expect((await user.command('NoteGroupList', {})).group_items).toHaveLength(4);
});
