import type { ShellWindow } from '@shell/api';
import { logger } from '../common';

const LONGEST = 5000;

/** The part of the event monitor that covers a window while its page loads. */
export interface PlaceholderMonitor {
  browserWindowPrepareStart?(handle: string): void;
  browserWindowPrepareFinished?(handle: string): void;
}

export interface SkeletonConfig {
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  /** Whether to show the native placeholder. */
  native: boolean;
}

/** Keeps the system's placeholder over the main window until its page has loaded. */
export class Skeleton {
  private nativeShow_ = false;

  constructor(private readonly monitor_: PlaceholderMonitor | undefined) {}

  show(window: ShellWindow, config: SkeletonConfig): void {
    const handle = window.getNativeHandle();
    if (!config.native || !handle || !this.monitor_?.browserWindowPrepareStart) return;
    this.monitor_.browserWindowPrepareStart(handle);
    this.nativeShow_ = true;
    const timer = setTimeout(() => this.takeDown_(handle), LONGEST);
    window.on('did-finish-load', () => {
      logger.info('[skeleton] the page has loaded');
      clearTimeout(timer);
      this.takeDown_(handle);
    });
    window.on('did-fail-load', (reason) => {
      logger.error(`[skeleton] the page failed to load: ${reason}`);
    });
  }

  private takeDown_(handle: string): void {
    if (!this.nativeShow_) return;
    this.nativeShow_ = false;
    this.monitor_?.browserWindowPrepareFinished?.(handle);
  }
}
