import type { IncomingMessage } from 'node:http';

/** The cookies of that name: there may be one for each path. */
export function cookiesNamed({ headers }: IncomingMessage, name: string): string[] {
  const start = `${name}=`;
  const cookies = (headers.cookie ?? '').split(/; */);
  return cookies.filter((each) => each.startsWith(start)).map((each) => each.slice(start.length));
}
