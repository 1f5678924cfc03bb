import { createHash, randomBytes, randomUUID } from 'node:crypto';

/** A key or file id that nobody can guess: 32 lower-case hex digits. */
export function newKey(): string {
  return randomUUID().replaceAll('-', '');
}

/** A ticket that proves who someone is. */
export function newTicket(): string {
  return randomBytes(32).toString('base64url');
}

/** The form in which the database keeps a ticket. */
export function ticketDigest(ticket: string): Buffer {
  return createHash('sha256').update(ticket).digest();
}
