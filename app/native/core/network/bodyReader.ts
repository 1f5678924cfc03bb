const LONG_BODY = 1024 * 1024;
const LONGEST_BODY = 512 * 1024 * 1024;

/**
 * Puts an answer's body together as its parts come. A long one lies in shared memory, so that
 * another thread reads it without another copy being made here.
 */
export class BodyReader {
  private readonly parts_: Buffer[] = [];
  private readonly whole_: Buffer | undefined;
  private length_ = 0;

  /** `length` may be unknown (NaN). */
  constructor(length: number) {
    if (length > LONG_BODY && length < LONGEST_BODY) {
      this.whole_ = Buffer.from(new SharedArrayBuffer(length));
    }
  }

  add(part: Buffer): void {
    if (this.whole_) part.copy(this.whole_, this.length_);
    else this.parts_.push(part);
    this.length_ += part.length;
  }

  bytes(): Buffer {
    return this.whole_ ?? Buffer.concat(this.parts_);
  }
}
