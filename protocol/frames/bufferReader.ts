/*
 * Moves a cursor through a buffer: a value is read at the cursor first, and `advance` then steps
 * past it. Node's own methods read the numbers and check the bounds, while 64-bit integers are put
 * together as `Long` from two halves. The buffer is held, not copied, so later changes to it show
 * in what is read.
 */
import Long from 'long';

/** Reads fixed-width numbers and JSON texts one after another. A read that fails moves nothing. */
export class BufferReader {
  constructor(
    private readonly buffer: Buffer,
    private cursor = 0,
  ) {}

  get offset(): number {
    return this.cursor;
  }

  /**
   * The whole buffer's length, not what is left behind the cursor.
   */
  get length(): number {
    return this.buffer.length;
  }

  rewind(): void {
    this.cursor = 0;
  }

  /**
   * The read is an argument of `advance`, so it runs first; if it throws, the cursor has not
   * moved. The same holds for the reads below.
   */
  readInt8 = () => this.advance(1, this.buffer.readInt8(this.cursor));
  readUInt8 = () => this.advance(1, this.buffer.readUInt8(this.cursor));
  readInt16BE = () => this.advance(2, this.buffer.readInt16BE(this.cursor));
  readInt16LE = () => this.advance(2, this.buffer.readInt16LE(this.cursor));
  readUInt16BE = () => this.advance(2, this.buffer.readUInt16BE(this.cursor));
  readUInt16LE = () => this.advance(2, this.buffer.readUInt16LE(this.cursor));
  readInt32BE = () => this.advance(4, this.buffer.readInt32BE(this.cursor));
  readInt32LE = () => this.advance(4, this.buffer.readInt32LE(this.cursor));
  readUInt32BE = () => this.advance(4, this.buffer.readUInt32BE(this.cursor));
  readUInt32LE = () => this.advance(4, this.buffer.readUInt32LE(this.cursor));
  readFloatBE = () => this.advance(4, this.buffer.readFloatBE(this.cursor));
  readFloatLE = () => this.advance(4, this.buffer.readFloatLE(this.cursor));
  readDoubleBE = () => this.advance(8, this.buffer.readDoubleBE(this.cursor));
  readDoubleLE = () => this.advance(8, this.buffer.readDoubleLE(this.cursor));
  /**
   * The width is in bytes, from 1 to 6, as Node allows.
   */
  readIntBE = (width: number) => this.advance(width, this.buffer.readIntBE(this.cursor, width));
  readIntLE = (width: number) => this.advance(width, this.buffer.readIntLE(this.cursor, width));
  readUIntBE = (width: number) => this.advance(width, this.buffer.readUIntBE(this.cursor, width));
  readUIntLE = (width: number) => this.advance(width, this.buffer.readUIntLE(this.cursor, width));
  readLongBE = () => this.readLong('BE', false);
  readLongLE = () => this.readLong('LE', false);
  readULongBE = () => this.readLong('BE', true);
  readULongLE = () => this.readLong('LE', true);

  readJSON(length: number, encoding: BufferEncoding = 'utf8'): unknown {
    const end = this.cursor + length;
    // `toString` would silently stop at the buffer's end: asked for 5 bytes where only "123" is
    // left, it would yield a valid 123.
    if (end > this.buffer.length)
      throw new RangeError('The JSON text passes the end of the buffer');
    // The length counts bytes, not characters. Text that does not parse throws before the cursor
    // moves.
    return this.advance(length, JSON.parse(this.buffer.toString(encoding, this.cursor, end)));
  }

  private readLong(order: 'BE' | 'LE', unsigned: boolean): Long {
    const first = this.buffer[`readInt32${order}`](this.cursor);
    const second = this.buffer[`readInt32${order}`](this.cursor + 4);
    // In big-endian order the halves 1 and 2 give 1 * 2^32 + 2 = 4294967298. Reading them as
    // signed loses nothing, as `Long` takes their bits and the flag decides on the sign.
    const [high, low] = order === 'BE' ? [first, second] : [second, first];
    return this.advance(8, Long.fromBits(low, high, unsigned));
  }

  private advance<Value>(width: number, value: Value): Value {
    this.cursor += width;
    return value;
  }
}
