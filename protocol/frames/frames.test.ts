/*
 * Pins down the wire form of a frame from three sides: the 64-bit integers of the buffer reader
 * and writer, the bytes and the round trip of a message, and the reassembly of a cut stream. Each
 * group builds on the one before, so when several fail together the integer cases are the first to
 * look at. The stream cases feed a real IPCStream by hand and need no socket.
 */
import { once } from 'node:events';
import Long from 'long';
import { describe, expect, it } from 'vitest';
import { BufferReader } from './bufferReader';
import { BufferWriter } from './bufferWriter';
import { IPCMessage, IPCMessageFlag, IPCMessageType } from './ipcMessage';
import { IPCStream } from './ipcStream';

const shell = (data: unknown, id: Long | number = 1) =>
  new IPCMessage(id, IPCMessageType.SHELL, data, IPCMessageFlag.REQUEST);

describe('64-bit integers', () => {
  // 4294967301 is 2^32 + 5, so its low half 05 must come before its high half 01; halves in the
  // wrong order would show.
  it.each([
    ['writeULongLE', 'readULongLE', Long.fromString('4294967301', true), '0500000001000000'],
    ['writeULongBE', 'readULongBE', Long.MAX_UNSIGNED_VALUE, 'ffffffffffffffff'],
    ['writeLongBE', 'readLongBE', Long.fromNumber(-2), 'fffffffffffffffe'],
    ['writeLongLE', 'readLongLE', Long.MIN_VALUE, '0000000000000080'],
  ] as const)('%s and %s agree on the bytes', (write, read, value, bytes) => {
    const buffer = Buffer.alloc(8);
    expect(new BufferWriter(buffer)[write](value)).toBe(8);
    expect(buffer.toString('hex')).toBe(bytes);
    expect(new BufferReader(buffer)[read]()).toEqual(value);
  });

  it('refuses the other signedness and a place without room, and stays where it was', () => {
    const writer = new BufferWriter(Buffer.alloc(12), 8);
    expect(() => writer.writeLongLE(Long.UONE)).toThrow('signed');
    expect(() => writer.writeULongLE(Long.ONE)).toThrow('unsigned');
    // Only 4 of the 12 bytes are left after offset 8, too few for 8 bytes.
    expect(() => writer.writeLongLE(Long.ONE)).toThrow(RangeError);
    expect(writer.offset).toBe(8);
  });
});

describe('a frame', () => {
  it('has the documented bytes', () => {
    const body = { cmd: 8195, data: null };
    const frame = new IPCMessage(1, IPCMessageType.LOGIN, body, IPCMessageFlag.REQUEST).toBuffer();
    // The length 0x29 is 41: 17 header bytes and 24 of body.
    expect(frame.subarray(0, 17).toString('hex')).toBe('2900000001100000010000000000000001');
    expect(frame.subarray(17).toString()).toBe('{"cmd":8195,"data":null}');
  });

  it.each([[null], [['C:/文件/一.txt']], [{ cmd: 1, data: { name: '😀' } }]])(
    'brings %j back',
    (data) => {
      const message = shell(data, Long.fromString('4294967296', true));
      expect(IPCMessage.parse(message.toBuffer())).toEqual(message);
    },
  );

  it('is refused when its body would be cut', () => {
    // 17 + 2 quotes + 10221 bytes make exactly 10240, the default limit; one more character needs
    // 10243.
    expect(shell('字'.repeat(3407)).toBuffer()).toHaveLength(17 + 2 + 3407 * 3);
    expect(() => shell('字'.repeat(3408)).toBuffer()).toThrow("doesn't fit");
  });
});

describe('the stream of a connection', () => {
  const frames = [shell(['一']), shell(null), shell({ cmd: 3 })].map((each) => each.toBuffer());
  const bytes = Buffer.concat(frames);

  // Sizes below 4 also cut the length field itself.
  it.each([1, 2, 3, 5, 20, 23, bytes.length])('finds the frames in pieces of %i bytes', (size) => {
    const found: Buffer[] = [];
    const stream = new IPCStream();
    stream.on('data', (frame) => found.push(frame));
    for (let start = 0; start < bytes.length; start += size) {
      stream.write(bytes.subarray(start, start + size));
    }
    expect(found).toEqual(frames);
  });

  // 16 is one byte short of a bare header.
  it.each([0, 16, 0xffffffff])('ends at a frame that claims %i bytes', async (length) => {
    const stream = new IPCStream();
    const failed = once(stream, 'error');
    const header = Buffer.alloc(4);
    header.writeUInt32LE(length);
    stream.write(header);
    expect(String(await failed)).toContain('No frame');
  });
});
