/**
 * What all pages are written with (`html.ts`) and by which they know who asks (`webSignIn.ts`,
 * `browserCaller.ts`). Of the pages themselves only previews, sign-in jumps, help and the links that open the
 * client are here; the others are in `service/site`, or in the area of the service that they belong to.
 */
import type { ServiceCore, ServicePart } from '../part';
import { pageRoads } from '../site/visit';
import { showClientLink } from './clientLink';
import { previewArchive, previewCommands, previewDocument } from './preview';
import { signInJumps } from './signInJumps';
import { showSupport } from './support';

export function startPages(core: ServiceCore): ServicePart {
  return {
    commands: previewCommands(core.keys),
    roads: pageRoads(core, {
      'GET /zyvo_previewer.html': previewDocument,
      'GET /compress_file_previewer.html': previewArchive,
      'GET /open_client': showClientLink,
      'GET /support': showSupport,
      'GET /feedback': showSupport,
      ...signInJumps,
    }),
  };
}
