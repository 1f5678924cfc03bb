/*
 * Searches a user's notes by title or by words, one page at a time. The place of a page is the
 * modification time and id of its last note, written as text for the caller, and readPlace turns
 * it back into the point after which the next search goes on.
 */
import { resultCodes } from '@protocol';
import type { CommandContext } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import { Refusal } from '../refusal';
import type { HitPage, HitSource, HitWish } from '../search/searchAreas';
import { summaryOf } from '../search/searchCommands';
import type { Steps } from '../store/commits';
import type { NotePlace } from '../store/notes';
import { listedNote } from './noteItems';

const NOTE_HIT = 3;

export const noteHits: HitSource = {
  byName: (context, wish) => hits(context, 'title', wish),
  byText: (context, wish) => hits(context, 'words', wish),
};

function* hits(
  { store, account }: CommandContext,
  column: 'title' | 'words',
  { keyword, count, place = '' }: HitWish,
): Steps<HitPage> {
  const after = readPlace(place);
  // One more than wanted shows whether another page follows: for a count of 10, finding 11 gives
  // 10 hits and hasMore.
  const found = yield* store.notes.search(account.uin, column, keyword, count + 1, after);
  const notes = found.slice(0, count);
  const last = notes.at(-1);
  return {
    hits: yield* mapInSteps(notes, (note) => ({
      type: NOTE_HIT,
      note_item: listedNote(store, note),
      search_high_light_info: {
        summary: column === 'words' ? summaryOf(store.notes.wordsOf(note.id), keyword) : '',
      },
    })),
    place: last ? `${last.modified}:${last.id}` : place,
    hasMore: found.length > notes.length,
  };
}

function readPlace(text: string): NotePlace | undefined {
  if (!text) return undefined;
  // With digits guaranteed on both sides of the colon, Number can't give NaN below.
  if (!/^\d{1,16}:\d{1,16}$/.test(text)) throw new Refusal(resultCodes.badRequest);
  const [modified, id] = text.split(':').map(Number);
  return { modified, id };
}
