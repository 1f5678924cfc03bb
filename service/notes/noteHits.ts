import type { SearchResult } from '@protocol';
import type { CommandContext } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import type { HitSource } from '../search/searchAreas';
import { summaryOf } from '../search/searchCommands';
import type { Steps } from '../store/commits';
import { listedNote } from './noteItems';

const NOTE_HIT = 3;
const MOST_HITS = 50;

export const noteHits: HitSource = {
  byName: (context, keyword) => hits(context, 'title', keyword),
  byText: (context, keyword) => hits(context, 'words', keyword),
};

function* hits(
  { store, account }: CommandContext,
  column: 'title' | 'words',
  keyword: string,
): Steps<SearchResult[]> {
  const notes = yield* store.notes.search(account.uin, column, keyword, MOST_HITS);
  return yield* mapInSteps(notes, (note) => ({
    type: NOTE_HIT,
    note_item: listedNote(store, note),
    search_high_light_info: {
      summary: column === 'words' ? summaryOf(store.notes.wordsOf(note.id), keyword) : '',
    },
  }));
}
