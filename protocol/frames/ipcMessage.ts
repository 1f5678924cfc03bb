import Long from 'long';
import { BufferReader } from './bufferReader';
import { BufferWriter } from './bufferWriter';

export const IPCMessageFlag = { RESPONSE: 0, REQUEST: 1 } as const;

export const IPCMessageType = {
  /** The sign-in conversation. */
  LOGIN: 0x1001,
  /** The video player's conversation. */
  VIDEO_PLAY: 0x1002,
  /** Local paths from the file manager. */
  SHELL: 0x1003,
  /** Commands outside a conversation. */
  COMMON: 0x1009,
} as const;

export const IPCMessageCommand = {
  REQUEST_LOGIN: 0x2001,
  REFRESH_TOKEN: 0x2002,
  SERVER_QUIT: 0x2003,
  SERVER_LOGIN_ERROR: 0x2004,
  NET_PROXY_CHANGE: 0x2005,
  REQUSET_NET_PROXY: 0x2006,
  NOTIFY_LOGIN_INFO: 0x5001,
  NOTIFY_REFRESH_TOKEN: 0x5002,
  CLIENT_QUIT: 0x5003,
  NOTIFY_NET_PROXY: 0x5004,
  REQUEST_PLAY_VIDEO: 0x3001,
  REQUEST_VIDEO_CLOSE: 0x3002,
  REFRESH_PLAY_VIDEO: 0x6001,
  VIDEO_OPEN_URL: 0x6002,
  VIDEO_REPORT: 0x6003,
  REQUEST_ORDER_FRONT: 0x9001,
} as const;

/** Length, type, id and flag; the JSON body follows. */
export const FRAME_HEADER_LENGTH = 17;

/** What the main process sends is never longer. */
const DEFAULT_FRAME_LIMIT = 10240;

/** One frame between the main process and a companion program. */
export class IPCMessage {
  readonly id: Long;

  constructor(
    id: Long | number,
    readonly type: number,
    readonly data: unknown,
    readonly flag: number,
  ) {
    this.id = Long.isLong(id) ? id.toUnsigned() : Long.fromNumber(id, true);
  }

  /** Fails when the body doesn't fit: half a body would be worse than none. */
  toBuffer(limit = DEFAULT_FRAME_LIMIT): Buffer {
    const bodyLength = Buffer.byteLength(JSON.stringify(this.data) ?? 'null');
    if (FRAME_HEADER_LENGTH + bodyLength > limit) {
      throw new RangeError(
        `A message body of ${bodyLength} bytes doesn't fit a frame of ${limit} bytes`,
      );
    }
    const buffer = Buffer.alloc(FRAME_HEADER_LENGTH + bodyLength);
    const writer = new BufferWriter(buffer, 4);
    writer.writeUInt32LE(this.type);
    writer.writeULongLE(this.id);
    writer.writeUInt8(this.flag);
    writer.writeJSON(this.data);
    writer.rewind();
    writer.writeUInt32LE(buffer.length);
    return buffer;
  }

  toString(): string {
    return `${this.describe()} data:${JSON.stringify(this.data)}`;
  }

  /** The text form without the body, for frames that carry secrets. */
  describe(): string {
    return `id:${this.id} type:${this.type} flag:${this.flag}`;
  }

  /** Answers nothing when the flag is unknown; fails when the body isn't JSON. */
  static parse(bytes: Buffer, start = 0): IPCMessage | undefined {
    const reader = new BufferReader(bytes, start);
    const length = reader.readUInt32LE();
    const type = reader.readUInt32LE();
    const id = reader.readULongLE();
    const flag = reader.readUInt8();
    if (flag !== IPCMessageFlag.REQUEST && flag !== IPCMessageFlag.RESPONSE) return undefined;
    return new IPCMessage(id, type, reader.readJSON(length - FRAME_HEADER_LENGTH), flag);
  }
}
