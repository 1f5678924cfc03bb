import protobuf from 'protobufjs';
import { keepDigits } from './digitFields';
import type { MsgBody } from './generated/messages';

/** Pages take types from this folder, so it names none of Node's. */
const nodeBuffer = protobuf.util.Buffer as unknown as {
  from(memory: ArrayBufferLike, offset: number, length: number): Uint8Array;
};

/**
 * Turns plain records into the bytes of a `MsgBody` and back, after JSON descriptors.
 *
 * Records use the descriptors' field names; an extension is a field whose key is its full name,
 * leading dot included (`.zyvo.DiskUserInfoGetMsgReq_body`). Bytes fields, which hold keys and
 * tokens, are texts on both sides and UTF-8 on the wire. 64-bit integers are numbers, exact up to
 * 2^53, and texts of digits in fields marked `jstype = JS_STRING`. Absent fields stay absent, except lists, which are then empty.
 */
export class MessageCodec {
  private readonly root: protobuf.Root;
  private readonly body: protobuf.Type;

  constructor(descriptors: protobuf.INamespace) {
    this.root = protobuf.Root.fromJSON(descriptors);
    this.root.resolveAll();
    keepDigits(this.root);
    this.body = this.root.lookupType('zyvo.MsgBody');
  }

  /** Throws an `Error` that names the field when a value does not have its field's type. */
  encode(record: MsgBody): Uint8Array {
    return encodeAs(this.body, record);
  }

  /** The bytes of one message by itself, without the envelope. */
  encodeMessage(type: string, record: object): Uint8Array {
    return encodeAs(this.root.lookupType(`zyvo.${type}`), record);
  }

  /** As `encodeMessage`, in parts: it yields before each `partLength` entries of a longer list. */
  encodeInParts(type: string, record: object, partLength: number): Generator<void, Uint8Array[]> {
    return partsOf(this.root.lookupType(`zyvo.${type}`), record, partLength);
  }

  /** Throws when the bytes are not a `MsgBody`, or hold more than about `mostValues` values. */
  decode(bytes: Uint8Array, mostValues = Infinity): MsgBody {
    const buffer = nodeBuffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    const reader =
      buffer.length > mostValues
        ? new CountingReader(buffer, mostValues)
        : new KeyTextReader(buffer);
    const message = this.body.decode(reader);
    return this.body.toObject(message, { longs: Number, arrays: true }) as MsgBody;
  }
}

function encodeAs(type: protobuf.Type, record: object): Uint8Array {
  const fault = type.verify(record);
  if (fault) throw new Error(fault);
  return type.encode(record, new KeyTextWriter()).finish();
}

function* partsOf(
  type: protobuf.Type,
  record: object,
  partLength: number,
): Generator<void, Uint8Array[]> {
  const isLong = ([name, value]: [string, unknown]) =>
    name in type.fields && holdsLongList(value, partLength);
  const fields = Object.entries(record);
  const parts = [encodeAs(type, Object.fromEntries(fields.filter((field) => !isLong(field))))];
  for (const [name, value] of fields.filter(isLong)) {
    if (Array.isArray(value)) {
      for (let start = 0; start < value.length; start += partLength) {
        yield;
        parts.push(encodeAs(type, { [name]: value.slice(start, start + partLength) }));
      }
    } else {
      const { id, resolvedType } = type.fields[name]!;
      parts.push(
        ...nest(id, yield* partsOf(resolvedType as protobuf.Type, value as object, partLength)),
      );
    }
  }
  return parts;
}

/** It is such a list, or a record with one at any depth. */
export function holdsLongList(value: unknown, length: number): boolean {
  if (Array.isArray(value)) return value.length > length;
  const isRecord = typeof value === 'object' && value !== null && !ArrayBuffer.isView(value);
  return isRecord && Object.values(value).some((inner) => holdsLongList(inner, length));
}

/** The parts of a message as the field with that number of another. */
export function nest(field: number, parts: Uint8Array[]): Uint8Array[] {
  const lengthDelimited = 2;
  const length = parts.reduce((sum, part) => sum + part.length, 0);
  const tag = (field << 3) | lengthDelimited;
  return [protobuf.Writer.create().uint32(tag).uint32(length).finish(), ...parts];
}

class KeyTextWriter extends protobuf.BufferWriter {
  override bytes(value: Uint8Array | string): protobuf.Writer {
    return typeof value === 'string' ? this.string(value) : super.bytes(value);
  }
}

class KeyTextReader extends protobuf.BufferReader {
  override bytes(): Uint8Array {
    return this.string() as unknown as Uint8Array;
  }
}

/** Counts the values by the tag with which each begins. */
class CountingReader extends KeyTextReader {
  constructor(
    buffer: Uint8Array,
    private left: number,
  ) {
    super(buffer);
  }

  override tag(): number {
    this.left -= 1;
    if (this.left < 0) throw new Error('The message holds too many values');
    return super.tag();
  }
}
