export interface ResponseHead {
  status: number;
  headers: Map<string, string>;
}

const LONGEST_HEAD = 64 * 1024;

/** Reads one HTTP/1.1 response out of a connection's bytes; the body passes through uncopied. */
export class ResponseReader {
  head?: ResponseHead;
  private start = Buffer.alloc(0);
  private left = 0;

  constructor(
    private readonly begin: (head: ResponseHead) => void,
    private readonly take: (part: Buffer) => void,
  ) {}

  get isDone(): boolean {
    return this.head !== undefined && this.left === 0;
  }

  /** The bytes are only valid during the call. */
  read(bytes: Buffer): void {
    let body = bytes;
    if (!this.head) {
      this.start = Buffer.concat([this.start, bytes]);
      const end = this.start.indexOf('\r\n\r\n');
      if (end < 0 && this.start.length > LONGEST_HEAD) throw new Error('The answer has no end');
      if (end < 0) return;
      this.head = readHead(this.start.toString('latin1', 0, end));
      this.left = lengthOf(this.head);
      this.begin(this.head);
      body = this.start.subarray(end + 4);
    }
    if (body.length > this.left) throw new Error('The answer is longer than announced');
    this.left -= body.length;
    if (body.length > 0) this.take(body);
  }
}

function readHead(text: string): ResponseHead {
  const [first, ...lines] = text.split('\r\n');
  const status = Number(/^HTTP\/1\.\d (\d{3})/.exec(first)?.[1]);
  if (!status) throw new Error('The answer is no HTTP');
  const headers = lines.map((line): [string, string] => {
    const colon = line.indexOf(':');
    return [line.slice(0, colon).toLowerCase(), line.slice(colon + 1).trim()];
  });
  return { status, headers: new Map(headers) };
}

function lengthOf({ status, headers }: ResponseHead): number {
  if (status === 204 || status === 304) return 0;
  const length = headers.get('content-length');
  if (length === undefined) throw new Error('The answer names no length');
  return Number(length);
}
