import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Readable } from 'node:stream';
import { finished, pipeline } from 'node:stream/promises';
import { heldMemory } from './heldMemory';

/** A request that HTTP itself refuses. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

/** The whole body; refuses one that is longer than `most` bytes. */
export async function readBody(request: IncomingMessage, most: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  await takeBody(request, most, (chunk) => {
    heldMemory.add(request, chunk.length);
    chunks.push(chunk);
  });
  return Buffer.concat(chunks);
}

/** The same, chunk by chunk. */
export async function takeBody(
  request: IncomingMessage,
  most: number,
  take: (chunk: Buffer) => void,
): Promise<void> {
  const tooLarge = () => new HttpError(413, 'The request is too large');
  if (Number(request.headers['content-length']) > most) throw tooLarge();
  let length = 0;
  // A listener costs a quarter less than iterating, which tells in a large upload.
  request.on('data', (chunk: Buffer) => {
    length += chunk.length;
    if (length > most) request.destroy();
    else take(chunk);
  });
  const isWhole = await finished(request).then(
    () => true,
    () => false,
  );
  if (length > most) throw tooLarge();
  if (!isWhole) throw new HttpError(400, 'The request broke off');
}

/** JSON from outside. No field takes the place of a method that every record has. */
export function parseJson(text: string): unknown {
  return JSON.parse(text, (name, value: unknown) => (name in Object.prototype ? undefined : value));
}

export function answerJson(response: ServerResponse, status: number, body: object): void {
  answer(response, status, 'application/json; charset=utf-8', Buffer.from(JSON.stringify(body)));
}

export function answerText(response: ServerResponse, status: number, text: string): void {
  answer(response, status, 'text/plain; charset=utf-8', Buffer.from(text));
}

export function answer(
  response: ServerResponse,
  status: number,
  type: string,
  body: Uint8Array | Uint8Array[],
  headers: Record<string, string> = {},
): void {
  const parts = Array.isArray(body) ? body : [body];
  const length = parts.reduce((sum, part) => sum + part.byteLength, 0);
  setHead(response, status, type, { 'content-length': String(length), ...headers });
  heldMemory.add(response, length);
  for (const part of parts.slice(0, -1)) response.write(part);
  response.end(parts.at(-1));
}

/** Sends what stands between two texts as it comes, and no faster than it is taken. */
export async function answerAround(
  response: ServerResponse,
  type: string,
  [start, end]: [string, string],
  middle: Readable,
  headers: Record<string, string>,
): Promise<void> {
  setHead(response, 200, type, headers);
  async function* parts() {
    yield start;
    yield* middle;
    yield end;
  }
  await pipeline(parts, response)
    .catch(forgiveLeaving)
    .finally(() => middle.destroy());
}

/** Whoever goes while an answer is on its way is no fault. */
export function forgiveLeaving(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') throw error;
}

function setHead(
  response: ServerResponse,
  status: number,
  type: string,
  headers: Record<string, string>,
): void {
  response.statusCode = status;
  const all = {
    'content-type': type,
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
    ...headers,
  };
  for (const [name, value] of Object.entries(all)) response.setHeader(name, value);
}
