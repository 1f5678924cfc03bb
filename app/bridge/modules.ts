/** What a page gets beside the bridge, by `remoteRequire`: the members of each module that it may count on. */
import type { BridgeListener, WhenIn } from './index';
import type { PreviewRequest } from './records';

export interface RemoteModules extends UtilityModules {
  desktop: DesktopModule;
}

/** Those that live in the main process. */
export interface UtilityModules {
  fs: FileSystemModule;
  'fs-extra': FileSystemModule & {
    mkdirs(folder: string): Promise<unknown>;
    mkdirsSync(folder: string): unknown;
    remove(place: string): Promise<void>;
    removeSync(place: string): void;
  };
  path: {
    readonly sep: string;
    join(...parts: string[]): string;
    dirname(path: string): string;
    basename(path: string, ending?: string): string;
    extname(path: string): string;
  };
  os: { homedir(): string; tmpdir(): string; release(): string; arch(): string };
  chokidar: { watch(paths: string | string[]): FileWatcher };
  exifr: {
    parse(path: string, options?: boolean | object): Promise<Record<string, unknown> | undefined>;
    /** `source`: a local path or an address. */
    rotation(source: string): Promise<{ deg: number } | undefined>;
  };
  log: Record<'trace' | 'info' | 'warn' | 'error', (...parts: unknown[]) => void>;
  shell: SystemModule;
  net: WebRequestClient;
}

export interface DesktopModule {
  on(channel: string, listener: BridgeListener): void;
  off(channel: string, listener: BridgeListener): void;
  send(channel: string, ...args: unknown[]): void;
  /** Blocks the page. Only the window that a channel is meant for gets an answer. */
  sendSync<Channel extends keyof SynchronousAnswers>(
    channel: Channel,
  ): SynchronousAnswers[Channel] | undefined;
  /** Where dropped or chosen files and folders lie; an empty text for one that the page made itself. */
  filePaths(files: readonly File[]): Promise<string[]>;
  /** The file that drags to other programs carry. */
  lentFile(): File | undefined;
  readonly remote: { get(name: 'ShellNotifier'): ShellNotifierBridge };
  readonly shell: SystemModule;
}

export type SynchronousAnswers = {
  [Name in keyof PreviewRequest as `zv:preview:${Name}`]-?: PreviewRequest[Name];
};

/** Drags of cloud items out to the file manager. */
export interface ShellNotifierBridge {
  /** `picture`: a PNG in Base64, for systems that draw the drag themselves. */
  NotifyChangeStart(dragId: string, picture?: string, width?: number, height?: number): void;
  NotifyChangeEnd(dragId: string): void;
  NotifyChangeTargetPath(callback: WhenIn<(name: string, folder: string) => void>): void;
  NotifyDragMoveCallback(callback: (x: number, y: number) => void): void;
  NotifyDragEndCallback(callback: (x: number, y: number) => void): void;
  NotifyDragAcceptCallback(isAccepted: boolean): void;
}

/** Web requests that the main process makes for a window: through the user's proxy, with any header. */
export interface WebRequestClient {
  /** Resolves whatever the status is; rejects when no whole answer of at most 1 MiB came. */
  request(request: WebRequest): Promise<{ status: number; body: string }>;
}

export interface WebRequest {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  body?: string;
}

export interface SystemModule {
  openExternal(address: string): Promise<unknown>;
  openPath(place: string): Promise<unknown>;
  showItemInFolder(place: string): void;
}

/** Every call blocks the page, and throws where the path can't be read. */
export interface FileSystemModule {
  existsSync(path: string): boolean;
  statSync(path: string): FileStatus;
  lstatSync(path: string): FileStatus;
  writeFileSync(path: string, text: string): void;
}

export interface FileStatus {
  readonly size: number;
  readonly mtimeMs: number;
  isDirectory(): boolean;
  isFile(): boolean;
}

export interface FileWatcher {
  on(event: 'add' | 'change' | 'unlink', listener: (path: string) => void): unknown;
  close(): Promise<void>;
}
