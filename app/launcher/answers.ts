/*
 * A single connection attempt gives the answer: connecting means true, an error or a second of
 * silence means false, and the socket is destroyed in each case.
 */
import { connect } from 'node:net';
import { connectToFile } from '@base/socketFile';

const LONGEST_WAIT = 1000;

/** Whether somebody listens at the address or socket file. */
export function answers(place: string | { host: string; port: number }): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = typeof place === 'string' ? connectToFile(place) : connect(place);
    const settle = (isThere: boolean): void => {
      socket.destroy();
      resolve(isThere);
    };
    socket.once('connect', () => settle(true)).once('error', () => settle(false));
    // A host that drops packets raises no error for a long time.
    socket.setTimeout(LONGEST_WAIT, () => settle(false));
  });
}
