import { EventEmitter } from 'node:events';
import type { Socket } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';
import type Long from 'long';
import { connectToFile } from '@base/socketFile';
import { IPCMessage, IPCMessageFlag } from './ipcMessage';
import { IPCStream } from './ipcStream';

const LONGEST_CLOSE = 10_000;

/** A request of the main process, with the one way to answer it. */
export interface CompanionRequest {
  type: number;
  cmd: number;
  data: unknown;
  respond(answer: unknown): void;
}

/**
 * A companion program's end of its channel. Emits "request" with a `CompanionRequest`, and "close"
 * when the channel has gone.
 */
export class CompanionConnection extends EventEmitter {
  private nextId_ = 1;
  private readonly answers_ = new Map<string, (answer: unknown) => void>();
  /** Whether the other side has taken everything: it may end with frames unread. */
  private readonly closed_: Promise<boolean>;

  private constructor(private readonly socket_: Socket) {
    super();
    this.closed_ = new Promise((resolve) =>
      socket_.once('close', (hasFailed) => resolve(!hasFailed && socket_.writableFinished)),
    );
    const stream = new IPCStream();
    stream.on('data', (frame: Buffer) => this.onFrame_(frame));
    stream.on('error', () => socket_.destroy());
    socket_.on('close', () => this.emit('close'));
    socket_.pipe(stream);
  }

  static open(path: string): Promise<CompanionConnection> {
    return new Promise((resolve, reject) => {
      const socket = connectToFile(path);
      socket.once('connect', () => resolve(new CompanionConnection(socket)));
      socket.on('error', reject);
    });
  }

  /** Sends a request; `onAnswer` gets the main process's response, if one comes. */
  send(type: number, body: unknown, onAnswer?: (answer: unknown) => void): void {
    const id = this.nextId_++;
    if (onAnswer) this.answers_.set(String(id), onAnswer);
    this.write_(id, type, body, IPCMessageFlag.REQUEST);
  }

  /** Answers whether everything sent has been taken. Who is merely busy still gets it. */
  close(): Promise<boolean> {
    this.socket_.end();
    return Promise.race([this.closed_, delay(LONGEST_CLOSE, true, { ref: false })]);
  }

  private write_(id: Long | number, type: number, body: unknown, flag: number): void {
    if (!this.socket_.writable) return;
    this.socket_.write(new IPCMessage(id, type, body, flag).toBuffer(Infinity));
  }

  private onFrame_(frame: Buffer): void {
    let message: IPCMessage | undefined;
    try {
      message = IPCMessage.parse(frame);
    } catch {
      this.socket_.destroy();
      return;
    }
    if (!message) return;
    const { id, type, data, flag } = message;
    if (flag === IPCMessageFlag.RESPONSE) {
      this.answers_.get(String(id))?.(data);
      this.answers_.delete(String(id));
      return;
    }
    const { cmd, data: payload } = (data ?? {}) as { cmd: number; data: unknown };
    const respond = (answer: unknown) => this.write_(id, type, answer, IPCMessageFlag.RESPONSE);
    this.emit('request', { type, cmd, data: payload, respond } satisfies CompanionRequest);
  }
}
