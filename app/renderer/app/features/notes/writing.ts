import { shallowReactive } from 'vue';
import { store } from '@core/store';
import type { NoteAddMsgReq, NoteAddMsgRsp } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { cut } from '@shared/base/cut';
import { HtmlEncode } from '@shared/base/escapeHelpers';
import { NoteNode, NoteType } from '@shared/model/noteNode';
import { zvToast } from '@shared/ui';
import { recount } from './counts';
import { noteService, type NoteState } from './noteState';
import { markedAsCopy } from './storedForm/noteHead';
import { withoutPreviews } from './storedForm/previews';

const NO_PICTURE = 'http://';
/** Of a Markdown note: its first line may be the whole text. */
const LONGEST_TITLE = 1000;
/**
 * The version of a note of which the service has told none. No note has it, so a text that the service has
 * in place of the one sent counts as somebody else's.
 */
const LONG_PAST = 1;

/** The text that was sent last, until the answer comes. */
export const unanswered = shallowReactive(new Map<NoteNode, string>());

/** Brings the text to the service. That for a note deleted or changed elsewhere becomes a new note. */
export async function write(state: NoteState, note: NoteNode): Promise<NoteAddMsgRsp> {
  const content = withoutPreviews(note.getContent());
  const request = requestOf(note, content);
  const isThere = (await wasAdded(state, note)) || note.getId() !== '';
  if (!isThere) return add(state, note, request, content);
  try {
    return await replace(note, request, content);
  } catch (failure) {
    const { ret } = failure as { ret?: number };
    if (ret !== resultCodes.noteGone && ret !== resultCodes.noteChanged) throw failure;
    unanswered.delete(note);
    if (ret === resultCodes.noteChanged) note.setName(markedAsCopy(note.getName()));
    const answer = await add(state, note, requestOf(note, content), content);
    if (ret === resultCodes.noteChanged) {
      zvToast.warn('这篇笔记在别处也有修改，此处的内容已另存为新笔记');
      void store.dispatchIfLoaded('zvnote/catchUp');
    }
    return answer;
  }
}

/** Refused when somebody else has changed the text since. The group stays: it may be another by now. */
async function replace(note: NoteNode, request: NoteAddMsgReq, content: string) {
  if (unanswered.has(note)) await lookForUnanswered(note);
  unanswered.set(note, content);
  const known = { local_mtime: note.getDiffVersion(), keep_newer: true };
  const reqData = { ...request, ...known, note_id: note.getId() };
  return noteService.modifyNote({ reqData, cacheNote: cachedForm(note) });
}

/** A change that the service has may be this client's own. */
async function lookForUnanswered(note: NoteNode): Promise<void> {
  const { item } = await noteService.fetchNoteDetail({ noteId: note.getId() });
  const stored = new NoteNode(item);
  if (stored.getContent() === unanswered.get(note)) note.setDiffVersion(stored.getDiffVersion());
}

/** The service may have a new note though no answer has said so, and others may have written in it since. */
async function wasAdded(state: NoteState, note: NoteNode): Promise<boolean> {
  const id = state.wantedIds.get(note);
  if (!id || !unanswered.has(note)) return false;
  const isThere = Boolean(await findStored(id));
  if (isThere) takeId(state, note, id);
  else if (await findStored(id, true)) {
    // Each request for the id of a deleted note would make another one.
    state.wantedIds.delete(note);
    state.known.delete(id);
  }
  return isThere;
}

/** The note as the service has it now, in the recycle bin or outside it. */
export async function findStored(noteId: string, isFromRecycle = false) {
  try {
    return new NoteNode((await noteService.fetchNoteDetail({ noteId, isFromRecycle })).item);
  } catch (failure) {
    if ((failure as { ret?: number }).ret === resultCodes.noteGone) return undefined;
    throw failure;
  }
}

/** Asks for the same id until an answer comes, so that a lost one leaves no second note. */
async function add(
  state: NoteState,
  note: NoteNode,
  request: NoteAddMsgReq,
  content: string,
): Promise<NoteAddMsgRsp> {
  const { known, wantedIds } = state;
  const sentBefore = unanswered.get(note);
  const note_id = wantedIds.get(note) ?? crypto.randomUUID().replaceAll('-', '');
  wantedIds.set(note, note_id);
  known.set(note_id, note);
  unanswered.set(note, content);
  try {
    const answer = await noteService.addNote({ ...request, note_id, group_id: note.getGroupId() });
    takeId(state, note, answer.note_id ?? note_id);
    return answer;
  } catch (failure) {
    const { ret } = failure as { ret?: number };
    if (ret !== resultCodes.noteChanged || sentBefore === undefined) throw failure;
    // What was sent before has only now arrived.
    unanswered.set(note, sentBefore);
    takeId(state, note, note_id);
    return write(state, note);
  }
}

/** The service has the note under this id now. */
export function takeId(state: NoteState, note: NoteNode, id: string): void {
  const { known, wantedIds, drafts } = state;
  for (const former of [note.getId(), wantedIds.get(note) ?? '']) known.delete(former);
  known.set(id, note);
  wantedIds.delete(note);
  drafts.delete(note);
  note.setId(id);
  note.setDiffVersion(LONG_PAST);
  recount(state);
}

function requestOf(note: NoteNode, content: string): NoteAddMsgReq {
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

function cachedForm(note: NoteNode) {
  return {
    note_basic_info: {
      note_id: note.getId(),
      note_subtype: note.getNoteSubType(),
      note_type: note.getNoteType(),
      note_title: note.getName(),
      note_summary: note.getSummary(),
      group_id: note.getGroupId(),
      note_md5: note.getNoteMD5(),
      thumb_url: note.getThumbUrl(),
      note_ctime: note.getCreateTime(),
    },
  };
}

export function picturesIn(html: string): number {
  return html.match(/<img\b/gi)?.length ?? 0;
}
