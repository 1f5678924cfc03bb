/*
 * Reads multipart forms from a request as a stream, without waiting for the end. `formChunks`
 * searches the bytes for the boundary and yields each piece of content together with its part;
 * `readForm` gathers these pieces in memory for small forms. Limits on total size, heads, parts
 * and boundary end an excessive form with an `HttpError`.
 */
import type { IncomingMessage } from 'node:http';
import { HttpError } from '@service/http/bodies';
import { heldMemory } from '@service/http/heldMemory';

const LONGEST_HEAD = 8 * 1024;
const MOST_PARTS = 100;
/** What the standard allows. A long one takes much longer to look for. */
const LONGEST_BOUNDARY = 70;

export interface FormPart {
  name: string;
  /** Only a file has one. */
  filename?: string;
}

/** The contents of a multipart form as they come. Every part has at least one chunk. */
export async function* formChunks(
  request: IncomingMessage,
  most: number,
): AsyncGenerator<[FormPart, Buffer]> {
  const [, boundary] = /boundary="?([^";]+)/.exec(request.headers['content-type'] ?? '') ?? [];
  if (!boundary || boundary.length > LONGEST_BOUNDARY)
    throw new HttpError(400, 'A multipart form is expected');
  const delimiter = Buffer.from(`\r\n--${boundary}`);
  // The delimiter begins with a line break, but the first boundary of a form may have none before
  // it. This one stands in for it.
  let pending = Buffer.from('\r\n');
  let part: FormPart | undefined;
  let isInHead = false;
  let length = 0;
  let parts = 0;
  for await (const chunk of chunksOf(request)) {
    length += chunk.length;
    if (length > most) throw new HttpError(413, 'The request is too large');
    pending = Buffer.concat([pending, chunk]);
    for (;;) {
      if (isInHead) {
        // Two dashes after a boundary close the form. If only one has arrived, no head's end is
        // found either, and the loop waits for more.
        if (pending.toString('latin1', 0, 2) === '--') return;
        const end = pending.indexOf('\r\n\r\n');
        if (end < 0 && pending.length > LONGEST_HEAD) throw new HttpError(400, 'A part has no end');
        if (end < 0) break;
        parts += 1;
        if (parts > MOST_PARTS) throw new HttpError(400, 'The form has too many parts');
        part = partOf(pending.toString('utf8', 0, end));
        pending = pending.subarray(end + 4);
      }
      const found = pending.indexOf(delimiter);
      isInHead = found >= 0;
      // The end of `pending` may be the start of a delimiter, so that many bytes are held back.
      // With boundary `x` the delimiter has 5 bytes: of 12 pending bytes 7 go out and 5 wait.
      const end = isInHead ? found : Math.max(0, pending.length - delimiter.length);
      // What stands before the first boundary has no part and is dropped.
      if (part) yield [part, pending.subarray(0, end)];
      pending = pending.subarray(isInHead ? end + delimiter.length : end);
      if (!isInHead) break;
    }
  }
  throw new HttpError(400, 'The request broke off');
}

/** A whole form in memory, by the names of its parts. */
export async function readForm(request: IncomingMessage, most: number) {
  const parts = new Map<string, Buffer[]>();
  for await (const [{ name }, chunk] of formChunks(request, most)) {
    heldMemory.add(request, chunk.length);
    if (!parts.has(name)) parts.set(name, []);
    parts.get(name)!.push(chunk);
  }
  // Parts of the same name are joined in their order, and a missing one gives an empty buffer.
  return (name: string) => Buffer.concat(parts.get(name) ?? []);
}

/** Whoever stops reading can still answer. */
async function* chunksOf(request: IncomingMessage): AsyncGenerator<Buffer> {
  try {
    // By default, leaving the loop early would destroy the request, and the connection with it. It
    // is kept open, and `resume` below discards what still comes.
    yield* request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>;
  } catch {
    throw new HttpError(400, 'The request broke off');
  } finally {
    request.resume();
  }
}

function partOf(head: string): FormPart {
  // The `; ` in front of `name` keeps the pattern from matching inside `filename`. Browsers write
  // a quote in a file name as `%22`.
  const [, name = '', filename] = /; name="([^"]*)"(?:; filename="([^"]*)")?/.exec(head) ?? [];
  return { name, filename: filename?.replaceAll('%22', '"') };
}
