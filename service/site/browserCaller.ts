import type { IncomingMessage } from 'node:http';
import { cookiesNamed } from '../http/cookies';
import type { ServiceCore } from '../part';
import type { Caller } from '../rights';
import { browserTicket } from './webSignIn';

/** Shows that the independent password was given in this browser. */
export const PROOF_COOKIE = 'zyvo_second';

/** Whom the browser is signed in as, and whether the independent password still keeps it out. */
export function browserCaller(core: ServiceCore, request: IncomingMessage): Caller | undefined {
  const ticket = browserTicket(core, request);
  if (!ticket) return undefined;
  const { uin, session } = ticket;
  const { accounts, tickets } = core.store;
  const [proof = ''] = cookiesNamed(request, PROOF_COOKIE);
  const isLocked =
    Boolean(accounts.byUin(uin)?.independent_password) &&
    tickets.find('independent password', proof)?.uin !== uin;
  return { uin, session, proof: { isLocked } };
}
