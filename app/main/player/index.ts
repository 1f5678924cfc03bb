/** The video player program, as the main process sees it. */
import type { EventEmitter } from 'node:events';
import type { VideoPlayRequest } from '@bridge';
import { channelPath, companionProgram, IPCService } from '../companions';
import { NativePlayer } from './nativePlayer';

export { NativePlayer };

/** Emits "close", "refresh" (data), "report" (data), "openUrl" (address). */
export interface VideoPlayer extends EventEmitter {
  play(request: VideoPlayRequest): Promise<unknown>;
  close(): Promise<void>;
}

/** Starts the player program, or takes the running one over from whoever had it. */
export type CreatePlayer = () => VideoPlayer;

let latest: NativePlayer | undefined;

export const createPlayer: CreatePlayer = () => {
  if (latest?.isOpen) latest.changeOwner();
  else latest = new NativePlayer(new IPCService(companionProgram('player'), channelPath('player')));
  return latest;
};
