import { EventEmitter } from 'node:events';
import { existsSync, rmSync } from 'node:fs';
import { createServer, type Server, type Socket } from 'node:net';
import type Long from 'long';
import { killProcessByName, logger, memorize } from '../common';
import { channelPath, companionProgram } from '@protocol/frames/channels';
import { companionHost } from './companionHost';
import { CompanionProcess } from './companionProcess';
import {
  IPCMessage,
  IPCMessageCommand,
  IPCMessageFlag,
  IPCMessageType,
} from '@protocol/frames/ipcMessage';
import { IPCStream } from '@protocol/frames/ipcStream';
import { closeToOthers, isListening, preparePrivateFolder } from '@base/socketFile';

export type Reply = (errorCode: number, errorText: string) => void;

interface WaitingRequest {
  type: number;
  body: unknown;
  onSuccess?: (answer: unknown) => void;
  onFailure?: (error: Error) => void;
}

const OTHER_CLIENT_INTERVAL = 500;

/**
 * The main process's end of one channel: listens, starts the program that is to connect, and
 * carries requests and responses. Nothing that arrives on a channel can end the client.
 *
 * Events: "listening" (no other client has the channel any more), "ready" (the first connection
 * opened), "idle" (the last one closed), "exit" (the started program ended), and for every request of a
 * companion the number of its type, with the body and a `Reply`.
 */
export class IPCService extends EventEmitter {
  static readonly singleton = memorize(
    () => new IPCService(companionProgram('login'), channelPath('login'), true),
  );

  isReady_ = false;
  private id_ = 1;
  private queue_: WaitingRequest[] = [];
  private readonly callbacks_ = new Map<string, (answer: unknown) => void>();
  private sockets_: Socket[] = [];
  private server_: Server | undefined;
  private process_: CompanionProcess | undefined;
  private retry_: NodeJS.Timeout | undefined;

  constructor(
    private readonly command_: string | undefined,
    private readonly channel_: string,
    private readonly needVerify_ = false,
  ) {
    super();
    this.createServer_();
  }

  /** The program ended and nobody is connected, so that no answer can come any more. */
  get isAbandoned(): boolean {
    return !this.isReady_ && this.process_?.hasEnded === true;
  }

  /** Without a connection the request waits for one. */
  send(
    type: number,
    body: unknown,
    onSuccess?: (answer: unknown) => void,
    onFailure?: (error: Error) => void,
  ): void {
    if (!this.isReady_) {
      const shown = type === IPCMessageType.LOGIN || isSecret(body) ? '' : JSON.stringify(body);
      logger.info(`[ipc] enqueue:(${type})${shown} ${this.name_}`);
      this.queue_.push({ type, body, onSuccess, onFailure });
      return;
    }
    const id = this.id_++;
    const message = new IPCMessage(id, type, body, IPCMessageFlag.REQUEST);
    if (onSuccess) this.callbacks_.set(String(id), onSuccess);
    try {
      this.write_(message);
    } catch (error) {
      this.callbacks_.delete(String(id));
      this.onError_('request', error as Error);
      onFailure?.(error as Error);
    }
  }

  clear(): void {
    this.queue_ = [];
  }

  destroy(): void {
    logger.info(`[ipc] destroy ${this.name_}`);
    this.removeAllListeners();
    clearTimeout(this.retry_);
    for (const socket of this.sockets_) socket.destroy();
    this.sockets_ = [];
    this.isReady_ = false;
    this.server_?.close();
    this.server_ = undefined;
    this.process_?.kill();
  }

  private get name_(): string {
    return this.command_ ?? '';
  }

  private createServer_(): void {
    if (isListening(this.channel_)) {
      this.retry_ = setTimeout(() => this.createServer_(), OTHER_CLIENT_INTERVAL);
      return;
    }
    this.unlinkChannel_();
    const server = createServer((socket) => this.onConnect_(socket));
    this.server_ = server;
    server.on('error', (error) => this.onError_('server', error));
    try {
      preparePrivateFolder(this.channel_);
    } catch (error) {
      this.onError_('server', error as Error);
      return;
    }
    server.listen(this.channel_, () => {
      closeToOthers(this.channel_);
      this.emit('listening');
      if (this.command_) this.createProcess_(this.command_);
    });
  }

  private unlinkChannel_(): void {
    if (process.platform === 'win32' || !existsSync(this.channel_)) return;
    logger.error('[ipc] start but the channel exists');
    try {
      rmSync(this.channel_);
    } catch (error) {
      logger.error(`[ipc] unlinkChannel_ error:${error}`);
      this.onError_('channel', error as Error);
    }
  }

  private createProcess_(command: string): void {
    this.process_ = new CompanionProcess(command, {
      isConnected: () => this.isReady_,
      onError: (error) => this.onError_('process', error),
      onExit: () => this.emit('exit'),
    });
    this.process_.start(this.needVerify_);
  }

  private onConnect_(socket: Socket): void {
    const stream = new IPCStream();
    stream.on('data', (frame: Buffer) => this.onMessage_(frame, socket));
    stream.on('error', (error) => {
      this.onError_('socket', error);
      socket.destroy();
    });
    socket.on('error', (error) => this.onError_('socket', error));
    socket.on('close', () => this.onDisconnet_(socket));
    socket.pipe(stream);
    this.sockets_.push(socket);
    if (this.isReady_) return;
    logger.info(`[ipc] ready ${this.name_}`);
    this.isReady_ = true;
    this.emit('ready');
    this.flush_();
  }

  private flush_(): void {
    const waiting = this.queue_;
    this.queue_ = [];
    logger.info(`[ipc] flushing ${this.name_}`);
    for (const { type, body, onSuccess, onFailure } of waiting) {
      this.send(type, body, onSuccess, onFailure);
    }
  }

  private onDisconnet_(socket: Socket): void {
    this.sockets_ = this.sockets_.filter((other) => other !== socket);
    if (!this.isReady_ || this.sockets_.length > 0) return;
    logger.info(`[ipc] idle ${this.name_}`);
    this.isReady_ = false;
    this.emit('idle');
  }

  private onMessage_(frame: Buffer, socket: Socket): void {
    let message: IPCMessage | undefined;
    try {
      message = IPCMessage.parse(frame);
    } catch {
      this.onError_('socket', new Error('a frame whose body is no JSON text'));
      socket.destroy();
      return;
    }
    if (!message) {
      logger.error('ipc message flag error');
      return;
    }
    const shown = message.type === IPCMessageType.LOGIN ? '' : `:${message}`;
    logger.info(`[ipc] receiving${shown} ${this.name_}`);
    try {
      if (message.flag === IPCMessageFlag.RESPONSE) this.onResponse_(message);
      else this.onRequest_(message);
    } catch (error) {
      this.onError_('message', error as Error);
    }
  }

  private onResponse_(message: IPCMessage): void {
    const id = message.id.toString();
    const complete = this.callbacks_.get(id);
    this.callbacks_.delete(id);
    complete?.(message.data);
  }

  private onRequest_({ id, type, data }: IPCMessage): void {
    const reply: Reply = (errcode, errmsg) => this.respond_(id, type, data, errcode, errmsg);
    this.emit(String(type), data, reply);
  }

  private respond_(id: Long, type: number, request: unknown, errcode: number, errmsg: string) {
    if (!this.isReady_) return;
    const cmd = (request as { cmd?: unknown } | null)?.cmd;
    try {
      this.write_(new IPCMessage(id, type, { cmd, errmsg, errcode }, IPCMessageFlag.RESPONSE));
    } catch (error) {
      this.onError_('response', error as Error);
    }
  }

  private write_(message: IPCMessage): void {
    const bytes = message.toBuffer();
    const secret = message.type === IPCMessageType.LOGIN || isSecret(message.data);
    logger.info(`[ipc] sending:${secret ? message.describe() : message} ${this.name_}`);
    for (const socket of this.sockets_) socket.write(Buffer.from(bytes));
  }

  private onError_(kind: string, error: Error): void {
    logger.error(`[ipc] error:(${kind})${error} ${this.name_}`);
    logger.error(`[ipc] error:${error}`);
    const text = String(error);
    if (text.includes('spawn') && text.includes('ENOENT')) this.process_?.rescue();
    if (!text.includes('write EPIPE') || !this.name_.includes('zvlogin')) return;
    if (companionHost.isSignedIn()) return;
    void killProcessByName('zvlogin.exe')
      .catch((failure) => logger.error(`[ipc] process kill error: ${failure}`))
      .then(() => {
        logger.error(`[ipc] error:app will quit cause write EPIPE ${error}`);
        companionHost.quit();
      });
  }
}

/** The play request carries the video's cookie. */
function isSecret(body: unknown): boolean {
  return (body as { cmd?: unknown } | null)?.cmd === IPCMessageCommand.REQUEST_PLAY_VIDEO;
}
