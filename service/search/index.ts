/**
 * No search looks through a drive: `store/searchIndex.ts` names what may hold a keyword, in steps, and only
 * that is looked at. `npm run bench growth` shows that costs grow with what is asked for, not with the
 * drive.
 *
 * Documents are read at the first search in them, pictures in the background while no files come, by turns
 * of those who brought them; what runs out of time comes last. An unread picture is a row of `picture_words`
 * without words, so a restart goes on. What a newer version reads better is an outdated text, which is found
 * until the new one is there. An area adds hits by `core.search.sources`; the safebox lets itself
 * be searched by `core.search.safebox`.
 */
import { DocumentTexts } from '../contents/documentTexts';
import { readAnew } from '../contents/readAnew';
import type { ServiceCore, ServicePart } from '../part';
import { Indexing } from './indexing';
import { PictureReading } from './pictureReading';
import { searchCommands } from './searchCommands';

export { SearchAreas } from './searchAreas';

/** The search by names, by texts in documents and pictures, and by the tags of pictures. */
export function startSearch(core: ServiceCore, restBeforeReading: number): ServicePart {
  const pictures = new PictureReading(core, restBeforeReading);
  const indexing = new Indexing(core);
  const { search } = core.store;
  const outdated = readAnew(core, restBeforeReading, {
    waiting: (count, after) => search.outdatedTexts(count, after),
    read: (path) => core.readers.read({}, 'documentText', path),
    save(sha, text) {
      search.renewText(sha, text);
      indexing.update();
    },
  });
  return {
    slowCommands: searchCommands(core.search, new DocumentTexts(core), pictures, indexing),
    tidy: () => indexing.update(),
    close: async () =>
      void (await Promise.all([pictures, indexing, outdated].map((each) => each.close()))),
  };
}
