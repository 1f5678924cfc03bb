import type { IncomingMessage, ServerResponse } from 'node:http';
import { isWebAddress } from '@base/webAddresses';
import { isOwnLead, isOwnPage } from '../http/admission';
import { cookiesNamed } from '../http/cookies';
import { ownProof, proofFromHere } from '../http/ownProof';
import type { ServiceCore } from '../part';
import { newTicket } from '../store/keys';
import type { Ticket } from '../store/tickets';
import { answerNotice } from './notices';

const COOKIE_NAME = 'zyvo_session';
const SESSION_LIFETIME = 24 * 60 * 60 * 1000;
const MACHINE_COOKIE = 'zyvo_machine';
const MACHINE_LIFETIME = 365 * 24 * 60 * 60;

/** The sign-in that a browser has got by such a jump or on a login page. */
export function browserTicket(
  { store: { tickets } }: ServiceCore,
  request: IncomingMessage,
): Ticket | undefined {
  const ticket = cookiesNamed(request, COOKIE_NAME)[0]?.split('.')[1];
  return ticket ? tickets.find('browser', ownProof(ticket, request)) : undefined;
}

export function browserAccount(core: ServiceCore, request: IncomingMessage): number | undefined {
  return browserTicket(core, request)?.uin;
}

/** By which the browser is known again when somebody has signed out. */
export function browserMachine(request: IncomingMessage): string | undefined {
  return cookiesNamed(request, MACHINE_COOKIE)[0];
}

export function signInBrowser(
  core: ServiceCore,
  response: ServerResponse,
  { uin, session }: Pick<Ticket, 'uin' | 'session'>,
  lifetime = SESSION_LIFETIME,
): void {
  const ticket = newTicket();
  core.store.tickets.keep('browser', ownProof(ticket, response.req), uin, session, lifetime);
  setCookie(core, response, `${COOKIE_NAME}=${uin}.${ticket}; Max-Age=${lifetime / 1000}`);
  const machine = browserMachine(response.req) ?? newTicket();
  core.signIn.knowMachine(uin, machine);
  setCookie(core, response, `${MACHINE_COOKIE}=${machine}; Max-Age=${MACHINE_LIFETIME}`);
}

/** For the whole site unless told otherwise, and out of the reach of scripts. */
export function setCookie(
  core: ServiceCore,
  response: ServerResponse,
  cookie: string,
  path = '/',
): void {
  const secure = core.address().startsWith('https:') ? '; Secure' : '';
  response.appendHeader('set-cookie', `${cookie}; Path=${path}; HttpOnly; SameSite=Lax${secure}`);
}

/**
 * The sign-in whose lasting ticket the address names. Whoever signs others in under an account of their own
 * gets what these then save, so it counts only for pages of ours.
 */
export function signInNamed(
  core: ServiceCore,
  request: IncomingMessage,
  purpose: 'web' | 'session',
  ticket: string | null,
): Ticket | undefined {
  return isOwnLead(request, core) ? core.store.tickets.find(purpose, ticket ?? '') : undefined;
}

/** Only pages of ours; nobody is sent on to a foreign site. */
export function trustedAddress(core: ServiceCore, address: string | null): string | undefined {
  const isOurs = address && isWebAddress(address) && isOwnPage(address, core);
  return isOurs ? new URL(address).href : undefined;
}

/**
 * Pages that the client opens in the user's browser to sign them in there, before they see the
 * page that they wanted.
 */
export class WebSignIn {
  constructor(private readonly core: ServiceCore) {}

  /** With a ticket that counts once, as below, or the web ticket of a Kesh sign-in. */
  jumpKesh(request: IncomingMessage, response: ServerResponse, { searchParams }: URL): void {
    const key = searchParams.get('clientkey') ?? '';
    const ticket = signInNamed(this.core, request, 'web', key) ?? this.signInForOnce(request, key);
    const isMeant = (uin: number) => uin === Number(searchParams.get('clientuin'));
    this.jump(response, searchParams, ticket, isMeant);
  }

  /** With a ticket of the command `TlLoginTicketGet`, which counts once. */
  jumpTolli(request: IncomingMessage, response: ServerResponse, { searchParams }: URL): void {
    const { accounts } = this.core.store;
    const ticket = this.signInForOnce(request, searchParams.get('tl_login_ticket') ?? '');
    const isMeant = (uin: number) => accounts.byUin(uin)?.openid === searchParams.get('openid');
    this.jump(response, searchParams, ticket, isMeant);
  }

  /** Who has asked for the ticket is let in; elsewhere the browser has to tell that nobody else leads it. */
  private signInForOnce(request: IncomingMessage, ticket: string): Ticket | undefined {
    const { tickets } = this.core.store;
    // Many people may ask from one network.
    if (request.headers['sec-fetch-site'] === 'cross-site') return undefined;
    const [here, anywhere] = [proofFromHere(ticket, request), ticket].map((proof) =>
      tickets.take('web sign-in', proof),
    );
    return here ?? (isOwnLead(request, this.core) ? anywhere : undefined);
  }

  private jump(
    response: ServerResponse,
    parameters: URLSearchParams,
    given: Ticket | undefined,
    isMeant: (uin: number) => boolean,
  ): void {
    const target = trustedAddress(this.core, parameters.get('s_url') ?? parameters.get('u1'));
    // Who loads the page anew while it is on its way sends the spent ticket again.
    const candidates = [given, browserTicket(this.core, response.req)];
    const ticket = candidates.find((each) => each && isMeant(each.uin));
    if (!ticket || !target) {
      const text = ticket ? '无法打开该地址' : '登录已失效，请在客户端中重新打开';
      answerNotice(response, 403, text);
      return;
    }
    if (ticket === given) signInBrowser(this.core, response, ticket);
    response.writeHead(302, {
      location: target,
      'referrer-policy': 'no-referrer',
      'cache-control': 'no-store',
    });
    response.end();
  }
}
