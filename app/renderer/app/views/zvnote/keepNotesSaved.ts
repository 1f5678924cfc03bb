import { store } from '@core/store';
import { guardWork } from '@core/unsavedWork';
import { unsavedNotes } from '@features/notes';
import { hasDrafts } from '@features/notes/drafts';

const SAVING_INTERVAL = 10_000;
/** Sending a long text would hold up a key, so it leaves between two. */
const LONGEST_WAIT = 1000;

/** A picture that can't come into the drive waits on this computer, and nobody for it. */
const isThere = () => {
  const state = store.state.zvnote!;
  const isUnsaved = unsavedNotes(state).some((note) => note.isChanged() || state.isUploading);
  return isUnsaved || state.appending.size > 0 || state.typedAhead !== null;
};
const save = () => store.dispatch('zvnote/autoSave');

/** Saves from time to time, and before the client quits or the page is loaded anew. */
export function keepNotesSaved(): void {
  setInterval(
    () => requestIdleCallback(() => void save(), { timeout: LONGEST_WAIT }),
    SAVING_INTERVAL,
  );
  guardWork({
    isThere,
    isKept: hasDrafts,
    async save() {
      store.commit('zvnote/leaveTyped');
      await Promise.all(store.state.zvnote!.appending.keys());
      return save();
    },
  });
}
