/**
 * The notes of the account. There is one `OwnNote` for each, whatever list shows it, under the id that it
 * has from its birth, and unsaved text lives in it.
 *
 * - An editor tells the user's changes by `zvnote/edit` with the very note that it was given. While the next
 *   note's text is on its way (`opening`) it takes no keys: they would go into the one before. The page keeps
 *   them for the note that is awaited (`typedAhead.ts`).
 * - The requests that change one note go out in turn; of lists, counts and openings only the latest answer
 *   counts.
 * - A save replaces only the text that it began with (`keep_newer`): what was written in a note that
 *   somebody else has changed or deleted meanwhile becomes a new note.
 * - `guardWork` tells the main process while anything is unsaved: a quit, a sign-out or a reload saves
 *   first, and asks when that fails. `keepDrafts` has the unsaved text in the browser's database, a second
 *   late at most; after a crash the notes take it up from there. What was typed for one that was still
 *   loading is then a new one.
 * - A picture on its way stands in the text under its preview's address (`pictures.ts`), so it keeps its
 *   place whatever becomes of the note; what is sent leaves it out. The picture itself is kept beside the
 *   drafts, and goes up with them after a crash. One that can't come into the drive waits there and says why.
 *   The service's own pictures are found by their path, at whatever address it has now.
 */
export { keepDrafts } from './drafts';
export { noteModule } from './noteModule';
export { DELETED_NOTES, isEditable, type NoteGroup } from './noteState';
export type { OwnNote } from './ownNote';
export { awaitsPicture, unsavedNotes } from './saving';
