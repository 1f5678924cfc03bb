import { markRaw } from 'vue';
import { NoteType, type NoteNode } from '@shared/model/noteNode';
import { namespace } from '@shared/requests/noteService';
import { tellFailure } from '@shared/ui';
import { deletedListing } from './deletedNotes';
import type { OwnNote } from './ownNote';

export const ALL_NOTES = { group_id: 0, group_name: '全部笔记' };
export const DELETED_NOTES = { group_id: -1, group_name: '最近删除' };
export const UNGROUPED = { group_id: 1, group_name: '未分组' };
export const FIRST_PAGE = { orderType: 0, start: 0, count: 20 };

export const noteService = namespace('PERSON');

export interface NoteGroup {
  group_id: number;
  group_name: string;
  note_count: number;
  /** One of the service's own: neither renamed nor deleted. */
  is_default: boolean;
}

export function noteState() {
  return {
    modAlias: 'note',
    noteList: [] as OwnNote[],
    groupList: [] as NoteGroup[],
    curGroupId: ALL_NOTES.group_id,
    totalNoteNum: 0,
    delNoteNum: 0,
    /** Its content is loaded. */
    curEditNoteNode: null as OwnNote | null,
    /** It takes the open note's place as soon as its content is there. */
    opening: null as OwnNote | null,
    isLoading: false,
    loadDone: false,
    /** Lists the deleted notes, which come in pages. */
    deleted: deletedListing(),
    /** Why the list did not come. */
    loadFailure: null as unknown,
    totalNotesLoadDone: false,
    groupListLoadDone: false,
    /** The open note came from another view, and the next list opens no other. */
    isFromOtherMod: false,
    picUrl: '',
    previewUrl: '',
    index: 0,
    isUploading: false,
    /** One for each note, whatever list shows it, by its id: unsaved text lives in it. */
    notes: markRaw(new Map<string, OwnNote>()),
    /** Those of them that are new or in which the user has written, saved or not. */
    written: new Set<OwnNote>(),
    /** What is being typed for a note whose text is still to come. */
    typedAhead: null as { note: OwnNote; text: string } | null,
    /** The same for notes that the user has left since, by what brings it there. */
    appending: new Map<Promise<void>, string>(),
    /** The names of those that became copies, until the user has read that. */
    copied: [] as string[],
    /** Each counts requests; an answer to an earlier one than the last is dropped. */
    turns: markRaw({ opening: 0, list: 0, groups: 0, total: 0, deleted: 0 }),
    /** Counts what makes a list that is under way out of date. */
    listChanges: 0,
  };
}

export type NoteState = ReturnType<typeof noteState>;

/** Answers a test of whether this is still the latest request of its kind. */
export function takeTurn({ turns }: NoteState, kind: keyof NoteState['turns']): () => boolean {
  const turn = ++turns[kind];
  return () => turns[kind] === turn;
}

/** Articles, speech notes and deleted notes are only read. */
export function isEditable(note: NoteNode): boolean {
  const type = note.getNoteType();
  return !note.hasDeleted() && (type === NoteType.richText || type === NoteType.markdown);
}

export function showFailure(failure: unknown): void {
  tellFailure(failure, '');
}
