import type { IncomingMessage, ServerResponse } from 'node:http';
import { isOnHost, isWebAddress } from '@base/webAddresses';
import { ownOrigins } from '../http/admission';
import { cookiesNamed } from '../http/cookies';
import { ownProof } from '../http/ownProof';
import type { ServiceCore } from '../part';
import { newTicket } from '../store/keys';
import type { Ticket } from '../store/tickets';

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
  const [machine] = cookiesNamed(request, MACHINE_COOKIE);
  return machine && ownProof(machine, request);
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
  const [machine = newTicket()] = cookiesNamed(response.req, MACHINE_COOKIE);
  core.signIn.knowMachine(uin, ownProof(machine, response.req));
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

/** Only pages of ours or of partners, by whichever name the visitor came; nobody is sent on to a foreign site. */
export function trustedAddress(
  { core, request }: { core: ServiceCore; request: IncomingMessage },
  address: string | null,
): string | undefined {
  if (!address || !isWebAddress(address)) return undefined;
  const { href, protocol } = new URL(address);
  const own = ownOrigins(request.headers.host, core).map((origin) => new URL(origin));
  const hosts = own.filter((site) => site.protocol === protocol).map(({ host }) => host);
  return isOnHost(href, [...hosts, ...core.partnerSites], true) ? href : undefined;
}
