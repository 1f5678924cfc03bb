import type { IncomingMessage } from 'node:http';
import { readText } from '@base/http';
import { webClient } from '../common';

/** The body of a web address as a stream that fails when it is cut off or stays silent. */
export async function openBody(address: string): Promise<IncomingMessage> {
  const answer = await webClient.follow(address);
  if (answer.statusCode === 200) return answer;
  answer.destroy();
  throw new Error(`The server answered ${answer.statusCode}`);
}

export async function fetchText(address: string): Promise<string> {
  return readText(await openBody(address));
}
