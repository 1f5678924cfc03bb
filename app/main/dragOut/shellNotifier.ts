/*
 * Passes the window's drag-out calls on to one of two watchers, chosen once by platform. On darwin
 * the monitor runs the drag and calls back with the drop address, the pointer's positions and the
 * question whether a drop is welcome. Elsewhere the monitor is told when a drag starts and ends,
 * and reports the target path. Monitor methods are called with `?.`, so a drag call does nothing
 * where the monitor lacks them.
 */
import type { ShellNotifierBridge } from '@bridge';
import type { EventMonitor } from '@native/api/monitor';

export type TargetPathCallback = (name: string, folder: string) => void;
type PointCallback = (x: number, y: number) => void;

interface DragWatcher {
  start(dragId: string, picture: string, width: number, height: number): void;
  end(dragId: string): void;
  onTargetPath(callback: TargetPathCallback): void;
  onMove(callback: PointCallback): void;
  onEnd(callback: PointCallback): void;
  accept(isAccepted: boolean): void;
}

const TRACE_DELAY = 3000;

/** Lets the main window drag cloud items out to the file manager, as far as the system offers it. */
export class ShellNotifier implements ShellNotifierBridge {
  private readonly watcher_: DragWatcher;

  constructor(
    monitor: EventMonitor | undefined,
    windowHandle: () => string,
    platform: NodeJS.Platform = process.platform,
  ) {
    // A missing monitor becomes an empty object, so the watchers need to test its methods alone,
    // not the monitor itself.
    this.watcher_ =
      platform === 'darwin'
        ? new MacDragWatcher(monitor ?? {}, windowHandle)
        : new PlaceholderWatcher(monitor ?? {});
  }

  NotifyChangeStart(dragId: string, picture = '', width = 0, height = 0): void {
    this.watcher_.start(dragId, picture, width, height);
  }

  NotifyChangeEnd(dragId: string): void {
    this.watcher_.end(dragId);
  }

  /** The callback gets the dragged name and the folder into which it was dropped. */
  NotifyChangeTargetPath(callback: TargetPathCallback): void {
    this.watcher_.onTargetPath(callback);
  }

  NotifyDragMoveCallback(callback: PointCallback): void {
    this.watcher_.onMove(callback);
  }

  NotifyDragEndCallback(callback: PointCallback): void {
    this.watcher_.onEnd(callback);
  }

  /** Whether a drop at the pointer's place would be taken. */
  NotifyDragAcceptCallback(isAccepted: boolean): void {
    this.watcher_.accept(isAccepted);
  }
}

/** The window drags by itself; the monitor notices where the placeholder file is made. */
class PlaceholderWatcher implements DragWatcher {
  constructor(private readonly monitor_: EventMonitor) {
    const timer = setTimeout(() => {
      monitor_.logTrace?.((text) => console.log('### Native Drag ', text));
    }, TRACE_DELAY);
    // Without `unref` the pending timer would keep the process running for up to three seconds
    // after all else has ended.
    timer.unref();
  }

  start(dragId: string): void {
    this.monitor_.notifyChangeStart?.(dragId);
  }

  end(dragId: string): void {
    this.monitor_.notifyChangeEnd?.(dragId);
  }

  onTargetPath(callback: TargetPathCallback): void {
    this.monitor_.notifyChangeTargetPath?.(callback);
  }

  onMove(): void {}
  onEnd(): void {}
  accept(): void {}
}

/** The monitor runs the drag and asks whether a drop is welcome. */
class MacDragWatcher implements DragWatcher {
  private targetPath_?: TargetPathCallback;
  private move_?: PointCallback;
  private end_?: PointCallback;
  /**
   * False until the window first says otherwise. The last answer stays, also from one drag to the
   * next.
   */
  private isAccepted_ = false;
  private isRegistered_ = false;

  constructor(
    private readonly monitor_: EventMonitor,
    private readonly windowHandle_: () => string,
  ) {}

  start(dragId: string, picture: string, width: number, height: number): void {
    // Registered once, before the first drag starts. The arrows read the fields when the monitor
    // calls them, so a callback that is set or replaced later works without another registration.
    if (!this.isRegistered_) {
      this.monitor_.registerDragCallback?.(
        (address) => this.dropped_(address),
        (x, y) => this.move_?.(x, y),
        (x, y) => this.end_?.(x, y),
        () => this.isAccepted_,
      );
      this.isRegistered_ = true;
    }
    this.monitor_.startDrag?.(this.windowHandle_(), dragId, picture, width, height);
  }

  end(): void {}

  onTargetPath(callback: TargetPathCallback): void {
    this.targetPath_ = callback;
  }

  onMove(callback: PointCallback): void {
    this.move_ = callback;
  }

  onEnd(callback: PointCallback): void {
    this.end_ = callback;
  }

  accept(isAccepted: boolean): void {
    this.isAccepted_ = isAccepted;
  }

  private dropped_(address: string): void {
    const path = decodeURIComponent(address);
    const end = path.lastIndexOf('/');
    this.targetPath_?.(path.slice(end + 1), path.slice(0, end).replace(/^file:\/\//, ''));
  }
}
