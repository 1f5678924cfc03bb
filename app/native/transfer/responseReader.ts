/*
 * Turns the pieces that a connection delivers into one head and a stream of body parts. Until the
 * empty line after the head has come, the bytes are gathered; then the head decides whether
 * `ChunkedBody` or a count of the remaining bytes finds the end. A reader serves a single
 * response, and bytes beyond its end are an error.
 */
import { ChunkedBody } from './chunkedBody';

export interface ResponseHead {
  status: number;
  headers: Map<string, string>;
}

const LONGEST_HEAD = 64 * 1024;

/** Reads one HTTP/1.1 response out of a connection's bytes; the body passes through uncopied. */
export class ResponseReader {
  head?: ResponseHead;
  /**
   * The head so far, while its end is still missing.
   */
  private start = Buffer.alloc(0);
  /**
   * Body bytes yet to come when the length was announced; unused for chunks.
   */
  private left = 0;
  private chunks?: ChunkedBody;

  constructor(private readonly take: (part: Buffer, head: ResponseHead) => void) {}

  get isDone(): boolean {
    // Zero left means nothing before the head is known, hence the check for it.
    return this.chunks?.isDone ?? (this.head !== undefined && this.left === 0);
  }

  /** The bytes are only valid during the call. */
  read(bytes: Buffer): void {
    let body = bytes;
    if (!this.head) {
      // The empty line may be cut in two by the network, so the search covers the earlier bytes
      // too.
      const start = this.start.length > 0 ? Buffer.concat([this.start, bytes]) : bytes;
      const end = start.indexOf('\r\n\r\n');
      if (end < 0 && start.length > LONGEST_HEAD) throw new Error('The answer has no end');
      if (end < 0) {
        // Copied, since the caller may use its buffer again after the call.
        this.start = Buffer.from(start);
        return;
      }
      const head = readHead(start.toString('latin1', 0, end));
      this.head = head;
      if (isChunked(head)) this.chunks = new ChunkedBody((part) => this.take(part, head));
      else this.left = lengthOf(head);
      body = start.subarray(end + 4);
    }
    if (this.chunks) return this.chunks.read(body);
    // With 5 bytes announced, parts of 3 and 3 fail at the second: 3 > 2.
    if (body.length > this.left) throw new Error('The answer is longer than announced');
    this.left -= body.length;
    if (body.length > 0) this.take(body, this.head);
  }
}

function readHead(text: string): ResponseHead {
  const [first, ...lines] = text.split('\r\n');
  // Without a match this is NaN, which the next line refuses like a zero.
  const status = Number(/^HTTP\/1\.\d (\d{3})/.exec(first)?.[1]);
  if (!status) throw new Error('The answer is no HTTP');
  const headers = lines.map((line): [string, string] => {
    const colon = line.indexOf(':');
    // Names are compared in lower case. Of a repeated header the map keeps the last value.
    return [line.slice(0, colon).toLowerCase(), line.slice(colon + 1).trim()];
  });
  return { status, headers: new Map(headers) };
}

function isChunked({ status, headers }: ResponseHead): boolean {
  // These have no body, whatever their headers announce.
  if (status === 204 || status === 304) return false;
  return headers.get('transfer-encoding')?.toLowerCase() === 'chunked';
}

function lengthOf({ status, headers }: ResponseHead): number {
  if (status === 204 || status === 304) return 0;
  const length = headers.get('content-length');
  if (length === undefined) throw new Error('The answer names no length');
  return Number(length);
}
