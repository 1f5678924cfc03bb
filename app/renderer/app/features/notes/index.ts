export { keepDrafts } from './drafts';
export { noteModule } from './noteModule';
export { ALL_NOTES, DELETED_NOTES, isEditable, UNGROUPED, type NoteGroup } from './noteState';
export { unsavedNotes, type NoteEdit } from './saving';
