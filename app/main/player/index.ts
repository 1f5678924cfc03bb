import type { EventEmitter } from 'node:events';
import type { VideoPlayRequest } from '../../bridge';

/** The video player program. Emits "close", "refresh" (data), "report" (data), "openUrl" (address). */
export interface VideoPlayer extends EventEmitter {
  play(request: VideoPlayRequest): Promise<unknown>;
  close(): Promise<void>;
}

/** Starts the player program. */
export type CreatePlayer = () => VideoPlayer;

export const createPlayer: CreatePlayer = () => {
  throw new Error('视频播放器未安装');
};
