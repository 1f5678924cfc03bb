import type { VideoInfo } from '../api/upload';
import type { Server } from '../transfer';

export interface UploadOrder {
  uin: number;
  path: string;
  checkKey: string;
  server: Server;
  channels: number;
  extraChannels: number;
  blockSize: number;
  /** Of the file when it was hashed; unknown when that was in an earlier run. */
  fingerprint?: string;
}

export interface UploadProgress {
  processed: number;
  speed: number;
  extraSpeed: number;
  isCutOff: boolean;
}

export interface VideoQuestion {
  id: number;
  path: string;
}

export interface VideoAnswer {
  id: number;
  info: VideoInfo;
}
