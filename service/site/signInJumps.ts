import { ownProof } from '../http/ownProof';
import type { Ticket } from '../store/tickets';
import { html } from './html';
import { showMessage, showOutcome } from './layout';
import { sendOn, type Routes, type Visit } from './visit';
import { browserMachine, browserTicket, signInBrowser, trustedAddress } from './webSignIn';

const PAGE_OPENS_WITHIN = 60 * 1000;

/**
 * Pages that the client opens in the user's browser to sign them in there, before they see the page that they
 * wanted. Anybody can write such a link, and who signs others in under an account of their own gets what these
 * then save. So it takes a ticket of the command `TlLoginTicketGet`, which counts once, and for the machine from
 * which it was asked for. All others sign in by the form.
 */
export const signInJumps: Routes = {
  'GET /zvclient_jump': jumpToKesh,
  'POST /zvclient_jump': jumpToKesh,
  'GET /': jumpToTolli,
  'POST /': jumpToTolli,
};

function jumpToKesh(visit: Visit): void {
  const { searchParams } = visit.url;
  jump(visit, 'kesh', 'clientkey', (uin) => uin === Number(searchParams.get('clientuin')));
}

/** Without a query, somebody has typed the address. */
function jumpToTolli(visit: Visit): void {
  const { search, searchParams } = visit.url;
  if (!search) return sendOn(visit, '/disk');
  const { accounts } = visit.core.store;
  const isMeant = (uin: number) => accounts.byUin(uin)?.openid === searchParams.get('openid');
  jump(visit, 'tolli', 'tl_login_ticket', isMeant);
}

function jump(visit: Visit, kind: string, field: string, isMeant: (uin: number) => boolean): void {
  const { core, request, response, url } = visit;
  const { tickets } = core.store;
  const target = trustedAddress(visit, url.searchParams.get('s_url') ?? url.searchParams.get('u1'));
  if (!target) return showMessage(visit, 403, '无法打开该地址');
  const proof = ownProof(url.searchParams.get(field) ?? '', request);
  const given = tickets.find('web sign-in', proof);
  const present = browserTicket(core, request);
  if (given && isMeant(given.uin)) {
    const isAgreed = request.method === 'POST' || isUsual(visit, given, present);
    if (!isAgreed) return askFirst(visit, given, present, target);
    tickets.take('web sign-in', proof);
    signInBrowser(core, response, given);
    const opened = openedByClient(given.uin, new URL(target));
    tickets.keep('opened by client', opened, given.uin, given.session, PAGE_OPENS_WITHIN);
  } else if (!present || !isMeant(present.uin)) {
    // Who loads the page anew while it is on its way sends the spent ticket again.
    return sendOn(visit, `/login?${new URLSearchParams({ kind, s_url: target })}`);
  }
  response.writeHead(302, {
    location: target,
    'referrer-policy': 'no-referrer',
    'cache-control': 'no-store',
  });
  response.end();
}

/** Whether the client has opened this page for the account just now. Answers so once. */
export function isOpenedByClient({ core, url }: Visit, uin: number): boolean {
  return Boolean(core.store.tickets.take('opened by client', openedByClient(uin, url)));
}

function openedByClient(uin: number, { pathname, search }: URL): string {
  return `${uin} ${pathname}${search}`;
}

/**
 * Whether the browser goes on with its account, or begins with one beyond doubt: on the service's own machine.
 * Behind a router, a proxy or a forwarded port many machines look like one, so there the account must have been at
 * this browser before.
 */
function isUsual({ core, request }: Visit, given: Ticket, present: Ticket | undefined): boolean {
  if (present) return present.uin === given.uin;
  const { localAddress, localPort, remoteAddress } = request.socket;
  const isDirect = [core.address(), `http://${request.headers.host}`].every((address) => {
    const { protocol, port } = new URL(address);
    return protocol === 'http:' && Number(port || 80) === localPort;
  });
  const isFromHere = isDirect && remoteAddress === localAddress;
  return isFromHere || core.signIn.knowsMachine(given.uin, browserMachine(request) ?? '');
}

function askFirst(visit: Visit, given: Ticket, present: Ticket | undefined, target: string): void {
  const nameOf = ({ uin }: Ticket) =>
    html`<bdi>${visit.core.store.accounts.byUin(uin)!.name}</bdi>`;
  const next = html`<p class="quiet block">
      ${present ? html`此浏览器已登录账号 ${nameOf(present)}。` : ''}登录账号 ${nameOf(given)}
      后，在网页中保存的内容都会存入该账号。如果这个页面不是你刚从客户端打开的，请不要登录。
    </p>
    <form class="stack block" method="post">
      <button><span>登录 ${nameOf(given)}</span></button>
      <a class="button" href="${target}">${present ? '继续使用当前账号' : '不登录'}</a>
    </form>`;
  const text = present ? '要切换账号吗？' : '要登录此账号吗？';
  showOutcome(visit, { status: 200, mark: 'alert', text, next });
}
