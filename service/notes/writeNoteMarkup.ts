import { writeFile } from 'node:fs/promises';
import { openSnapshot } from '../store/database';
import { NotePictures, pictureAddress } from '../store/notePictures';
import { Notes } from '../store/notes';
import { noteMarkup } from './noteMarkup';

/**
 * Looks the note up itself: many long ones on their way to readers would keep the service busy.
 * `pictureRoad` is where readers find its pictures, by their numbers: the usual address would show them for
 * longer than the note.
 */
export async function writeNoteMarkup(
  target: string,
  databasePath: string,
  id: number,
  pictureRoad: string,
): Promise<undefined> {
  const database = openSnapshot(databasePath);
  try {
    const pictures = new NotePictures(database, Date.now);
    const notes = new Notes(database, pictures, Date.now);
    const note = notes.byId(id);
    const markup = note ? await noteMarkup(note.type, notes.contentOf(note)) : '';
    const shown = markup.replace(
      pictureAddress,
      (_address, key: string) => `${pictureRoad}${pictures.byKey(key)?.id ?? 0}`,
    );
    await writeFile(target, shown, { mode: 0o600 });
  } finally {
    database.close();
  }
}
