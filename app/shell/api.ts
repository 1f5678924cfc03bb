/**
 * The desktop shell: everything a program needs to live on a desktop, free of any word of what the
 * program does. Another shell takes this one's place by implementing `Shell`.
 *
 * Events: `on` answers a disposer that removes the listener again.
 */

import type { Proxy } from '@base/http';

export type Disposer = () => void;

export interface Events<Map extends object> {
  on<Name extends keyof Map>(name: Name, listener: Map[Name]): Disposer;
  once<Name extends keyof Map>(name: Name, listener: Map[Name]): Disposer;
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** An event whose default handling the listener may prevent. */
export interface PreventableEvent {
  preventDefault(): void;
}

export type PathName = 'home' | 'appData' | 'temp' | 'downloads' | 'desktop' | 'documents';

export interface ApplicationEvents {
  /** A later start of the program handed over its arguments (its executable first) and folder. */
  'second-instance': (argv: string[], workingFolder: string) => void;
  /** A later start leads to another service, and waits for this program's end unless the user stays. */
  'other-service': (stay: () => void) => void;
  /** The system asks to open an address of a registered scheme. */
  'open-url': (event: PreventableEvent, address: string) => void;
  /** The user activated the program, for example in the dock. */
  activate: () => void;
  'window-all-closed': () => void;
  /** A page's process has died; the page is loaded anew. */
  'page-crashed': () => void;
  /**
   * The browser has died, but the desktop goes on. The program quits; a listener may have it start
   * again by `relaunch`.
   */
  'browser-crashed': () => void;
  /** Before a quit; preventing it keeps the program running. */
  'before-quit': (event: PreventableEvent) => void;
  /** The program is about to end; the windows are closed. */
  'will-quit': () => void;
}

export interface Application extends Events<ApplicationEvents> {
  readonly name: string;
  readonly version: string;
  readonly argv: readonly string[];
  /** False once the browser is gone: nothing appears any more, and nobody answers a question. */
  readonly canShow: boolean;
  /** Resolves once windows can be opened. */
  whenReady(): Promise<void>;
  getPath(name: PathName): string;
  setPath(name: PathName, path: string): void;
  /** Answers false when another instance holds the lock; that one then gets our arguments. */
  requestSingleInstanceLock(): Promise<boolean>;
  releaseSingleInstanceLock(): void;
  /** Raises "before-quit", closes the windows, raises "will-quit" and ends the process. */
  quit(): void;
  /** Ends at once, without "before-quit"; "will-quit" is still raised. */
  exit(code?: number): void;
  /**
   * Starts the program again when this process has ended. `args` replace the arguments after the
   * executable and the script, `program` replaces these two.
   */
  relaunch(options?: { args?: string[]; program?: string }): void;
  setAsDefaultProtocolClient(scheme: string): boolean;
  /** Brings the program to the front where the system knows such a thing. */
  focus(): void;
}

export interface WindowOptions {
  /** Name under which the window is known in logs and tests. */
  name?: string;
  /** Sizes, the smallest ones too, give way to what the screen has free. */
  width?: number;
  height?: number;
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
  /** `false`: only the page is seen; elements marked `data-window-drag` move the window. */
  frame?: boolean;
  resizable?: boolean;
  maximizable?: boolean;
  skipTaskbar?: boolean;
  /** `false`: when the window appears, the keyboard stays where it is. */
  takesFocus?: boolean;
  backgroundColor?: string;
  darkTheme?: boolean;
  parent?: ShellWindow;
  modal?: boolean;
  /** Shown as soon as it exists (default), or only by `show`. */
  show?: boolean;
  /** A page that is never shown and outlives every window. */
  hidden?: boolean;
  /**
   * Classic script source that runs before the page's own scripts, after the shell's page side
   * (`desktop`, see `page/desktop.ts`). Without it the page has no road to the main process.
   */
  preload?: string;
  /** Lets the page reach the published objects (`Shell.remote`); needs `preload`. */
  remote?: boolean;
  /**
   * Keys like "Command+W" and what they do in this window. They go before the application menu's, and
   * the page never sees them; needs `preload`.
   */
  keys?: Record<string, () => void>;
  /** Name of a close button that is laid over every page of the web which the window shows. */
  closeButton?: string;
}

export interface ContextMenuParams {
  x: number;
  y: number;
  isEditable: boolean;
  selectionText: string;
}

export interface WindowEvents {
  /** The page that was there has crashed, or another one, or the same anew, has taken its place. */
  'page-gone': () => void;
  'dom-ready': () => void;
  'did-finish-load': () => void;
  'did-fail-load': (reason: string) => void;
  'ready-to-show': () => void;
  /**
   * The page asks to go to another address; preventing it keeps the page. `from` is the origin that
   * asks: that of the page which is there, or of the server which redirects.
   */
  'will-navigate': (event: PreventableEvent, address: string, from: string) => void;
  'context-menu': (params: ContextMenuParams) => void;
  'devtools-opened': () => void;
  /** The user or the page asks to close; preventing it keeps the window. */
  close: (event: PreventableEvent) => void;
  closed: () => void;
  move: () => void;
  /** Also when it is maximised, minimised or restored. */
  resize: () => void;
  focus: () => void;
  blur: () => void;
}

export interface ShellWindow extends Events<WindowEvents> {
  readonly id: number;
  readonly name: string;
  readonly isDestroyed: boolean;
  /** Loads one of the program's own pages, by its path below the pages' folder ("app/index.html#/disk"). */
  loadPage(path: string): Promise<void>;
  /** Loads an address of the web; such a page never gets the bridge. */
  loadAddress(address: string): Promise<void>;
  reload(): void;
  show(): void;
  hide(): void;
  focus(): void;
  /** Asks to close: "close" may prevent it. */
  close(): void;
  /** Closes without asking. */
  destroy(): void;
  minimize(): void;
  maximize(): void;
  unmaximize(): void;
  restore(): void;
  setFullScreen(full: boolean): void;
  isVisible(): boolean;
  isFocused(): boolean;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFullScreen(): boolean;
  getBounds(): Rectangle;
  setBounds(bounds: Partial<Rectangle>): void;
  /** The page takes no mouse and no keys until the result is called. */
  holdInput(): Disposer;
  openDevTools(): void;
  closeDevTools(): void;
  /** Sends a message to the page; dropped when the page is gone. */
  send(channel: string, ...args: unknown[]): void;
  /** Lets the page's next drag carry a file of this machine: its `desktop.lentFile()`. */
  lend(path: string): void;
  /** Runs a script in the page and answers its value. For tests and the shell's own needs. */
  evaluate<Value = unknown>(script: string): Promise<Value>;
  /**
   * Decides about every new window the page asks for (address and frame name). The page never
   * gets one; the listener may open the address elsewhere.
   */
  setWindowOpenHandler(handler: (address: string, frameName: string) => void): void;
  /**
   * Whether the user has pressed something in a page of the web that has opened nothing since: for each
   * press it may open one other page.
   */
  takePress(): boolean;
  /** Native handle of the window as the window system names it; empty without a display. */
  getNativeHandle(): string;
}

export interface MessageSender {
  readonly window: ShellWindow;
}

/** Messages from the pages. Only the client's own pages can send any. */
export interface Messages {
  on(channel: string, listener: (sender: MessageSender, ...args: unknown[]) => void): Disposer;
  /**
   * Answers synchronous questions (`desktop.sendSync`). Several may listen on a channel: the first
   * that answers something other than `undefined` decides.
   */
  answer(
    channel: string,
    responder: (sender: MessageSender, ...args: unknown[]) => unknown,
  ): Disposer;
}

/**
 * Objects that pages may use. A page reads an object with `desktop.remote.get(name)`.
 *
 * Plain records, lists and simple values are copied. Instances of classes and functions stay here
 * and the page holds a live reference. Promises settle in the page. A function that the page hands
 * over can be called any time; the call is a message, never awaited, and answers nothing.
 * A call blocks the page; `method.post(…)` makes the same call without blocking and gives a promise.
 * Members whose name begins or ends with an underscore can't be reached, unless `shareMembers`
 * lets them through.
 */
export interface Remote {
  /** `read` is called at every look-up, so a value may be published before it exists. */
  publish(name: string, read: () => unknown): Disposer;
}

export interface MessageBoxOptions {
  title?: string;
  message: string;
  detail?: string;
  buttons?: string[];
  defaultId?: number;
  cancelId?: number;
  checkboxLabel?: string;
  checkboxChecked?: boolean;
  type?: 'info' | 'warning' | 'error' | 'question';
}

export interface MessageBoxAnswer {
  response: number;
  checkboxChecked: boolean;
}

export interface OpenDialogOptions {
  title?: string;
  defaultPath?: string;
  /** What can be chosen: files or folders. */
  kind: 'file' | 'folder';
  multiple?: boolean;
}

export interface Dialogs {
  /** Shows what waits for an answer above all other windows. */
  bringForward(): void;
  /** It goes by itself when `settled` resolves, and is then answered as if it was closed. */
  showMessageBox(
    options: MessageBoxOptions,
    parent?: ShellWindow,
    settled?: Promise<unknown>,
  ): Promise<MessageBoxAnswer>;
  /** A box with one button; resolves when it was answered or `settled` has resolved. */
  showErrorBox(
    title: string,
    text: string,
    parent?: ShellWindow,
    settled?: Promise<unknown>,
  ): Promise<void>;
  showOpenDialog(
    options: OpenDialogOptions,
    parent?: ShellWindow,
  ): Promise<{ canceled: boolean; filePaths: string[] }>;
}

export interface MenuItem {
  id?: string;
  label?: string;
  type?: 'normal' | 'separator' | 'checkbox';
  role?: 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll';
  /** Like "CommandOrControl+Q" or "Alt+F4". */
  accelerator?: string;
  enabled?: boolean;
  visible?: boolean;
  checked?: boolean;
  click?: () => void;
  submenu?: MenuItem[];
}

export interface Menu {
  readonly items: readonly MenuItem[];
  setEnabled(id: string, enabled: boolean): void;
}

export interface Menus {
  /** The accelerators work in every window, also those of hidden entries. */
  setApplicationMenu(items: MenuItem[]): Menu;
  /** Opens a context menu at the pointer's place in the window. */
  popup(items: MenuItem[], window: ShellWindow, position?: { x: number; y: number }): void;
}

export interface Tray {
  readonly menu: Menu;
  /** A panel shows the icon at the moment. */
  readonly isShown: boolean;
  onClick(listener: () => void): Disposer;
  destroy(): void;
}

export interface Cookie {
  name: string;
  value: string;
  url: string;
  domain?: string;
  path?: string;
  secure?: boolean;
  httpOnly?: boolean;
  sameSite?: 'no_restriction' | 'lax' | 'strict';
  /** Seconds since 1970; absent: until the program ends. */
  expirationDate?: number;
}

/** The cookies that all windows share. */
export interface Cookies {
  set(cookie: Cookie): Promise<void>;
  get(filter: { url?: string; name?: string }): Promise<Cookie[]>;
  remove(url: string, name: string): Promise<void>;
}

/** What is asked for in place of a picture's own address. */
export interface PictureRequest {
  url: string;
  headers: Record<string, string>;
}

export interface Display {
  bounds: Rectangle;
  workArea: Rectangle;
  scaleFactor: number;
}

export interface System {
  primaryDisplay(): Display;
  /**
   * Opens an http or https address in the system's browser; anything else is refused. Other users of the
   * machine don't come to know one that `isPrivate`.
   */
  openExternal(address: string, isPrivate?: boolean): Promise<void>;
  /** Opens a file or folder with the system's default program. Answers an error text, empty when it worked. */
  openPath(path: string): Promise<string>;
  showItemInFolder(path: string): void;
  /**
   * A notice of the desktop. It stays until the user closes it, or for so many milliseconds. Resolves when the
   * desktop has it, or can't show such things.
   */
  notify(program: string, title: string, text: string, duration?: number): Promise<void>;
}

export interface Shell {
  readonly application: Application;
  readonly messages: Messages;
  readonly remote: Remote;
  readonly dialogs: Dialogs;
  readonly menus: Menus;
  readonly cookies: Cookies;
  readonly system: System;
  createWindow(options: WindowOptions): ShellWindow;
  windows(): ShellWindow[];
  /** From now on pages reach all but this machine through that proxy; without one, directly. */
  setProxy(proxy: Proxy | undefined): void;
  /**
   * From now on the program's own pages get each picture by the way that `find` names for its address; without
   * one, directly. They don't notice.
   */
  leadPictures(find: (address: string) => PictureRequest | undefined): void;
  /** While this system has no place for tray icons: a tray that shows nothing. */
  createTray(icon: string, tooltip: string, menu: MenuItem[]): Tray;
  /** There is no display: the windows can only be seen by a debugger. */
  readonly headless: boolean;
}

export interface ShellOptions {
  name: string;
  /** What its users call the program, when that is another name. */
  title?: string;
  version: string;
  /** Folder for the browser's profile, the lock and other state of the shell. */
  dataFolder: string;
  /** Folder with the program's own pages. */
  pagesFolder: string;
  /** Origin of those pages; they share the cookies of its parent domain. */
  origin: string;
  /** Opens the program from outside, for example for a link; without it, this process's command. */
  startCommand?: string[];
  /** Addresses of local services that pages may load pictures and films from. */
  localServices?: string[];
  /**
   * The service whose pages are shown. Cookies know no ports, so none that was there for another one is left
   * when the browser starts. A later start that names another raises "other-service".
   */
  cookiesOf?: string;
  /** Whether a later start that names none finds that service at another address, which is as good as another. */
  serviceMoves?: () => boolean;
  /** Opens a debugging port for tests. */
  debugPort?: number;
  /** Path of the Chromium browser; without it the usual names are looked for on PATH. */
  browser?: string;
  log?: (line: string) => void;
}
