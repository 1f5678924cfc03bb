/**
 * Takes apart a chunked HTTP body as it arrives, wherever the network cuts it. `read` switches
 * between lines and data: a length line sets how many bytes go on to `take`, an empty line must
 * end the chunk, and a length of zero leads to the trailer, whose empty line finishes the body. A
 * line or chunk cut in two is resumed by the next call.
 */
const LONGEST_LINE = 8 * 1024;
const LINE_FEED = 0x0a;

/** Reads a body that comes in chunks, each after a line with its length; their bytes pass uncopied. */
export class ChunkedBody {
  private awaited: 'length' | 'end of chunk' | 'trailer' | 'nothing' = 'length';
  private line = '';
  private left = 0;

  constructor(private readonly take: (part: Buffer) => void) {}

  get isDone(): boolean {
    return this.awaited === 'nothing';
  }

  read(bytes: Buffer): void {
    let rest = bytes;
    while (rest.length > 0) {
      if (this.isDone) throw new Error('The answer is longer than announced');
      rest = rest.subarray(this.left > 0 ? this.readData(rest) : this.readLine(rest));
    }
  }

  private readData(bytes: Buffer): number {
    const part = bytes.subarray(0, this.left);
    this.left -= part.length;
    this.take(part);
    return part.length;
  }

  private readLine(bytes: Buffer): number {
    const end = bytes.indexOf(LINE_FEED);
    const length = end < 0 ? bytes.length : end + 1;
    this.line += bytes.toString('latin1', 0, length);
    if (this.line.length > LONGEST_LINE) throw new Error('The answer has no end');
    if (end >= 0) {
      this.follow(this.line.trim());
      this.line = '';
    }
    return length;
  }

  private follow(line: string): void {
    if (this.awaited === 'trailer') {
      if (!line) this.awaited = 'nothing';
    } else if (this.awaited === 'end of chunk') {
      if (line) throw new Error('A chunk is longer than announced');
      this.awaited = 'length';
    } else {
      if (!/^[\da-f]{1,12}\s*(;|$)/i.test(line)) throw new Error('A chunk names no length');
      // Parsing stops at the semicolon, so `1a;x` gives 26. Twelve hex digits stay below 2^48,
      // which a number holds exactly.
      this.left = Number.parseInt(line, 16);
      this.awaited = this.left > 0 ? 'end of chunk' : 'trailer';
    }
  }
}
