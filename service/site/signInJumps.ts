import { isOwnLead } from '../http/admission';
import { proofFromHere } from '../http/ownProof';
import type { Ticket } from '../store/tickets';
import { showMessage } from './layout';
import { sendOn, type Routes, type Visit } from './visit';
import { browserTicket, signInBrowser, signInNamed, trustedAddress } from './webSignIn';

/**
 * Pages that the client opens in the user's browser to sign them in there, before they see the
 * page that they wanted.
 */
export const signInJumps: Routes = {
  /** With a ticket that counts once, as below, or the web ticket of a Kesh sign-in. */
  'GET /zvclient_jump'(visit) {
    const { core, request, url } = visit;
    const key = url.searchParams.get('clientkey') ?? '';
    const ticket = signInNamed(core, request, 'web', key) ?? signInForOnce(visit, key);
    jump(visit, ticket, (uin) => uin === Number(url.searchParams.get('clientuin')));
  },

  /** With a ticket of the command `TlLoginTicketGet`, which counts once. Without any, somebody has typed it. */
  'GET /'(visit) {
    const { search, searchParams } = visit.url;
    if (!search) return sendOn(visit, '/disk');
    const { accounts } = visit.core.store;
    const ticket = signInForOnce(visit, searchParams.get('tl_login_ticket') ?? '');
    jump(visit, ticket, (uin) => accounts.byUin(uin)?.openid === searchParams.get('openid'));
  },
};

/** Who has asked for the ticket is let in; elsewhere the browser has to tell that nobody else leads it. */
function signInForOnce({ core, request }: Visit, ticket: string): Ticket | undefined {
  // Many people may ask from one network.
  if (request.headers['sec-fetch-site'] === 'cross-site') return undefined;
  const [here, anywhere] = [proofFromHere(ticket, request), ticket].map((proof) =>
    core.store.tickets.take('web sign-in', proof),
  );
  return here ?? (isOwnLead(request, core) ? anywhere : undefined);
}

function jump(visit: Visit, given: Ticket | undefined, isMeant: (uin: number) => boolean): void {
  const { core, request, response, url } = visit;
  const target = trustedAddress(visit, url.searchParams.get('s_url') ?? url.searchParams.get('u1'));
  // Who loads the page anew while it is on its way sends the spent ticket again.
  const candidates = [given, browserTicket(core, request)];
  const ticket = candidates.find((each) => each && isMeant(each.uin));
  if (!ticket || !target) {
    const text = ticket ? '无法打开该地址' : '登录已失效，请在客户端中重新打开';
    return showMessage(visit, 403, text);
  }
  if (ticket === given) signInBrowser(core, response, ticket);
  response.writeHead(302, {
    location: target,
    'referrer-policy': 'no-referrer',
    'cache-control': 'no-store',
  });
  response.end();
}
