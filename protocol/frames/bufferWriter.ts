/*
 * Fills a buffer from a cursor on: each write passes the offset behind its last byte to `moveTo`,
 * which stores and answers it. Node's methods throw on numbers that are out of range or have no
 * room, and the cursor then stays where it was. 64-bit integers are checked here and written as
 * two halves. A JSON text is cut instead of refused when room runs out.
 */
import assert from 'node:assert/strict';
import Long from 'long';

/** Writes fixed-width numbers and JSON texts one after another; each call answers the new offset. */
export class BufferWriter {
  constructor(
    private readonly buffer: Buffer,
    private cursor = 0,
  ) {}

  get offset(): number {
    return this.cursor;
  }

  get length(): number {
    return this.buffer.length;
  }

  rewind(): void {
    this.cursor = 0;
  }

  /**
   * Node's write methods answer the offset plus the width written, which is just the new cursor.
   */
  writeInt8 = (value: number) => this.moveTo(this.buffer.writeInt8(value, this.cursor));
  writeUInt8 = (value: number) => this.moveTo(this.buffer.writeUInt8(value, this.cursor));
  writeInt16BE = (value: number) => this.moveTo(this.buffer.writeInt16BE(value, this.cursor));
  writeInt16LE = (value: number) => this.moveTo(this.buffer.writeInt16LE(value, this.cursor));
  writeUInt16BE = (value: number) => this.moveTo(this.buffer.writeUInt16BE(value, this.cursor));
  writeUInt16LE = (value: number) => this.moveTo(this.buffer.writeUInt16LE(value, this.cursor));
  writeInt32BE = (value: number) => this.moveTo(this.buffer.writeInt32BE(value, this.cursor));
  writeInt32LE = (value: number) => this.moveTo(this.buffer.writeInt32LE(value, this.cursor));
  writeUInt32BE = (value: number) => this.moveTo(this.buffer.writeUInt32BE(value, this.cursor));
  writeUInt32LE = (value: number) => this.moveTo(this.buffer.writeUInt32LE(value, this.cursor));
  writeFloatBE = (value: number) => this.moveTo(this.buffer.writeFloatBE(value, this.cursor));
  writeFloatLE = (value: number) => this.moveTo(this.buffer.writeFloatLE(value, this.cursor));
  writeDoubleBE = (value: number) => this.moveTo(this.buffer.writeDoubleBE(value, this.cursor));
  writeDoubleLE = (value: number) => this.moveTo(this.buffer.writeDoubleLE(value, this.cursor));
  /**
   * The width in bytes, from 1 to 6, comes after the value; Node wants the offset between the two.
   */
  writeIntBE = (value: number, width: number) =>
    this.moveTo(this.buffer.writeIntBE(value, this.cursor, width));
  writeIntLE = (value: number, width: number) =>
    this.moveTo(this.buffer.writeIntLE(value, this.cursor, width));
  writeUIntBE = (value: number, width: number) =>
    this.moveTo(this.buffer.writeUIntBE(value, this.cursor, width));
  writeUIntLE = (value: number, width: number) =>
    this.moveTo(this.buffer.writeUIntLE(value, this.cursor, width));
  writeLongBE = (value: Long) => this.writeLong(value, 'BE', false);
  writeLongLE = (value: Long) => this.writeLong(value, 'LE', false);
  writeULongBE = (value: Long) => this.writeLong(value, 'BE', true);
  writeULongLE = (value: Long) => this.writeLong(value, 'LE', true);

  /** Writes as much of the text as fits, never part of a character. */
  writeJSON(value: unknown, encoding: BufferEncoding = 'utf8'): number {
    // `undefined` and functions have no JSON text, so `null` is written for them.
    const text = JSON.stringify(value) ?? 'null';
    // `write` answers the number of bytes written, which may be less than the text has: {"a":1} at
    // offset 4 leads to 11 if all 7 bytes fit. With one byte left, a two-byte character is left
    // out.
    return this.moveTo(this.cursor + this.buffer.write(text, this.cursor, encoding));
  }

  private writeLong(value: Long, order: 'BE' | 'LE', unsigned: boolean): number {
    assert(Long.isLong(value), 'expected a 64-bit integer');
    // The same bits mean different numbers: a signed -1 would be read back as 18446744073709551615
    // by an unsigned read.
    assert(
      value.unsigned === unsigned,
      `expected ${unsigned ? 'an unsigned' : 'a signed'} integer`,
    );
    // Checked ahead, so that no half is written alone. In a buffer of 12 bytes with the cursor at
    // 6, the first half would fit and the second would not.
    if (this.cursor + 8 > this.buffer.length) {
      throw new RangeError('The 64-bit integer passes the end of the buffer');
    }
    // `Long` holds both halves as signed 32-bit numbers even when it is unsigned, so the signed
    // writes below take any value.
    const [first, second] = order === 'BE' ? [value.high, value.low] : [value.low, value.high];
    this.buffer[`writeInt32${order}`](first, this.cursor);
    return this.moveTo(this.buffer[`writeInt32${order}`](second, this.cursor + 4));
  }

  private moveTo(offset: number): number {
    this.cursor = offset;
    return offset;
  }
}
