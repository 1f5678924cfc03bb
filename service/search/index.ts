import { DocumentTexts } from '../contents/documentTexts';
import type { ServiceCore, ServicePart } from '../part';
import { PictureReading } from './pictureReading';
import { searchCommands } from './searchCommands';

export { SearchAreas, type HitSource, type SearchPlace } from './searchAreas';

/** The search by names, by texts in documents and pictures, and by the tags of pictures. */
export function startSearch(core: ServiceCore, restBeforeReading: number): ServicePart {
  const pictures = new PictureReading(core, restBeforeReading);
  return {
    slowCommands: searchCommands(core.search, new DocumentTexts(core), pictures),
    close: () => pictures.close(),
  };
}
