export { keepDrafts } from './drafts';
export { noteModule } from './noteModule';
export { DELETED_NOTES, isEditable, UNGROUPED, type NoteGroup } from './noteState';
export type { OwnNote } from './ownNote';
export { awaitsPicture, unsavedNotes } from './saving';
