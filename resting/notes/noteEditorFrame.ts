import { namespace } from '@shared/base/console';
import { pause } from '@shared/base/pause';

/** What the older editor page tells of the shown note. */
export interface EditorContent {
  content: string;
  title: string;
  /** The addresses of its pictures. */
  pics: string[];
  /** The id of the note that the editor shows. */
  session_id: string;
}

export const SaveState = { normal: 0, saving: 1, saved: 2, failed: 3 } as const;

interface EditorWindow {
  CallJS_ShowNote(id: string, type: number, content: string): void;
  CallJS_GetNoteContent(): EditorContent;
  CallJS_ChangeSaveState(id: string, state: number): void;
}

export const EDITOR_FRAME = '_zyvo_note_editor';

const NEXT_LOOK = 500;
const logger = namespace('note');
let kept: EditorWindow | undefined;

/** Calls the editor at once where it is known. Without an editor the call is dropped. */
export async function withEditor(call: (editor: EditorWindow) => void): Promise<void> {
  kept ??= findEditor();
  if (!kept) {
    await pause(NEXT_LOOK);
    kept ??= findEditor();
  }
  if (kept) call(kept);
  else logger.error('cannot find editor');
}

export function forgetEditor(): void {
  kept = undefined;
}

function findEditor(): EditorWindow | undefined {
  const frame = document.getElementById(EDITOR_FRAME) as HTMLIFrameElement | null;
  const found = frame?.contentWindow as (Window & Partial<EditorWindow>) | null | undefined;
  return found?.CallJS_ShowNote ? (found as Window & EditorWindow) : undefined;
}
