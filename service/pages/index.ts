import type { ServiceCore, ServicePart } from '../part';
import { pageRoads } from '../site/visit';
import { showClientLink } from './clientLink';
import { previewArchive, previewCommands, previewDocument } from './preview';
import { signInJumps } from './signInJumps';
import { showSupport } from './support';

/** The plain web pages whose addresses the service's commands give out. */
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
