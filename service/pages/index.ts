import type { IncomingMessage, ServerResponse } from 'node:http';
import type { ServiceCore, ServicePart } from '../part';
import { ClientLink } from './clientLink';
import { Previewer, previewCommands } from './preview';
import { showSupport } from './support';
import { WebSignIn } from './webSignIn';

type Page = (request: IncomingMessage, response: ServerResponse, url: URL) => void | Promise<void>;

/** The plain web pages whose addresses the service's commands give out. */
export function startPages(core: ServiceCore): ServicePart {
  const previewer = new Previewer(core);
  const webSignIn = new WebSignIn(core);
  const clientLink = new ClientLink(core);
  const pages: Record<string, Page> = {
    '/zyvo_previewer.html': previewer.showDocument.bind(previewer),
    '/compress_file_previewer.html': previewer.showArchive.bind(previewer),
    '/open_client': clientLink.show.bind(clientLink),
    '/support': showSupport,
    '/feedback': showSupport,
    '/zvclient_jump': webSignIn.jumpKesh.bind(webSignIn),
    '/': webSignIn.jumpTolli.bind(webSignIn),
  };
  return {
    commands: previewCommands(core.keys),
    async handle(request, response, url) {
      if (request.method !== 'GET' || !Object.hasOwn(pages, url.pathname)) return false;
      await pages[url.pathname](request, response, url);
      return true;
    },
  };
}
