/*
 * Packs an address as base64url text, a dot and an HMAC-SHA256 keyed with the seal; unsealing
 * computes the HMAC again and gives undefined when it differs.
 */
import { createHmac } from 'node:crypto';
import { isSame } from '../transfer/accessKeys';

/** An address that only whoever has the seal can have written. */
export function sealAddress(seal: string, address: string): string {
  return `${Buffer.from(address).toString('base64url')}.${signatureOf(seal, address)}`;
}

export function unsealAddress(seal: string, sealed: string): string | undefined {
  // Base64url has no dot, so the first one divides the halves.
  const [text = '', signature] = sealed.split('.');
  const address = Buffer.from(text, 'base64url').toString();
  return isSame(signature, signatureOf(seal, address)) ? address : undefined;
}

function signatureOf(seal: string, address: string): string {
  return createHmac('sha256', seal).update(address).digest('base64url');
}
