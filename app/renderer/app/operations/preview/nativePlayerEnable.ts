import { bridge } from '@shared/bridge';

const OLDEST_DARWIN_KERNEL = 15;

/** Whether the video player runs on this system. */
export function nativePlayerEnable(): boolean {
  if (bridge().platform !== 'darwin') return true;
  return parseInt(window.remoteRequire('os').release()) >= OLDEST_DARWIN_KERNEL;
}
