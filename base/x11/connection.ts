import { readFileSync } from 'node:fs';
import { connect, type Socket } from 'node:net';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** An event as it came: the first byte's lower bits are its kind. */
export type XEvent = Buffer;

export interface XScreen {
  root: number;
  /** The connection numbers the windows that it creates from here on. */
  firstId: number;
  /** The bits of an id that its connection chooses. The others are the same in all that it creates. */
  ownBits: number;
  width: number;
  height: number;
}

const CONNECT_TAKES_AT_MOST = 3000;
const HEAD_LENGTH = 32;
/** In words of four bytes. */
const LONGEST_PROPERTY = 16_384;
const CREATE_WINDOW = 1;
const [EVENT_MASK, PROPERTY_CHANGE, INPUT_ONLY] = [1 << 11, 1 << 22, 2];

/** A small client of the X window system: requests, their replies and events. */
export class XConnection {
  onEvent: (event: XEvent) => void = () => {};
  private readonly atoms = new Map<string, Promise<number>>();
  private readonly replies = new Map<number, (reply: Buffer | undefined) => void>();
  private incoming = Buffer.alloc(0);
  private sequence = 0;

  private constructor(
    private readonly socket: Socket,
    readonly screen: XScreen,
    rest: Buffer,
  ) {
    socket.on('data', (chunk: Buffer) => this.take(chunk));
    socket.on('close', () => this.replies.forEach((answer) => answer(undefined)));
    socket.unref();
    this.take(rest);
  }

  /** Answers nothing when the display can't be reached; the shell then does without. */
  static async open(display: string): Promise<XConnection | undefined> {
    const parts = /^(.*):(\d+)(?:\.\d+)?$/.exec(display);
    if (!parts) return undefined;
    const [, host = '', number = ''] = parts;
    const isLocal = host === '' || host === 'unix';
    const socket = isLocal
      ? connect(`/tmp/.X11-unix/X${number}`)
      : connect(6000 + Number(number), host);
    socket.on('error', () => {});
    const setup = await greet(socket, number);
    return setup && new XConnection(socket, readScreen(setup.answer), setup.rest);
  }

  /** A request: its code, the byte beside it, and what follows in whole words. */
  send(code: number, detail: number, body: Buffer): void {
    const padding = Buffer.alloc(-body.length & 3);
    const head = Buffer.alloc(4);
    head.writeUInt8(code, 0);
    head.writeUInt8(detail, 1);
    head.writeUInt16LE((4 + body.length + padding.length) / 4, 2);
    this.sequence = (this.sequence + 1) & 0xffff;
    this.socket.write(Buffer.concat([head, body, padding]));
  }

  ask(code: number, detail: number, body: Buffer): Promise<Buffer | undefined> {
    this.send(code, detail, body);
    const { sequence } = this;
    // Only a program that waits for nothing else may end.
    this.socket.ref();
    return new Promise((resolve) => this.replies.set(sequence, resolve));
  }

  atom(name: string): Promise<number> {
    const known = this.atoms.get(name);
    if (known) return known;
    const length = Buffer.alloc(4);
    length.writeUInt16LE(name.length, 0);
    const found = this.ask(16, 0, Buffer.concat([length, Buffer.from(name)])).then(
      (reply) => reply?.readUInt32LE(8) ?? 0,
    );
    this.atoms.set(name, found);
    return found;
  }

  /** A property's value; nothing where the window has none. */
  async read(window: number, property: number): Promise<Buffer | undefined> {
    const reply = await this.ask(20, 0, words(window, property, 0, 0, LONGEST_PROPERTY));
    return reply?.subarray(32, 32 + reply.readUInt32LE(16) * (reply.readUInt8(1) / 8));
  }

  /** A window that nobody sees, which hears of its properties. Others send their answers to it. */
  makeReceiver(): number {
    const window = this.screen.firstId + 1;
    const size = (1 << 16) | 1;
    const look = [size, INPUT_ONLY << 16, 0, EVENT_MASK, PROPERTY_CHANGE];
    this.send(CREATE_WINDOW, 0, words(window, this.screen.root, 0, ...look));
    return window;
  }

  close(): void {
    this.socket.destroy();
  }

  private take(chunk: Buffer): void {
    this.incoming = Buffer.concat([this.incoming, chunk]);
    while (this.incoming.length >= HEAD_LENGTH) {
      const kind = this.incoming.readUInt8(0);
      const length = HEAD_LENGTH + (kind === 1 ? this.incoming.readUInt32LE(4) * 4 : 0);
      if (this.incoming.length < length) return;
      const message = this.incoming.subarray(0, length);
      this.incoming = this.incoming.subarray(length);
      if (kind > 1) this.onEvent(message);
      else this.settle(message.readUInt16LE(2), kind === 1 ? message : undefined);
    }
  }

  private settle(sequence: number, reply: Buffer | undefined): void {
    this.replies.get(sequence)?.(reply);
    this.replies.delete(sequence);
    if (this.replies.size === 0) this.socket.unref();
  }
}

/** 32-bit numbers, the way most requests want them. */
export function words(...values: number[]): Buffer {
  const buffer = Buffer.alloc(values.length * 4);
  values.forEach((value, index) => buffer.writeUInt32LE(value >>> 0, index * 4));
  return buffer;
}

function greet(
  socket: Socket,
  display: string,
): Promise<{ answer: Buffer; rest: Buffer } | undefined> {
  const name = Buffer.from('MIT-MAGIC-COOKIE-1');
  const cookie = readCookie(display);
  const head = Buffer.alloc(12);
  head.write('l', 0);
  head.writeUInt16LE(11, 2);
  head.writeUInt16LE(cookie ? name.length : 0, 6);
  head.writeUInt16LE(cookie?.length ?? 0, 8);
  const access = cookie ? [name, Buffer.alloc(2), cookie, Buffer.alloc(-cookie.length & 3)] : [];
  socket.write(Buffer.concat([head, ...access]));
  return new Promise((resolve) => {
    let received = Buffer.alloc(0);
    const finish = (result?: { answer: Buffer; rest: Buffer }): void => {
      clearTimeout(timer);
      socket.off('data', take);
      if (!result) socket.destroy();
      resolve(result);
    };
    const take = (chunk: Buffer): void => {
      received = Buffer.concat([received, chunk]);
      if (received.length < 8) return;
      if (received.readUInt8(0) !== 1) return finish();
      const length = 8 + received.readUInt16LE(6) * 4;
      if (received.length < length) return;
      finish({ answer: received.subarray(0, length), rest: received.subarray(length) });
    };
    const timer = setTimeout(finish, CONNECT_TAKES_AT_MOST);
    socket.on('data', take);
    socket.once('close', () => finish());
  });
}

function readScreen(setup: Buffer): XScreen {
  const vendorLength = setup.readUInt16LE(24);
  const formats = setup.readUInt8(29);
  const screen = 40 + vendorLength + (-vendorLength & 3) + formats * 8;
  return {
    root: setup.readUInt32LE(screen),
    firstId: setup.readUInt32LE(12),
    ownBits: setup.readUInt32LE(16),
    width: setup.readUInt16LE(screen + 20),
    height: setup.readUInt16LE(screen + 22),
  };
}

/** The display's secret from the user's authority file, when there is one. */
function readCookie(display: string): Buffer | undefined {
  try {
    const file = readFileSync(process.env.XAUTHORITY || join(homedir(), '.Xauthority'));
    for (let at = 0; at < file.length;) {
      at += 2;
      const fields = [0, 1, 2, 3].map(() => {
        const length = file.readUInt16BE(at);
        at += 2 + length;
        return file.subarray(at - length, at);
      });
      const [, number, name, cookie] = fields as [Buffer, Buffer, Buffer, Buffer];
      const fits = number.length === 0 || number.toString() === display;
      if (fits && name.toString() === 'MIT-MAGIC-COOKIE-1') return cookie;
    }
  } catch {
    // Without the file the display must be open to this user anyway.
  }
  return undefined;
}

export async function isDisplayThere(display: string): Promise<boolean> {
  const x = await XConnection.open(display);
  x?.close();
  return x !== undefined;
}
