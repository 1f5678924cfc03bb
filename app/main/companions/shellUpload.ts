import { EventEmitter } from 'node:events';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { isDeepStrictEqual } from 'node:util';
import { logger } from '../common';
import { channelPath } from '@protocol/frames/channels';
import { IPCMessageType } from '@protocol/frames/ipcMessage';
import { IPCService } from './ipcService';

interface StoreMirror {
  on(event: 'storeUpdated', listener: (state: StoreState) => void): unknown;
}

interface StoreState {
  manager?: { ready?: boolean } | null;
}

/**
 * Local paths that the file manager asks to upload, from its channel or from a command line. Emits
 * "upload" once for each list; lists that come while no window's transfers are ready wait.
 */
export class ShellUpload extends EventEmitter {
  private ipc_: IPCService | undefined;
  private logined_ = false;
  private isReady_ = false;
  private waiting_: string[][] = [];
  /** Those that the page has not recorded yet. */
  private given_: string[][] = [];
  /** The file that takes every list once this client ends. */
  private handedTo_: string | undefined;
  private takenFrom_: string | undefined;

  constructor(
    private readonly platform_: NodeJS.Platform = process.platform,
    private readonly openChannel_ = () => new IPCService(undefined, channelPath('upload')),
  ) {
    super();
    this.on('uploadReady', () => this.onReady_());
  }

  /** Starts to listen for the file manager. macOS has no such channel. */
  open(): void {
    if (this.platform_ === 'darwin' || this.ipc_) return;
    this.ipc_ = this.openChannel_();
    // Until then a former client, which was still ending, may have left more.
    this.ipc_.on('listening', () => this.takenFrom_ && this.takeOver(this.takenFrom_));
    this.ipc_.on(String(IPCMessageType.SHELL), (paths: unknown) => {
      if (isPathList(paths)) this.receive_(paths);
      else logger.error('[shell service] expected a list of paths');
    });
  }

  /** Takes the paths after `menushell` from a command line. */
  emitUpload(commandLine: readonly string[]): void {
    const position = commandLine.indexOf('menushell');
    const list = position >= 0 && commandLine[position + 1];
    if (!list) return;
    const state = this.isReady_ ? 'ready' : 'not ready';
    logger.info(`[shell service] ${state} receive a command line`);
    this.receive_(list.split(';'));
  }

  /** The page that took the lists is gone. */
  awaitPage(): void {
    this.logined_ = this.isReady_ = false;
    this.waiting_.unshift(...this.given_.splice(0));
  }

  taken(paths: readonly string[]): void {
    const place = this.given_.findIndex((list) => isDeepStrictEqual(list, paths));
    if (place >= 0) this.given_.splice(place, 1);
  }

  /** Leaves the lists that wait, and all that still come, in the file for the client that starts next. */
  handOver(file: string): void {
    // The page, too, records all that it has been given before it ends.
    this.given_ = [];
    this.awaitPage();
    this.handedTo_ = file;
    if (this.waiting_.length === 0) return;
    const lists = [...readLists(file), ...this.waiting_];
    try {
      writeFileSync(file, JSON.stringify(lists), { mode: 0o600 });
      this.waiting_ = [];
    } catch (error) {
      logger.error(`[shell service] paths can't be left for the next client: ${String(error)}`);
    }
  }

  takeOver(file: string): void {
    this.takenFrom_ = file;
    if (this.handedTo_) return;
    this.waiting_.unshift(...readLists(file));
    rmSync(file, { force: true });
    if (this.isReady_) this.onReady_();
  }

  registerStore(store: StoreMirror): void {
    if (this.platform_ === 'darwin') return;
    logger.info('[shell service] registerStore');
    store.on('storeUpdated', (state) => {
      logger.info(`[shell service] receive storeUpdated line ${this.logined_}`);
      if (this.logined_ || this.handedTo_ || !state.manager?.ready) return;
      logger.info('[shell service] emit uploadReady');
      this.logined_ = true;
      this.emit('uploadReady');
    });
  }

  destroy(): void {
    logger.info('[shell service] destroy');
    if (this.platform_ === 'darwin') return;
    this.removeAllListeners();
    this.ipc_?.destroy();
  }

  private receive_(paths: string[]): void {
    if (this.isReady_) return this.give_(paths);
    this.waiting_.push(paths);
    if (this.handedTo_) this.handOver(this.handedTo_);
  }

  private onReady_(): void {
    this.isReady_ = true;
    const lists = this.waiting_;
    this.waiting_ = [];
    for (const paths of lists) {
      logger.info(`[shell service] ready ,last shell upload array ${paths.length}`);
      this.give_(paths);
    }
  }

  private give_(paths: string[]): void {
    this.given_.push(paths);
    this.emit('upload', paths);
  }
}

export const shellUpload = new ShellUpload();

function readLists(file: string): string[][] {
  if (!existsSync(file)) return [];
  try {
    return (JSON.parse(readFileSync(file, 'utf8')) as unknown[]).filter(isPathList);
  } catch (error) {
    logger.error(`[shell service] the former client's paths can't be read: ${String(error)}`);
    return [];
  }
}

function isPathList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((path) => typeof path === 'string');
}
