import type { Shell } from '@shell';
import { logger, relaunchOptions } from '../common';
import type { RenderStore } from '../windows';
import { mainGlobals } from './mainGlobals';

const REOPENED = 'ZYVO_REOPENED';
/** A dead browser has made the client start itself anew. No other program needs to know. */
const wasReopened = process.env[REOPENED] !== undefined;
delete process.env[REOPENED];

/** When the browser dies, the client opens again: each time, unless it was of no use to anybody since the last. */
export function openAgainAfterCrashes({ application, system }: Shell): void {
  application.on('browser-crashed', () => {
    const { isUserIn, isLocked } = mainGlobals.renderStore ?? {};
    const isHopeless = wasReopened && !isUserIn && !isLocked;
    logger.error(`[global] the browser has died${isHopeless ? ' again' : ''}`);
    if (isHopeless) {
      return void system.notify('Zyvo', 'Zyvo 无法打开', '浏览器反复意外退出，请稍后重试');
    }
    process.env[REOPENED] = 'true';
    application.relaunch({ args: relaunchOptions() });
  });
}

/** The user has seen the window go, and may look for what they had just done. */
export function tellOfCrash(renderStore: RenderStore, tell: () => void): void {
  if (!wasReopened) return;
  const tellWhenIn = (): void => {
    if (!renderStore.isUserIn) return;
    renderStore.off('storeUpdated', tellWhenIn);
    tell();
  };
  renderStore.on('storeUpdated', tellWhenIn);
}
