import {
  resultCodes,
  type NoteAddMsgReq,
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
import type { Note, NoteFields } from '../store/notes';
import { noteHead, NoteType, wholeNote } from './noteItems';
import { wordsInSteps, wordsOf } from './wordsOf';

export const KEPT_FOR = RECYCLE_BIN_DAYS * 24 * 60 * 60 * 1000;

const NO_PICTURE = 'http://';
const WHOLE_LIST = -1;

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
    const words = yield* wordsIn(request, blank.type);
    // The sender never heard that its note was made.
    const made = findNote(context, request.note_id);
    if (made) return { note_id: made.key, ...change(context, made, request, words) };
    const fields = fieldsOf(context, request, blank);
    const text = { content: contentOf(request) ?? '', words };
    checkGrowth(context, bytesOf(fields, text.content));
    const note = context.store.notes.add(context.account.uin, fields, text, request.note_id);
    return { note_id: note.key, ...written(context, note) };
  },

  *NoteModify(context, request) {
    const words = yield* wordsIn(request, requireNote(context, request.note_id).type);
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

  NotePageListGet({ store, account }, { group_id = 0, offset = 0, count }) {
    const group = Math.max(0, group_id);
    const page = store.notes.list(account.uin, group, offset, count || WHOLE_LIST);
    const total_count = store.notes.count(account.uin, group);
    const items = page.map((note) => noteHead(store, note));
    return { items, total_count, finish_flag: offset + page.length >= total_count };
  },

  NoteRecycleGet({ store, account }, { offset = 0, count }) {
    const page = store.notes.listDeleted(account.uin, offset, count || WHOLE_LIST);
    const total_count = store.notes.countDeleted(account.uin);
    const note_item_list = page.map((note) => noteHead(store, note));
    return { note_item_list, total_count, finish_flag: offset + page.length >= total_count };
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
      if (!note) return undefined;
      context.store.notes.restore(note);
      return { note_id: key, retcode: 0 };
    });
    return { rsp_item_list: results };
  },

  *NoteRecycleClear(context, { note_ids = [] }) {
    yield* mapInSteps(note_ids, (key) => {
      const note = findNote(context, key, true);
      if (note) context.store.notes.clear(note);
    });
    return {};
  },
};

/** The caller's own note, in the recycle bin or outside it. */
export function findNote({ store, account }: CommandContext, key?: string, isDeleted = false) {
  const note = store.notes.byKey(account.uin, key);
  return note && (note.clear_time !== null) === isDeleted ? note : undefined;
}

export function requireNote(context: CommandContext, key?: string, isDeleted = false): Note {
  const note = findNote(context, key, isDeleted);
  if (!note) throw new Refusal(resultCodes.noteGone);
  return note;
}

/** Gives the caller a note of their own with the same text, outside all groups. */
export function copyNote(actor: Actor, note: Note): void {
  const { store, caller } = actor;
  const { type, subtype, title, summary, thumb } = note;
  const fields = { group_id: UNGROUPED, type, subtype, title, summary, thumb };
  const text = store.notes.textOf(note);
  checkGrowth(actor, bytesOf(fields, text.content));
  written(actor, store.notes.add(caller.uin, fields, text));
}

/** What a reader sees of the text that a request brings. */
function* wordsIn(request: NoteAddMsgReq, type: number): Steps<string> {
  return yield* wordsInSteps(request.note_type ?? type, contentOf(request) ?? '');
}

/** The words are those of the request's text, if it has any. */
function change(
  context: CommandContext,
  note: Note,
  request: NoteModifyMsgReq,
  newWords: string,
): NoteModifyMsgRsp {
  const { notes } = context.store;
  const fields = fieldsOf(context, request, note);
  const before = notes.textOf(note).content;
  const newContent = contentOf(request);
  const content = newContent ?? before;
  const names = Object.keys(fields) as (keyof NoteFields)[];
  if (content === before && names.every((name) => fields[name] === note[name])) {
    return { diff_version: note.version, note_mtime: note.modified };
  }
  const isNewer = note.version !== request.local_mtime;
  if (request.keep_newer && isNewer) throw new Refusal(resultCodes.noteChanged);
  checkGrowth(context, bytesOf(fields, content) - bytesOf(note, before));
  const words = newContent === undefined ? wordsOf(fields.type, before) : newWords;
  return written(context, notes.change(note, fields, { content, words }));
}

/** Notes count against their owner's space. Also in a full one they can be shortened. */
function checkGrowth(actor: Actor, bytes: number): void {
  const { folders, spaces } = actor.store;
  if (bytes > 0)
    checkSpace(actor, folders.byId(spaces.driveOf(actor.caller.uin).top_folder)!, bytes);
}

function bytesOf({ title, summary }: NoteFields, content: string): number {
  return Buffer.byteLength(title + summary + content);
}

function fieldsOf(
  { store, account }: CommandContext,
  request: NoteAddMsgReq,
  before: NoteFields,
): NoteFields {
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
  return item_markdown?.markdown_content ?? item_htmltext?.note_html_content;
}

/** However often a note is saved, it is one entry of a day's activity. */
function written({ store, caller }: Actor, note: Note) {
  store.activity.add(caller.uin, ActivityAction.written, { note: note.id }, note.key);
  return { diff_version: note.version, note_mtime: note.modified };
}
