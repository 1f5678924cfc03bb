/** The video player program, as the main process sees it. */
import type { EventEmitter } from 'node:events';
import type { VideoPlayRequest } from '../../bridge';
import { channelPath, companionProgram, IPCService } from '../companions';
import { NativePlayer } from './nativePlayer';

export { NativePlayer };

/** Emits "close", "refresh" (data), "report" (data), "openUrl" (address). */
export interface VideoPlayer extends EventEmitter {
  play(request: VideoPlayRequest): Promise<unknown>;
  close(): Promise<void>;
}

/** Starts the player program. */
export type CreatePlayer = () => VideoPlayer;

export const createPlayer: CreatePlayer = () =>
  new NativePlayer(new IPCService(companionProgram('player'), channelPath('player')));
