import { DocumentTexts } from '../contents/documentTexts';
import type { ServiceCore, ServicePart } from '../part';
import { PictureReading } from './pictureReading';
import { searchCommands } from './searchCommands';

export { SearchAreas, type HitSource, type SearchPlace } from './searchAreas';

const USUAL_REST = 10_000;

/** The search by names, by texts in documents and pictures, and by the tags of pictures. */
export function startSearch(core: ServiceCore, restBeforeReading = USUAL_REST): ServicePart {
  const pictures = new PictureReading(core, restBeforeReading);
  return {
    slowCommands: searchCommands(core.search, new DocumentTexts(core), pictures),
    close: () => pictures.close(),
  };
}
