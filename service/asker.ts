import type { IncomingMessage } from 'node:http';
import { networkOf } from './http/networkOf';

/** For whom a costly work is done: an account, or the network of somebody without one. */
export type Asker = number | string;

export function askerOf(uin: number | undefined, request: IncomingMessage): Asker {
  return uin || networkOf(request);
}
