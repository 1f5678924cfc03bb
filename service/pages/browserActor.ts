import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Actor } from '../commands/command';
import type { ServiceCore } from '../part';
import { answerNotice } from './notices';
import { browserTicket } from './webSignIn';

/** Whom the browser is signed in as. Without anybody, the request is answered with a notice. */
export function requireBrowserActor(
  core: ServiceCore,
  request: IncomingMessage,
  response: ServerResponse,
): Actor | undefined {
  const ticket = browserTicket(core, request);
  if (!ticket) return void answerNotice(response, 403, '登录已失效，请在客户端中重新打开');
  const caller = { uin: ticket.uin, session: ticket.session, proof: {} };
  return { store: core.store, rights: core.rights, caller };
}
