import { get as httpGet, type IncomingMessage } from 'node:http';
import { get as httpsGet } from 'node:https';
import type { LookupFunction } from 'node:net';
import { lookupAddress } from '@base/settings/localAddress';

const LONGEST_SILENCE = 30_000;
const LONGEST_TEXT = 1 << 20;
const MOST_REDIRECTS = 5;

/** The body of a web address as a stream that fails when it is cut off or stays silent. */
export async function openBody(address: string, redirects = 0): Promise<IncomingMessage> {
  const response = await ask(address);
  const { statusCode = 0, headers } = response;
  if (statusCode === 200) return response;
  response.destroy();
  if (statusCode < 300 || statusCode >= 400 || !headers.location || redirects === MOST_REDIRECTS) {
    throw new Error(`The server answered ${statusCode}`);
  }
  return openBody(new URL(headers.location, address).href, redirects + 1);
}

export async function fetchText(address: string): Promise<string> {
  const chunks: Buffer[] = [];
  let length = 0;
  for await (const chunk of (await openBody(address)) as AsyncIterable<Buffer>) {
    length += chunk.length;
    if (length > LONGEST_TEXT) throw new Error('The answer is too long');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString('utf8');
}

function ask(address: string): Promise<IncomingMessage> {
  const url = new URL(address);
  const get = url.protocol === 'https:' ? httpsGet : httpGet;
  return new Promise((resolve, reject) => {
    const request = get(url, { lookup: lookupAddress as LookupFunction }, resolve);
    request.setTimeout(LONGEST_SILENCE, () => {
      request.destroy(new Error('The server fell silent'));
    });
    request.on('error', reject);
  });
}
