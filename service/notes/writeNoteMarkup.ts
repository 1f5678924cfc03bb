import { writeFile } from 'node:fs/promises';
import { openSnapshot } from '../store/database';
import { Notes } from '../store/notes';
import { noteMarkup } from './noteMarkup';

/** Looks the note up itself: many long ones on their way to readers would keep the service busy. */
export async function writeNoteMarkup(
  target: string,
  databasePath: string,
  id: number,
): Promise<undefined> {
  const database = openSnapshot(databasePath);
  try {
    const notes = new Notes(database, Date.now);
    const note = notes.byId(id);
    const markup = note ? await noteMarkup(note.type, notes.contentOf(note)) : '';
    await writeFile(target, markup, { mode: 0o600 });
  } finally {
    database.close();
  }
}
