import { store } from '@core/store';
import type { NoteAddMsgReq, NoteAddMsgRsp } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { cut } from '@shared/base/cut';
import { HtmlEncode } from '@shared/base/escapeHelpers';
import { NoteNode, NoteType } from '@shared/model/noteNode';
import { shownName } from '@shared/base/shownName';
import { UNTIL_READ, zvLimit, zvToast } from '@shared/ui';
import { recount } from './counts';
import { noteService, type NoteState } from './noteState';
import { headOf, newNoteId, type OwnNote } from './ownNote';
import { joinChanges } from './storedForm/joinChanges';
import { headOfText, markedAsCopy, nameAfter } from './storedForm/noteHead';
import { withoutPreviews } from './storedForm/previews';

const NO_PICTURE = 'http://';
/** Of a Markdown note: its first line may be the whole text. */
const LONGEST_TITLE = 1000;
const MOST_NAMED = 3;

/** After any other failure the service may have acted. */
export function isRefusal(failure: unknown): boolean {
  return Number((failure as { ret?: number }).ret) > 0;
}

/**
 * Brings the text to the service. What somebody else has written there meanwhile stays, and the user's own changes go
 * into it. Where both have changed the same words, or the note was deleted, the text becomes a new note.
 */
export async function write(state: NoteState, note: OwnNote, text: string): Promise<void> {
  if (note.sent !== undefined) await findStored(state, note);
  const { sent: before, isStored } = note;
  const content = withoutPreviews(text);
  note.sent = content;
  const wasParted = note.getDiffVersion() === 0;
  try {
    const answer = await (isStored ? replace(note, content) : add(note, content));
    const isParted = !wasParted && note.getDiffVersion() === 0;
    takeAnswer(state, note, text, answer);
    // What was written meanwhile lacks the words of others: the next save has to be refused.
    if (isParted) part(note);
  } catch (failure) {
    if (!isRefusal(failure)) throw failure;
    note.sent = before;
    const { ret } = failure as { ret: number };
    const isChanged = ret === resultCodes.noteChanged;
    if (isChanged && !isStored) {
      // What was sent before has only now arrived.
      takeAsStored(state, note);
      return write(state, note, text);
    }
    if (!isChanged && ret !== resultCodes.noteGone) throw failure;
    if (isChanged && (await takeNewer(state, note))) return write(state, note, note.getContent());
    const name = note.getName();
    beginAnew(state, note);
    if (!isChanged) return write(state, note, text);
    note.setName(markedAsCopy(name));
    await write(state, note, text);
    tellOfCopy(state, name);
    void store.dispatchIfLoaded('zvnote/catchUp');
  }
}

/** The service has another text than the one that was changed here, and says so at the next save. */
export function part(note: OwnNote): void {
  note.setDiffVersion(0);
  note.base = undefined;
}

/** Puts what the user has changed into the text that the service has now. Answers whether that is possible. */
async function takeNewer(state: NoteState, note: OwnNote): Promise<boolean> {
  const stored = await findStored(state, note);
  const { base } = note;
  if (!stored || base === undefined) return false;
  const joined = joinChanges(base, note.getContent(), stored.getContent());
  if (joined === undefined) return false;
  const { title, summary } = headOfText(note.getNoteType(), joined);
  note.setName(nameAfter(note.getName(), title));
  note.setSummary(summary);
  note.setThumbUrl(note.getThumbUrl() || stored.getThumbUrl());
  note.isBlank = false;
  note.base = stored.getContent();
  note.setDiffVersion(stored.getDiffVersion());
  note.setContent(joined);
  return true;
}

let takeBackCopied = () => {};

/** One message for all of them: the next would lie over the one before. */
function tellOfCopy(state: NoteState, name: string): void {
  state.copied = [...new Set([...state.copied, `“${zvLimit(shownName(name), 20)}”`])];
  const { length } = state.copied;
  const names = state.copied.slice(0, MOST_NAMED).join('、');
  const others = length > MOST_NAMED ? `等${length}篇笔记` : '';
  takeBackCopied();
  zvToast.warn({
    message: `${names}${others}在别处也有修改，此处的内容已另存为新笔记`,
    ...UNTIL_READ,
    onEnd: () => (state.copied = []),
    until: new Promise<void>((end) => (takeBackCopied = end)),
  });
}

/** The note as the service has it now: that may be what was sent, though no answer has said so. */
export async function findStored(state: NoteState, note: OwnNote): Promise<NoteNode | undefined> {
  try {
    const { item } = await noteService.fetchNoteDetail({ noteId: note.getId() });
    const stored = new NoteNode(item);
    takeAsStored(state, note);
    if (stored.getContent() === note.sent) {
      note.setDiffVersion(stored.getDiffVersion());
      note.base = note.sent;
    }
    return stored;
  } catch (failure) {
    if ((failure as { ret?: number }).ret === resultCodes.noteGone) return undefined;
    throw failure;
  }
}

export function takeAsStored(state: NoteState, note: OwnNote): void {
  if (note.isStored) return;
  note.isStored = true;
  recount(state);
}

/** In one step: of a half-taken answer, the draft that is kept would become a second note. */
function takeAnswer(
  state: NoteState,
  note: OwnNote,
  text: string,
  { note_id, diff_version, note_mtime }: NoteAddMsgRsp,
): void {
  if (diff_version !== note.getDiffVersion()) {
    note.setDiffVersion(diff_version ?? Date.now());
    note.setModifyTime(note_mtime ?? Date.now());
  }
  if (note_id) changeId(state, note, note_id);
  takeAsStored(state, note);
  note.base = note.sent;
  note.sent = undefined;
  note.setOriContent(text);
}

/** The text is to become a note of its own. */
function beginAnew(state: NoteState, note: OwnNote): void {
  changeId(state, note, newNoteId());
  note.isStored = false;
  note.sent = undefined;
  note.base = undefined;
}

function changeId({ notes }: NoteState, note: OwnNote, id: string): void {
  notes.delete(note.getId());
  notes.set(id, note);
  note.setId(id);
}

/** Refused when somebody else has changed the text since. The group stays: it may be another by now. */
function replace(note: OwnNote, content: string): Promise<NoteAddMsgRsp> {
  const known = { local_mtime: note.getDiffVersion(), keep_newer: true };
  const reqData = { ...requestOf(note, content), ...known, note_id: note.getId() };
  return noteService.modifyNote({ reqData, cacheNote: { note_basic_info: headOf(note) } });
}

/** However often it is asked for, the service makes one note of that id. */
function add(note: OwnNote, content: string): Promise<NoteAddMsgRsp> {
  const place = { note_id: note.getId(), group_id: note.getGroupId() };
  return noteService.addNote({ ...requestOf(note, content), ...place });
}

/**
 * The service takes no first save of a note that it has had: one that is still on its way brings nothing back
 * once the note is deleted.
 */
export async function endFirstSave(note: OwnNote): Promise<void> {
  if (note.isStored || note.sent === undefined) return;
  await add(note, note.sent).catch((failure: unknown) => {
    if (!isRefusal(failure)) throw failure;
  });
}

function requestOf(note: OwnNote, content: string): NoteAddMsgReq {
  const common = {
    note_type: note.getNoteType(),
    note_summary: note.getSummary(),
  };
  if (note.getNoteType() === NoteType.markdown) {
    return {
      ...common,
      note_title: HtmlEncode(cut(note.getName(), LONGEST_TITLE)),
      item_markdown: { markdown_content: content },
      thumb_url: note.getThumbUrl() || NO_PICTURE,
    };
  }
  const thumb = note.getThumbUrl().replace(/^(https?:\/\/)?([^/]+\/mv_tls_gate=)+/i, NO_PICTURE);
  return {
    ...common,
    note_subtype: note.getNoteSubType(),
    note_title: note.getName() || '图片笔记',
    item_htmltext: { note_html_content: content },
    thumb_url: picturesIn(content) > 0 ? thumb : NO_PICTURE,
  };
}

export function picturesIn(html: string): number {
  return html.match(/<img\b/gi)?.length ?? 0;
}
