/*
 * Answers the commands that add, change, show, list, recycle, restore and clear a user's notes. A
 * save first reads the words of its text in steps, then looks the note up again, because it may
 * have changed meanwhile, and from there checks and writes without a pause. An add whose note
 * exists already takes the same path as a change. Lookups by key go through findNote or
 * requireNote, which see either the live notes of the account or those in its bin, not both at
 * once.
 */
import { createHash } from 'node:crypto';
import {
  resultCodes,
  resultText,
  type NoteAddMsgReq,
  type NoteItem,
  type NoteModifyMsgReq,
  type NoteModifyMsgRsp,
} from '@protocol';
import { checkSpace } from '../commands/access';
import type { Actor, CommandContext, Commands } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import { RECYCLE_BIN_DAYS } from '../commands/limits';
import { Refusal } from '../refusal';
import type { Steps } from '../store/commits';
import { ActivityAction } from '../store/activity';
import { UNGROUPED } from '../store/noteGroups';
import { MOST_PICTURES, picturesIn } from '../store/notePictures';
import type { Note, NoteFields } from '../store/notes';
import { noteHead, NoteType, wholeNote } from './noteItems';
import { wordsInSteps, wordsOf } from './wordsOf';

/**
 * In milliseconds. Deleting a group uses it too, so its notes stay in the bin as long as notes
 * deleted one by one.
 */
export const KEPT_FOR = RECYCLE_BIN_DAYS * 24 * 60 * 60 * 1000;

/**
 * A thumb address of exactly this is stored as an empty one.
 */
const NO_PICTURE = 'http://';
/** Characters of titles and the like in one answer. What doesn't fit comes with the next page. */
const LONGEST_LIST = 16 * 1024 * 1024;

const blank: NoteFields = {
  group_id: UNGROUPED,
  type: NoteType.richText,
  subtype: 0,
  title: '',
  summary: '',
  thumb: '',
};

export const noteCommands: Commands = {
  *NoteAdd(context, request) {
    // This can pause many times, so whatever decides between adding, changing and refusing is
    // looked up after it.
    const words = yield* newWordsIn(context, request, findNote(context, request.note_id));
    // The sender never heard that its note was made.
    const made = findNote(context, request.note_id);
    if (made) {
      // With keep_newer a late repetition is refused once the note has moved on, instead of
      // undoing the later save. One that would change nothing is still answered with the current
      // version.
      const repetition = { ...request, keep_newer: true };
      return { note_id: made.key, ...change(context, made, repetition, words) };
    }
    // It was deleted before its first save arrived.
    if (findNote(context, request.note_id, true)) throw new Refusal(resultCodes.noteGone);
    const fields = fieldsOf(context, request, blank);
    const text = { content: contentOf(request) ?? '', words };
    const bytes = bytesOf(fields) + Buffer.byteLength(text.content);
    checkGrowth(context, bytes, text.content);
    const note = context.store.notes.add(context.account.uin, fields, text, request.note_id);
    return { note_id: note.key, ...written(context, note) };
  },

  *NoteModify(context, request) {
    // The first lookup refuses a missing note before its text is read; the second gets the note as
    // it is after the pauses.
    const words = yield* newWordsIn(context, request, requireNote(context, request.note_id));
    return change(context, requireNote(context, request.note_id), request, words);
  },

  NoteDetail(context, request) {
    const note = requireNote(context, request.note_id, request.is_from_recycle);
    return { item: wholeNote(context.store, note) };
  },

  NoteInfoRefresh(context, request) {
    context.store.notes.touch(requireNote(context, request.note_id));
    return {};
  },

  *NotePageListGet(context, { group_id = 0, offset, count }) {
    const { store, account } = context;
    // Group 0 stands for the notes of all groups, and a negative id is taken as 0.
    const ids = store.notes.list(account.uin, Math.max(0, group_id));
    return yield* pageOf(context, ids, offset, count);
  },

  *NoteRecycleGet(context, { offset, count }) {
    const ids = context.store.notes.listDeleted(context.account.uin);
    // Made from the ids of the whole list and not of the page, so it stays the same while a client
    // pages through an unchanged bin.
    const change_mark = createHash('md5').update(ids.join()).digest('hex');
    const { items, ...page } = yield* pageOf(context, ids, offset, count);
    return { note_item_list: items, ...page, change_mark };
  },

  *NoteDelete(context, { note_ids = [] }) {
    yield* mapInSteps(note_ids, (key) => {
      const note = findNote(context, key);
      if (note) context.store.notes.recycle(note, KEPT_FOR);
    });
    return {};
  },

  *NoteRecycleRestore(context, { note_ids = [] }) {
    const results = yield* mapInSteps(note_ids, (key) => {
      const note = findNote(context, key, true);
      if (note) context.store.notes.restore(note);
      // What counts is that the note is live now, so restoring it twice succeeds both times. An
      // unknown key gives undefined and gets no entry in the answer.
      return findNote(context, key) && { note_id: key, retcode: 0 };
    });
    return { rsp_item_list: results };
  },

  *NoteRecycleClear(context, { note_ids = [] }) {
    const results = yield* mapInSteps(note_ids, (note_id) => {
      const note = findNote(context, note_id, true);
      if (note) context.store.notes.clear(note);
      const retcode = resultCodes.recycleItemGone;
      // A live note can't be cleared from the bin and is reported. A key that is unknown or
      // cleared already counts as done.
      if (findNote(context, note_id)) return { note_id, retcode, retmsg: resultText(retcode) };
      return { note_id, retcode: 0 };
    });
    return { rsp_item_list: results };
  },
};

/** The caller's own note, in the recycle bin or outside it. */
export function findNote({ store, account }: CommandContext, key?: string, isDeleted = false) {
  // clear_time is null for a live note and set for one in the bin; a note on the other side is
  // answered as if it didn't exist.
  const note = store.notes.byKey(account.uin, key);
  return note && (note.clear_time !== null) === isDeleted ? note : undefined;
}

export function requireNote(context: CommandContext, key?: string, isDeleted = false): Note {
  const note = findNote(context, key, isDeleted);
  if (!note) throw new Refusal(resultCodes.noteGone);
  return note;
}

/** Answers a note of the caller's own with the same text, outside all groups. */
export function copyNote(actor: Actor, note: Note): Note {
  const { store, caller } = actor;
  const { type, subtype, title, summary, thumb } = note;
  const fields = { group_id: UNGROUPED, type, subtype, title, summary, thumb };
  const text = { content: store.notes.contentOf(note), words: store.notes.wordsOf(note.id) };
  checkGrowth(actor, bytesOf(fields) + store.notes.lengthOf(note), text.content);
  const copy = store.notes.add(caller.uin, fields, text);
  written(actor, copy);
  return copy;
}

/** Without a count, all that one answer can hold. */
function* pageOf({ store }: CommandContext, ids: number[], offset = 0, count = 0) {
  const items: NoteItem[] = [];
  const end = count ? offset + count : ids.length;
  let next = offset;
  // The length is checked before a note is added, so the last one may go over the limit: with
  // summaries of 64,000 characters and nothing else, 262 notes come to 16,768,000, and a 263rd
  // still fits in. An offset beyond the end gives an empty, finished page.
  for (let length = 0; next < Math.min(end, ids.length) && length < LONGEST_LIST; next += 1) {
    const note = store.notes.byId(ids[next]);
    // The ids were listed before the first pause. A note that has vanished since is passed over,
    // but still counts in total_count.
    if (note) {
      items.push(noteHead(store, note));
      length += note.title.length + note.summary.length + note.thumb.length;
    }
    yield;
  }
  return { items, total_count: ids.length, finish_flag: next >= ids.length };
}

/** What a reader sees of the text that a request brings; empty where the note has that text already. */
function* newWordsIn(context: CommandContext, request: NoteAddMsgReq, note?: Note): Steps<string> {
  if (note && hasText(context, note, request)) return '';
  const { type } = note ?? blank;
  return yield* wordsInSteps(request.note_type ?? type, contentOf(request) ?? '');
}

/** A long text takes its time, so it isn't read for that. */
function hasText(
  { store: { notes } }: CommandContext,
  note: Note,
  request: NoteAddMsgReq,
): boolean {
  const content = contentOf(request);
  // A request without text leaves the text alone, which makes it the same.
  if (content === undefined) return true;
  return Buffer.byteLength(content) === notes.lengthOf(note) && notes.holds(note, content);
}

/** The words are those of the request's text, if it is new. */
function change(
  context: CommandContext,
  note: Note,
  request: NoteModifyMsgReq,
  newWords: string,
): NoteModifyMsgRsp {
  const { notes } = context.store;
  const fields = fieldsOf(context, request, note);
  const content = contentOf(request);
  const before = notes.lengthOf(note);
  const length = content === undefined ? before : Buffer.byteLength(content);
  const isSameText = hasText(context, note, request);
  const names = Object.keys(fields) as (keyof NoteFields)[];
  // This comes before the version check, so a save that is sent twice succeeds the second time
  // too, although its local_mtime is old by then.
  if (isSameText && names.every((name) => fields[name] === note[name])) {
    return { diff_version: note.version, note_mtime: note.modified };
  }
  const isNewer = note.version !== request.local_mtime;
  if (request.keep_newer && isNewer) throw new Refusal(resultCodes.noteChanged);
  const newText = isSameText ? undefined : content;
  // Only the difference counts. Under an unchanged title, going from 19 bytes of text to 1 gives
  // -18.
  checkGrowth(context, bytesOf(fields) + length - bytesOf(note) - before, newText);
  if (isSameText && fields.type === note.type) {
    return written(context, notes.change(note, fields));
  }
  const text = content ?? notes.contentOf(note);
  // Words depend on the type as well as the text, so a new type has them read again from the text
  // that stays.
  const words = isSameText ? wordsOf(fields.type, text) : newWords;
  return written(context, notes.change(note, fields, { content: text, words }));
}

/**
 * Notes count against their owner's space, with the pictures that they name, whoever has uploaded them. Also
 * in a full one they can be shortened.
 */
function checkGrowth(actor: Actor, ownBytes: number, newText = ''): void {
  const { folders, spaces, notePictures } = actor.store;
  const { uin } = actor.caller;
  const pictures = picturesIn(newText);
  if (pictures.length > MOST_PICTURES) {
    throw new Refusal(resultCodes.tooManyItems, `一篇笔记最多${MOST_PICTURES}张图片`);
  }
  const bytes = ownBytes + notePictures.bytesIn(uin, pictures);
  if (bytes <= 0) return;
  // No text is lost for the sake of pictures, least of all of those that it brings.
  checkSpace(actor, folders.byId(spaces.driveOf(uin).top_folder)!, bytes - spaces.heldBytes(uin));
}

function bytesOf({ title, summary }: NoteFields): number {
  // UTF-8 bytes of the title and summary; the thumb address isn't counted.
  return Buffer.byteLength(title + summary);
}

function fieldsOf(
  { store, account }: CommandContext,
  request: NoteAddMsgReq,
  before: NoteFields,
): NoteFields {
  // An id without a group, such as -1 or that of a deleted group, puts the note outside all groups
  // instead of refusing the save.
  const group = store.noteGroups.find(account.uin, request.group_id ?? before.group_id);
  const thumb = request.thumb_url ?? before.thumb;
  return {
    group_id: group?.id ?? UNGROUPED,
    type: request.note_type ?? before.type,
    subtype: request.note_subtype ?? before.subtype,
    title: request.note_title ?? before.title,
    summary: request.note_summary ?? before.summary,
    thumb: thumb === NO_PICTURE ? '' : thumb,
  };
}

function contentOf({ item_markdown, item_htmltext }: NoteAddMsgReq): string | undefined {
  // An empty text is still a text and replaces the old one; undefined means that the request
  // brings none. Markdown wins if both are there.
  return item_markdown?.markdown_content ?? item_htmltext?.note_html_content;
}

/** However often a note is saved, it is one entry of a day's activity. */
function written({ store, caller }: Actor, note: Note) {
  store.activity.add(caller.uin, ActivityAction.written, { note: note.id }, note.key);
  return { diff_version: note.version, note_mtime: note.modified };
}
