import { connect, type NetConnectOpts } from 'node:net';

const LONGEST_WAIT = 1000;

/** Whether somebody listens at the address or socket file. */
export function answers(place: string | { host: string; port: number }): Promise<boolean> {
  const options: NetConnectOpts = typeof place === 'string' ? { path: place } : place;
  return new Promise((resolve) => {
    const socket = connect(options);
    const settle = (isThere: boolean): void => {
      socket.destroy();
      resolve(isThere);
    };
    socket.once('connect', () => settle(true)).once('error', () => settle(false));
    socket.setTimeout(LONGEST_WAIT, () => settle(false));
  });
}
