import { EventEmitter } from 'node:events';
import type { VideoPlayRequest } from '@bridge';
import { logger } from '../common';
import { IPCMessageCommand, IPCMessageType, type IPCService, type Reply } from '../companions';
import { isWebAddress } from '../links';

type Channel = Pick<IPCService, 'on' | 'send' | 'clear' | 'destroy'>;

interface Waiting {
  settle(answer?: unknown): void;
  refuse(error: Error): void;
}

interface PlayerRequest {
  cmd?: number;
  data?: { url?: unknown } | null;
}

/**
 * The main process's side of one open video player. It ends with the player program: then it emits
 * "close" once, and the next play needs a new one.
 *
 * Events: "close", "refresh" (data with `fileid`: the player needs fresh addresses of that file),
 * "openUrl" (address of a web page), "report" (data with `type`).
 */
export class NativePlayer extends EventEmitter {
  private isOpen_ = true;
  private hasStarted_ = false;
  private waiting_: Waiting | undefined;

  constructor(private readonly ipc_: Channel) {
    super();
    ipc_.on('ready', () => (this.hasStarted_ = true));
    ipc_.on('idle', () => this.end_());
    ipc_.on('exit', () => this.onExit_());
    ipc_.on(String(IPCMessageType.VIDEO_PLAY), (request: PlayerRequest | null, reply: Reply) =>
      this.onRequest_(request ?? {}, reply),
    );
  }

  get isOpen(): boolean {
    return this.isOpen_;
  }

  /** For its owner until now it is closed; the next one's film comes in the same window. */
  changeOwner(): void {
    this.emit('close');
    this.removeAllListeners();
  }

  /**
   * Resolves with the player's answer, which comes once its window is there; rejects when the player
   * can't be started. Only the latest request waits: the one before it, and any at the player's end,
   * resolves with nothing.
   */
  play(request: VideoPlayRequest): Promise<unknown> {
    logger.info('[player service] play');
    return this.send_(IPCMessageCommand.REQUEST_PLAY_VIDEO, request);
  }

  async close(): Promise<void> {
    logger.info('[player service] close');
    await this.send_(IPCMessageCommand.REQUEST_VIDEO_CLOSE, null).catch(() => undefined);
    this.end_();
  }

  private send_(cmd: number, data: unknown): Promise<unknown> {
    logger.info('[player service] sending');
    this.ipc_.clear();
    this.waiting_?.settle();
    return new Promise((settle, refuse) => {
      this.waiting_ = { settle, refuse };
      this.ipc_.send(IPCMessageType.VIDEO_PLAY, { cmd, data }, settle, refuse);
    });
  }

  private onRequest_({ cmd, data }: PlayerRequest, reply: Reply): void {
    switch (cmd) {
      case IPCMessageCommand.VIDEO_OPEN_URL: {
        const address = data?.url;
        if (typeof address === 'string' && isWebAddress(address)) this.emit('openUrl', address);
        reply(0, '');
        return;
      }
      case IPCMessageCommand.REFRESH_PLAY_VIDEO:
        reply(0, '');
        this.emit('refresh', data);
        return;
      case IPCMessageCommand.VIDEO_REPORT:
        reply(0, '');
        this.emit('report', data);
    }
  }

  private onExit_(): void {
    if (!this.hasStarted_) {
      const msg = '视频播放器无法启动';
      this.waiting_?.refuse(Object.assign(new Error(msg), { msg }));
    }
    this.end_();
  }

  private end_(): void {
    if (!this.isOpen_) return;
    this.isOpen_ = false;
    this.waiting_?.settle();
    this.emit('close');
    logger.info('[player service] destroy');
    this.removeAllListeners();
    this.ipc_.destroy();
  }
}
