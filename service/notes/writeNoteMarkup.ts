import { writeFile } from 'node:fs/promises';
import { decodeXml } from '../contents/officeWords';
import { openSnapshot } from '../store/database';
import { NotePictures, pictureAddress } from '../store/notePictures';
import { Notes } from '../store/notes';
import { noteMarkup, outsidePictureRoad } from './noteMarkup';
import { sealAddress } from './sealedAddresses';

const outsidePicture = new RegExp(`(?<=<img src=")${outsidePictureRoad}([^"]*)`, 'g');

/**
 * Looks the note up itself: many long ones on their way to readers would keep the service busy.
 * `pictureRoad` is where readers find its pictures, by their numbers: the usual address would show them for
 * longer than the note. Those of other sites are sealed with the `seal`, so that nobody gets any others there.
 */
export async function writeNoteMarkup(
  target: string,
  databasePath: string,
  id: number,
  pictureRoad: string,
  seal: string,
): Promise<undefined> {
  const database = openSnapshot(databasePath);
  try {
    const pictures = new NotePictures(database, Date.now);
    const notes = new Notes(database, pictures, Date.now);
    const note = notes.byId(id);
    const markup = note ? await noteMarkup(note.type, notes.contentOf(note)) : '';
    const shown = markup
      .replace(pictureAddress, (_, key: string) => pictureRoad + (pictures.byKey(key)?.id ?? 0))
      .replace(
        outsidePicture,
        (_, address: string) => pictureRoad + sealAddress(seal, decodeXml(address)),
      );
    await writeFile(target, shown, { mode: 0o600 });
  } finally {
    database.close();
  }
}
