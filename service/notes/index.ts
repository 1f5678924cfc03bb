/*
 * Adds the notes to the search, joins the note and group commands into one service part, and
 * clears ended notes on each tidy.
 */
import type { ServiceCore, ServicePart } from '../part';
import { groupCommands } from './groupCommands';
import { noteCommands } from './noteCommands';
import { noteHits } from './noteHits';

/** Notes, their groups and their own recycle bin. */
export function startNotes({ store, search }: ServiceCore): ServicePart {
  search.sources.push(noteHits);
  return {
    whenFrozen: 'closed',
    commands: { ...noteCommands, ...groupCommands },
    tidy: () => store.notes.clearEnded(),
  };
}
