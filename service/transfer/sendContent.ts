import { closeSync, fstatSync, openSync, read, readSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { promisify } from 'node:util';
import { HttpError } from '../http/bodies';
import { contentTypeOf } from './contentTypes';

const READ_SIZE = 1 << 20;
/** Reading so little takes less time than handing the work to another thread. */
const SMALL_PART = 64 << 10;

const readLater = promisify(read);

export interface Content {
  path: string;
  name: string;
  /** Names the content: a part of another one never fits. */
  sha: string;
  /** Shown in a page rather than saved. */
  isShown: boolean;
  /** Browsers may keep it, and show it again without asking. */
  mayBeKept?: boolean;
}

/** Answers a file or the range of it that was asked for. */
export async function sendContent(
  request: IncomingMessage,
  response: ServerResponse,
  content: Content,
): Promise<void> {
  const file = openContent(content.path);
  try {
    const { size } = fstatSync(file);
    const headers = headersOf(content);
    // What was begun with another content begins anew.
    const isSameContent = (request.headers['if-range'] ?? headers.etag) === headers.etag;
    const range = isSameContent ? readRange(request.headers.range, size) : undefined;
    if (range === 'outside') {
      response.writeHead(416, { ...headers, 'content-range': `bytes */${size}` }).end();
      return;
    }
    const { from, to } = range ?? { from: 0, to: size };
    response.writeHead(range ? 206 : 200, {
      ...headers,
      'content-length': to - from,
      ...(range && { 'content-range': `bytes ${from}-${to - 1}/${size}` }),
    });
    if (request.method === 'HEAD') response.end();
    else if (to - from <= SMALL_PART) response.end(readPart(file, from, to));
    else await sendPart(response, file, from, to).then(() => response.end());
  } finally {
    closeSync(file);
  }
}

/**
 * Plain download programs resume without saying with what they began, and put whatever comes behind it.
 * So the address of a file says for which of its contents it was made.
 */
export function checkVersion(
  { headers }: IncomingMessage,
  address: URL,
  { version }: { version: number | string },
): void {
  const isBlind = /^bytes=[1-9]/.test(headers.range ?? '') && !headers['if-range'];
  if (isBlind && address.searchParams.get('version') !== String(version)) {
    throw new HttpError(412, 'The file has been replaced; download it anew');
  }
}

function openContent(path: string): number {
  try {
    return openSync(path, 'r');
  } catch {
    throw new HttpError(404, 'The file is no longer there');
  }
}

function readPart(file: number, from: number, to: number): Buffer {
  const part = Buffer.allocUnsafe(to - from);
  if (readSync(file, part, 0, part.length, from) < part.length) throw shortened();
  return part;
}

function shortened(): Error {
  return new Error('The content is shorter than it was');
}

/** The next part is read while the last one is on its way. */
async function sendPart(
  response: ServerResponse,
  file: number,
  from: number,
  to: number,
): Promise<void> {
  const length = Math.min(READ_SIZE, to - from);
  const buffers = [Buffer.allocUnsafe(length), Buffer.allocUnsafe(to - from > length ? length : 0)];
  let sent = () => {};
  response.on('close', () => sent());
  const readAt = (position: number, index: number) =>
    readLater(file, buffers[index % 2], 0, Math.min(length, to - position), position);
  let next = from < to ? readAt(from, 0) : undefined;
  for (let position = from, index = 0; next; index += 1) {
    const { bytesRead, buffer } = await next;
    if (bytesRead === 0) throw shortened();
    position += bytesRead;
    const isSent = new Promise<void>((resolve) => {
      sent = resolve;
      response.write(buffer.subarray(0, bytesRead), () => resolve());
    });
    next = position < to ? readAt(position, index + 1) : undefined;
    await isSent;
    if (!response.destroyed) continue;
    await next;
    return;
  }
}

function headersOf({ name, sha, isShown, mayBeKept }: Content): Record<string, string> {
  const type = contentTypeOf(name);
  return {
    'content-type': type,
    'content-disposition': `${isShown ? 'inline' : 'attachment'}; filename*=UTF-8''${encodeName(name)}`,
    'accept-ranges': 'bytes',
    etag: `"${sha}"`,
    'cache-control': mayBeKept ? 'private, max-age=3600' : 'no-store',
    'x-content-type-options': 'nosniff',
    // Users' files must never act as pages of the service.
    'content-security-policy': "sandbox; default-src 'none'; style-src 'unsafe-inline'",
    ...(isShown && { 'access-control-allow-origin': '*' }),
  };
}

function encodeName(name: string): string {
  return encodeURIComponent(name).replace(
    /['()*]/g,
    (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`,
  );
}

/** One range as browsers and download programs send it; anything else gets the whole file. */
function readRange(
  header: string | undefined,
  size: number,
): { from: number; to: number } | 'outside' | undefined {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!first && !last) return undefined;
  const from = first ? Number(first) : Math.max(0, size - Number(last));
  const to = first && last ? Math.min(size, Number(last) + 1) : size;
  return from < to ? { from, to } : 'outside';
}
