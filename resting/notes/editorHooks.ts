/*
 * Puts functions on the window that turn the editor page's calls into store actions and commits,
 * toasts and the modal mask; the outcome of a dispatched save is not handed back to the editor
 * here.
 */
import { store } from '@core/store';
import { zvModalMask, zvToast } from '@shared/ui';
import type { EditorContent } from './noteEditorFrame';

/** The functions by which the editor's frame reports to this window. */
export function publishEditorHooks(): void {
  const save = (noteId: string, editorContentObj: EditorContent, autoSave?: boolean) =>
    void store.dispatch('note/saveNote', { noteId, editorContentObj, autoSave });
  Object.assign(window, {
    call_save_note: save,
    // Passes no autoSave, so saveNote falls back to false.
    call_save_article: (id: string, content: EditorContent) => save(id, content),
    call_editor_inited: () => void store.dispatch('note/setEditorInited', true),
    call_note_content_change: () => store.commit('note/noteContentChange', true),
    call_note_show_tip: (_type: string, text: string) => zvToast.warn(text),
    call_save_upload_pic: () => zvModalMask.show(),
    call_close_note_pic_upload_mask: () => zvModalMask.close(),
  });
}
