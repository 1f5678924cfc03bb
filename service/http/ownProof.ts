import { hash } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { isLoopback } from '@base/settings/localAddress';
import { ownerOfFarEnd } from '@base/socketOwner';
import { networkOf } from './networkOf';

/**
 * Browsers send a cookie to every port of its host, whoever listens there. So what proves something for a
 * user of this machine does so for that user alone, and nobody can work it out from another's cookie.
 */
export function ownProof(secret: string, { socket }: IncomingMessage): string {
  return hash('sha256', `${ownerOfFarEnd(socket) ?? ''} ${secret}`, 'base64url');
}

/** The same for what proves who has asked for it: whoever leads others here brings a secret of their own. */
export function proofFromHere(secret: string, request: IncomingMessage): string {
  const isNear = isLoopback(request.socket.remoteAddress ?? '');
  return ownProof(`${isNear ? '' : networkOf(request)} ${secret}`, request);
}
