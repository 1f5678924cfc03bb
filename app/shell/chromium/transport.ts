/*
 * Carries text both ways between this process and the browser, each message ended by a zero byte.
 * Chunks are gathered in `pending` until such a byte comes, and then `onMessage` gets the text.
 * The first error or end of either stream closes both directions for good.
 */
import type { Readable, Writable } from 'node:stream';

/** Messages ended by a zero byte, over the two pipes that the browser was started with. */
export class PipeTransport {
  onMessage: (text: string) => void = () => {};
  onClose: () => void = () => {};
  private pending: Buffer[] = [];
  private closed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (chunk: Buffer) => this.take(chunk));
    for (const stream of [input, output]) {
      stream.on('error', () => this.close());
      stream.on('close', () => this.close());
    }
  }

  send(text: string): void {
    if (!this.closed) this.output.write(`${text}\0`);
  }

  /**
   * A chunk may hold several messages or part of one: "ab\0c" delivers "ab" and keeps "c". Bytes
   * are joined before decoding, as a chunk can end within a character.
   */
  private take(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.pending.push(chunk.subarray(start, end));
      const text = Buffer.concat(this.pending).toString('utf8');
      this.pending = [];
      start = end + 1;
      this.onMessage(text);
    }
    if (start < chunk.length) this.pending.push(chunk.subarray(start));
  }

  private close(): void {
    // Both streams can report an error and a close, yet `onClose` must run once.
    if (this.closed) return;
    this.closed = true;
    this.onClose();
  }
}
