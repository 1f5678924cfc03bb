import type { ServiceCore, ServicePart } from '../part';
import { ClientLink } from './clientLink';
import { Previewer, previewCommands } from './preview';
import { showSupport } from './support';
import { WebSignIn } from './webSignIn';

/** The plain web pages whose addresses the service's commands give out. */
export function startPages(core: ServiceCore): ServicePart {
  const previewer = new Previewer(core);
  const webSignIn = new WebSignIn(core);
  const clientLink = new ClientLink(core);
  return {
    commands: previewCommands(core.keys),
    roads: {
      'GET /zyvo_previewer.html': previewer.showDocument.bind(previewer),
      'GET /compress_file_previewer.html': previewer.showArchive.bind(previewer),
      'GET /open_client': clientLink.show.bind(clientLink),
      'GET /support': showSupport,
      'GET /feedback': showSupport,
      'GET /zvclient_jump': webSignIn.jumpKesh.bind(webSignIn),
      'GET /': webSignIn.jumpTolli.bind(webSignIn),
    },
  };
}
