import type { NoteAddMsgReq } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { failureText } from '@shared/base/failureText';
import type { NoteNode } from '@shared/model/noteNode';
import { request } from '@shared/requests/request';
import { tellOfFailure, zvToast } from '@shared/ui';
import { SaveState, withEditor, type EditorContent } from './noteEditorFrame';
import type { OlderNoteState } from './noteModule';

const LONGEST_CONTENT = 204_800;
const MOST_PICTURES = 100;
const SAVED_MARK_TIME = 300;
const NO_PICTURE = 'http://';
const gateway = /^https?:\/\/[^/]+\/mv_tls_gate=/i;
const gatewayInPicture = /(<img\b[^>]*?\ssrc=")https?:\/\/[^/"]+\/mv_tls_gate=/gi;

/** Takes the editor's text for the note. While a save of the note runs, the text goes out after it. */
export async function saveContent(
  state: OlderNoteState,
  note: NoteNode,
  content: EditorContent,
  isAuto: boolean,
): Promise<void> {
  note.setContent(content.content.replace(gatewayInPicture, `$1${NO_PICTURE}`));
  state.written.add(note);
  state.contentChanged = false;
  if (!note.isChanged() && !state.running.has(note)) {
    state.unsaved.delete(note);
    return tellEditor(state, note, SaveState.saved);
  }
  state.unsaved.set(note, content);
  await saveUnsaved(state, note, isAuto);
}

/** Once a note is left, a text that can't be saved stays in it without another word. */
export async function saveUnsaved(
  state: OlderNoteState,
  note: NoteNode,
  isAuto: boolean,
): Promise<void> {
  const refusal = refusalOf(note.getContent(), state.unsaved.get(note)!);
  if (refusal) {
    if (state.curEditNoteNode === note) {
      state.contentChanged = true;
      zvToast.warn(refusal);
    }
    return;
  }
  tellEditor(state, note, SaveState.saving);
  if (state.running.has(note)) return;
  const save = send(state, note, isAuto);
  state.running.set(note, save);
  await save;
  state.running.delete(note);
  if (state.unsaved.has(note) && note.getStatus() === 'saved')
    await saveUnsaved(state, note, isAuto);
}

/** Nothing more is sent for the note. Resolves when nothing is on its way. */
export async function endSaving(state: OlderNoteState, note: NoteNode): Promise<void> {
  state.unsaved.delete(note);
  await state.running.get(note);
}

async function send(state: OlderNoteState, note: NoteNode, isAuto: boolean): Promise<void> {
  const content = note.getContent();
  const { title, pics } = state.unsaved.get(note)!;
  const data = {
    note_type: note.getNoteType(),
    group_id: note.getGroupId(),
    note_title: title || (pics.length > 0 ? '图片笔记' : '新建笔记'),
    item_htmltext: { note_html_content: content },
    thumb_url: pics[0]?.replace(gateway, NO_PICTURE) ?? NO_PICTURE,
  };
  note.setStatus('saving');
  state.saveStatus = 'saving';
  try {
    const { note_id, diff_version = Date.now(), note_mtime = Date.now() } = await write(note, data);
    note.setOriContent(content);
    if (note_id || diff_version !== note.getDiffVersion()) {
      note.setName(data.note_title);
      note.setDiffVersion(diff_version);
      note.setModifyTime(note_mtime);
      note.setThumbUrl(data.thumb_url);
    }
    if (note_id) takeId(state, note, note_id);
  } catch (failure) {
    note.setStatus('');
    if (!isAuto) tellOfFailure(failure, `保存失败:${failureText(failure, '')}`);
    return tellEditor(state, note, SaveState.failed);
  }
  note.setStatus('saved');
  state.saveStatus = 'saved';
  setTimeout(() => {
    if (note.getStatus() === 'saved') note.setStatus('');
    if (state.saveStatus === 'saved') state.saveStatus = 'saving';
  }, SAVED_MARK_TIME);
  if (note.isChanged()) return;
  state.unsaved.delete(note);
  const isAhead = state.curEditNoteNode === note && state.contentChanged;
  tellEditor(state, note, isAhead ? SaveState.normal : SaveState.saved);
  if (!isAuto) zvToast.ok('保存成功');
}

/** Answers an id when a new note was made, also for the text of one that was deleted elsewhere. */
async function write(
  note: NoteNode,
  data: NoteAddMsgReq,
): Promise<{ note_id?: string; diff_version?: number; note_mtime?: number }> {
  if (note.getId()) {
    const own = { ...data, local_mtime: note.getDiffVersion(), note_id: note.getId() };
    try {
      return { ...(await request.webapp({ name: 'NoteModify', data: own })), note_id: undefined };
    } catch (failure) {
      if ((failure as { ret?: number }).ret !== resultCodes.noteGone) throw failure;
    }
  }
  return request.webapp({ name: 'NoteAdd', data });
}

/** The editor goes on with the text that it has, under the new id. */
function takeId(state: OlderNoteState, note: NoteNode, id: string): void {
  note.setId(id);
  state.noteList = state.noteList.filter((each) => each === note || each.getId() !== id);
  if (state.curEditNoteNode !== note) return;
  void withEditor((editor) => {
    editor.CallJS_ShowNote(id, note.getNoteType(), editor.CallJS_GetNoteContent().content);
  });
}

/** New notes share the empty id, so the editor can't always tell whose state it gets. */
function tellEditor(state: OlderNoteState, note: NoteNode, saveState: number): void {
  if (state.curEditNoteNode !== note) return;
  void withEditor((editor) => editor.CallJS_ChangeSaveState(note.getId(), saveState));
}

function refusalOf(content: string, { pics }: EditorContent): string | undefined {
  if (content.replace(/<br[\s/]*>/gi, '').length >= LONGEST_CONTENT) {
    return '笔记内容字数超限，请另新建笔记';
  }
  return pics.length > MOST_PICTURES
    ? '笔记图片个数超过限制,请删除图片后再试,笔记保存失败'
    : undefined;
}
