/*
 * Puts one lasting controller in front of successive player programs: play starts one when none is
 * running, and its events are passed on to the controller's listeners. The end of a program emits
 * "close" but leaves those listeners in place; they go when the application quits.
 */
import type { VideoPlayRequest } from '@bridge';
import type { Application } from '@shell/api';
import { logger } from '../common';
import type { ExternalService } from '../links';
import type { CreatePlayer, VideoPlayer } from '../player';
import { Controller } from './controller';

/** Outlives its player program: a later play starts the program again. */
export class UIPlayer extends Controller {
  private player_: VideoPlayer | undefined;

  constructor(
    private readonly createPlayer_: CreatePlayer,
    private readonly external_: ExternalService,
    application: Application,
  ) {
    super('player');
    application.once('will-quit', () => {
      logger.info('[player] dispose');
      this.dispose();
    });
  }

  /**
   * A start that throws reaches the caller as a rejection and leaves no player behind, so the next
   * play tries again.
   */
  async play(request: VideoPlayRequest): Promise<unknown> {
    this.player_ ??= this.start_();
    return this.player_.play(request);
  }

  override async close(): Promise<void> {
    await this.player_?.close();
  }

  private start_(): VideoPlayer {
    const player = this.createPlayer_();
    player.on('refresh', (data) => this.emit_('refresh', data));
    player.on('report', (data) => this.emit_('report', data));
    player.on('openUrl', (address: string) => void this.external_.open(address));
    // Cleared before "close" goes out, so a listener that plays again gets a new program.
    player.once('close', () => {
      this.player_ = undefined;
      this.emit_('close');
    });
    return player;
  }
}
