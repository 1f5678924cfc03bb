import type { Shell } from '@shell';
import { logger, relaunchOptions } from '../common';
import type { RenderStore } from '../windows';

const REOPENED = 'ZYVO_REOPENED';
/** A dead browser has made the client start itself anew. No other program needs to know. */
const wasReopened = process.env[REOPENED] !== undefined;
delete process.env[REOPENED];
/** The user has got as far as to their drive, or to its lock. */
let hasServed = false;

/** When the browser dies, the client opens again: each time, unless it was of no use to anybody since the last. */
export function openAgainAfterCrashes({ application, system }: Shell): void {
  application.on('browser-crashed', () => {
    const isHopeless = wasReopened && !hasServed;
    logger.error(`[global] the browser has died${isHopeless ? ' again' : ''}`);
    if (isHopeless) {
      return void system.notify('Zyvo', 'Zyvo 无法打开', '浏览器反复意外退出，请稍后重试');
    }
    process.env[REOPENED] = 'true';
    application.relaunch({ args: relaunchOptions() });
  });
}

/** `tell`: the user has seen the window go, and may look for what they had just done. */
export function followUse(renderStore: RenderStore, tell: () => void): void {
  const look = (): void => {
    hasServed ||= renderStore.isUserIn || renderStore.isLocked;
    if (!renderStore.isUserIn) return;
    renderStore.off('storeUpdated', look);
    if (wasReopened) tell();
  };
  renderStore.on('storeUpdated', look);
}
