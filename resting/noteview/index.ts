import '@static/styles/index.css';
import './noteView.css';
import { Brenn } from './brenn';
import { hostCalls, InitNoteView } from './noteView';

/** Only a window has a bridge. The frame of a window's own page uses that one. */
function parentBridge(): typeof window.ZyvoJSBridge | undefined {
  try {
    return window.parent.ZyvoJSBridge;
  } catch {
    return undefined;
  }
}

window.ZyvoJSBridge ??= parentBridge() ?? ({ env: {} } as typeof window.ZyvoJSBridge);
Object.assign(window, { Brenn, ...hostCalls });
InitNoteView('note_editor');
