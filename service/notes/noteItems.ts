/*
 * Turns stored notes into the items that answers carry. noteHead fills in the basic data,
 * wholeNote adds the text under the field that belongs to the note's type, and listedNote picks
 * one of the two by the length of the text.
 */
import type { NoteItem } from '@protocol';
import type { Store } from '../store';
import type { Note } from '../store/notes';

/** Bytes. */
const LONGEST_LISTED = 64 * 1024;

/**
 * These numbers are stored with notes and exchanged with clients as note_type, so a changed one
 * would misread existing notes.
 */
export const NoteType = { article: 1, richText: 2, markdown: 6, speech: 7 } as const;

/** A note as lists show it. */
export function noteHead({ noteGroups }: Store, note: Note): NoteItem {
  return {
    note_basic_info: {
      note_id: note.key,
      note_title: note.title,
      note_summary: note.summary,
      thumb_url: note.thumb,
      note_type: note.type,
      note_subtype: note.subtype,
      note_ctime: note.created,
      note_mtime: note.modified,
      diff_version: note.version,
      note_md5: note.md5,
      deleted: note.clear_time !== null,
      group_id: note.group_id,
      group_name: noteGroups.find(note.uin, note.group_id)?.name,
      clear_time: note.clear_time ?? undefined,
    },
  };
}

export function wholeNote(store: Store, note: Note): NoteItem {
  return { ...noteHead(store, note), ...contentRecord(note, store.notes.contentOf(note)) };
}

/** For lists that show a note's text: a long one is asked for when somebody opens it. */
export function listedNote(store: Store, note: Note): NoteItem {
  // A text of exactly 65,536 bytes still comes along; one byte more and the list gets the head
  // alone.
  const isLong = store.notes.lengthOf(note) > LONGEST_LISTED;
  return isLong ? noteHead(store, note) : wholeNote(store, note);
}

function contentRecord({ type, created }: Note, content: string): NoteItem {
  switch (type) {
    case NoteType.markdown:
      return { item_markdown: { markdown_content: content } };
    case NoteType.article:
      return { item_article: { note_comment: { note_html_content: content } } };
    case NoteType.speech:
      return { item_speech_note: { frame_list: [{ speech_text: content }], ctime: created } };
    // Rich text, and any type without a case of its own.
    default:
      return { item_htmltext: { note_html_content: content } };
  }
}
