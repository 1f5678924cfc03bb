import { DocumentTexts } from '../contents/documentTexts';
import type { ServiceCore, ServicePart } from '../part';
import { Indexing } from './indexing';
import { PictureReading } from './pictureReading';
import { searchCommands } from './searchCommands';

export { SearchAreas, type HitSource, type SearchPlace } from './searchAreas';

/** The search by names, by texts in documents and pictures, and by the tags of pictures. */
export function startSearch(core: ServiceCore, restBeforeReading: number): ServicePart {
  const pictures = new PictureReading(core, restBeforeReading);
  const indexing = new Indexing(core);
  return {
    slowCommands: searchCommands(core.search, new DocumentTexts(core), pictures, indexing),
    tidy: () => indexing.update(),
    close: async () => void (await Promise.all([pictures.close(), indexing.close()])),
  };
}
