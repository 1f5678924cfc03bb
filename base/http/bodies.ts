import type { Readable } from 'node:stream';

const LONGEST_TEXT = 1 << 20;

/** Rejects, and ends the stream, when there is more than `longest` bytes. */
export async function readText(body: Readable, longest = LONGEST_TEXT): Promise<string> {
  const parts: Buffer[] = [];
  let length = 0;
  for await (const part of body as AsyncIterable<Buffer>) {
    length += part.length;
    if (length > longest) throw new Error('The answer is too long');
    parts.push(part);
  }
  return Buffer.concat(parts).toString('utf8');
}
