/**
 * Types the check in `ownSocket.mjs`, which answers false where it can't tell.
 */
export function isOwnSocket(name: string): boolean;
