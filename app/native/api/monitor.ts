import { EventMonitor as LinuxEventMonitor } from '../monitor';

/**
 * What the system tells and does beyond the desktop shell. A system offers only some of these:
 * callers test that the operation exists, and do nothing otherwise.
 */
export interface EventMonitor {
  registerMonitor?(activated: (type: number) => void): number;
  unregisterMonitor?(handle: number): void;
  activateApp?(): void;
  browserWindowPrepareStart?(windowHandle: string): void;
  browserWindowPrepareFinished?(windowHandle: string): void;
  /** Where the window drags by itself, each drag of cloud items carries a file: the one that was lent last. */
  lendDragFiles?(lend: (path: string) => void): void;
  notifyChangeStart?(dragId: string): void;
  notifyChangeEnd?(dragId: string): void;
  notifyChangeTargetPath?(callback: (name: string, folder: string) => void): void;
  logTrace?(callback: (text: string) => void): void;
  registerDragCallback?(
    dropped: (fileUrl: string) => void,
    moved: (x: number, y: number) => void,
    ended: (x: number, y: number) => void,
    accepts: (x: number, y: number) => boolean,
  ): void;
  startDrag?(
    windowHandle: string,
    dragId: string,
    picture: string,
    width: number,
    height: number,
  ): void;
  /** The application that the system opens the file with; empty when there is none. */
  fileDefaultApplication?(path: string): string;
  /** Whether some application opens files with such an ending. */
  hasApplicationFor?(extension: string): Promise<boolean>;
  /** Answers whether the file was opened with it. */
  openFileWithApplication?(path: string, application: string): boolean;
}

/** Nothing on systems without an event monitor. */
export function loadEventMonitor(
  platform: NodeJS.Platform = process.platform,
): EventMonitor | undefined {
  return platform === 'linux' ? new LinuxEventMonitor() : undefined;
}
