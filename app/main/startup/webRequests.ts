/*
 * Sends a request for a window and returns the status with the whole body as text; an address that
 * isn't a web one is refused before anything is sent.
 */
import { readText } from '@base/http';
import { isWebAddress } from '@base/webAddresses';
import type { WebRequestClient } from '@bridge';
import { webClient } from '../common';

export const webRequests: WebRequestClient = {
  async request({ url, method, headers, body }) {
    if (!isWebAddress(url)) throw new Error('Expected an http or https address');
    const answer = await webClient.follow(url, { method, headers, body });
    return { status: answer.statusCode ?? 0, body: await readText(answer) };
  },
};
