import { hash } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { ownerOfFarEnd } from '@base/socketOwner';
import { networkOf } from './networkOf';

/**
 * Browsers send a cookie to every port of its host, whoever listens there, and anybody may put a ticket into a
 * link. So what proves something does so for the machine and the user to whom it was given, and nobody can work
 * it out from what another has.
 */
export function ownProof(secret: string, request: IncomingMessage): string {
  const { localAddress, remoteAddress } = request.socket;
  // Programs of the service's own machine come by any of its names.
  const network = remoteAddress === localAddress ? '' : ` ${networkOf(request)}`;
  return hash('sha256', `${ownerOfFarEnd(request.socket) ?? ''}${network} ${secret}`, 'base64url');
}
