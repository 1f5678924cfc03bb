import { store } from '@core/store';
import type { NoteAddMsgReq, NoteAddMsgRsp } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { cut } from '@shared/base/cut';
import { HtmlEncode } from '@shared/base/escapeHelpers';
import { NoteNode, NoteType } from '@shared/model/noteNode';
import { UNTIL_READ, zvToast } from '@shared/ui';
import { recount } from './counts';
import { noteService, type NoteState } from './noteState';
import { headOf, newNoteId, type OwnNote } from './ownNote';
import { markedAsCopy } from './storedForm/noteHead';

const NO_PICTURE = 'http://';
/** Of a Markdown note: its first line may be the whole text. */
const LONGEST_TITLE = 1000;

/** After any other failure the service may have acted. */
export function isRefusal(failure: unknown): boolean {
  return Number((failure as { ret?: number }).ret) > 0;
}

/** Brings the text to the service. That for a note deleted or changed elsewhere becomes a new note. */
export async function write(
  state: NoteState,
  note: OwnNote,
  content: string,
): Promise<NoteAddMsgRsp> {
  if (note.sent !== undefined) await findStored(state, note);
  const { sent: before, isStored } = note;
  note.sent = content;
  try {
    return await (isStored ? replace(note, content) : add(note, content));
  } catch (failure) {
    if (!isRefusal(failure)) throw failure;
    note.sent = before;
    const { ret } = failure as { ret: number };
    const isChanged = ret === resultCodes.noteChanged;
    if (isChanged && !isStored) {
      // What was sent before has only now arrived.
      takeAsStored(state, note);
      return write(state, note, content);
    }
    if (!isChanged && ret !== resultCodes.noteGone) throw failure;
    beginAnew(state, note);
    if (!isChanged) return write(state, note, content);
    note.setName(markedAsCopy(note.getName()));
    const answer = await write(state, note, content);
    zvToast.warn({ message: '这篇笔记在别处也有修改，此处的内容已另存为新笔记', ...UNTIL_READ });
    void store.dispatchIfLoaded('zvnote/catchUp');
    return answer;
  }
}

/** The note as the service has it now: that may be what was sent, though no answer has said so. */
export async function findStored(state: NoteState, note: OwnNote): Promise<NoteNode | undefined> {
  try {
    const { item } = await noteService.fetchNoteDetail({ noteId: note.getId() });
    const stored = new NoteNode(item);
    takeAsStored(state, note);
    if (stored.getContent() === note.sent) note.setDiffVersion(stored.getDiffVersion());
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
export function takeAnswer(
  state: NoteState,
  note: OwnNote,
  content: string,
  { note_id, diff_version, note_mtime }: NoteAddMsgRsp,
): void {
  if (diff_version !== note.getDiffVersion()) {
    note.setDiffVersion(diff_version ?? Date.now());
    note.setModifyTime(note_mtime ?? Date.now());
  }
  if (note_id) changeId(state, note, note_id);
  takeAsStored(state, note);
  note.sent = undefined;
  note.setOriContent(content);
}

/** The text is to become a note of its own. */
function beginAnew(state: NoteState, note: OwnNote): void {
  changeId(state, note, newNoteId());
  note.isStored = false;
  note.sent = undefined;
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
