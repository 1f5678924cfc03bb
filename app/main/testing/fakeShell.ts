/*
 * Plays the desktop for tests: application, windows, dialogs, menus and tray are objects in memory
 * that record what they are asked. The code under test gets the fake through `shell`, and the test
 * then reads lists such as `steps`, `boxes` or `sent`. In the other direction, `raise`, `send`,
 * `ask` and `navigate` play events and messages from outside, while plain fields such as
 * `headless` or `answerBox` set how the desktop behaves. They are read at the time of use, so a
 * test can change them midway.
 */
import type {
  ApplicationEvents,
  MenuItem,
  MessageBoxAnswer,
  MessageBoxOptions,
  PreventableEvent,
  Rectangle,
  Shell,
  ShellWindow,
  WindowEvents,
  WindowOptions,
} from '@shell';
import { Emitter } from '@shell/emitter';
import { MessageChannels } from '@shell/messages';

/** A desktop without a screen: remembers what it was asked for, and tests play the user. */
export class FakeShell {
  readonly application = new FakeApplication();
  readonly messages = new MessageChannels();
  readonly opened: FakeWindow[] = [];
  readonly boxes: MessageBoxOptions[] = [];
  readonly errorBoxes: { title: string; text: string }[] = [];
  readonly openedAddresses: string[] = [];
  /** Menus by where they are: the application's, the tray's, and the last one that popped up. */
  readonly shownMenus: { application: MenuItem[]; tray: MenuItem[]; popups: MenuItem[][] } = {
    application: [],
    tray: [],
    popups: [],
  };
  headless = false;
  /** Nobody answers an error box: it goes by itself, if at all. */
  leavesErrors = false;
  trayIsThere = false;
  trayIsShown = true;
  workArea: Rectangle = { x: 0, y: 0, width: 1920, height: 1040 };
  answerBox: (options: MessageBoxOptions) => Partial<MessageBoxAnswer> = () => ({});

  readonly dialogs = {
    bringForward: () => {},
    showMessageBox: async (options: MessageBoxOptions) => {
      this.boxes.push(options);
      // The test's answer is spread last and wins over the defaults: `{ response: 1 }` becomes
      // response 1 with the checkbox unchecked.
      return { response: 0, checkboxChecked: false, ...this.answerBox(options) };
    },
    showErrorBox: async (title: string, text: string, settled?: Promise<unknown>) => {
      this.errorBoxes.push({ title, text });
      // Without `settled` there is nothing to wait for, and the box goes at once even with
      // `leavesErrors`.
      if (this.leavesErrors) await settled;
    },
  };

  readonly menus = {
    // Keeps the very array that the returned menu works on, so a later `setEnabled` shows up in
    // `shownMenus`.
    setApplicationMenu: (items: MenuItem[]) => menuOf((this.shownMenus.application = items)),
    popup: (items: MenuItem[]) => void this.shownMenus.popups.push(items),
  };

  readonly system = {
    primaryDisplay: () => ({ bounds: this.workArea, workArea: this.workArea, scaleFactor: 1 }),
    openExternal: async (address: string) => void this.openedAddresses.push(address),
  };

  /** The fake as the code under test sees it. */
  get shell(): Shell {
    // The cast switches off the compiler's check: a member of `Shell` that the fake lacks is
    // `undefined` at run time.
    return this as unknown as Shell;
  }

  createWindow(options: WindowOptions): FakeWindow {
    const window = new FakeWindow(options);
    this.opened.push(window);
    return window;
  }

  createTray(_icon: string, _tooltip: string, items: MenuItem[]) {
    this.trayIsThere = true;
    this.shownMenus.tray = items;
    // Inside the getter below, `this` is the tray object. The arrow function keeps hold of the
    // shell, so a test can change `trayIsShown` after the tray was made.
    const isShown = () => this.trayIsShown;
    return {
      menu: menuOf(items),
      get isShown() {
        return isShown();
      },
      onClick: () => () => {},
      destroy: () => (this.trayIsThere = false),
    };
  }

  /** The page of the window sends a message. */
  send(window: FakeWindow, channel: string, ...args: unknown[]): void {
    this.messages.receive(window as unknown as ShellWindow, channel, args);
  }

  ask(window: FakeWindow, channel: string): unknown {
    return this.messages.ask(window as unknown as ShellWindow, channel, []);
  }
}

export class FakeApplication extends Emitter<ApplicationEvents> {
  /** What the way out looked like, step by step. */
  readonly steps: string[] = [];
  canShow = true;
  /**
   * A test can put a pending or rejected promise here to play a browser that is slow or fails.
   */
  browserStart = Promise.resolve();

  whenReady(): Promise<void> {
    return this.browserStart;
  }

  raise(name: keyof ApplicationEvents): boolean {
    return this.emitPreventable(name);
  }

  releaseSingleInstanceLock(): void {
    this.steps.push('release lock');
  }

  relaunch(options?: { args?: string[] }): void {
    // Without arguments the trailing space is trimmed and the step reads "relaunch"; with `['--a',
    // '--b']` it reads "relaunch --a --b".
    this.steps.push(`relaunch ${options?.args?.join(' ') ?? ''}`.trim());
  }

  quit(): void {
    this.steps.push('quit');
  }

  /**
   * Notes the step and returns, so code after an exit goes on running in a test, and its steps are
   * recorded as well.
   */
  exit(code = 0): void {
    this.steps.push(`exit ${code}`);
  }
}

export class FakeWindow extends Emitter<WindowEvents> {
  readonly sent: unknown[][] = [];
  /**
   * Paths of own pages and addresses of the web share this list, in the order they were loaded.
   */
  readonly loaded: string[] = [];
  isDestroyed = false;
  /** By the user, in a page of the web. */
  isPressed = false;
  visible: boolean;
  minimized = false;
  maximized = false;
  bounds: Rectangle;
  openHandler: (address: string, frameName: string) => void = () => {};

  constructor(readonly options: WindowOptions) {
    super();
    // A window counts as shown unless `show` is exactly `false`; leaving the option out shows it.
    this.visible = options.show !== false;
    const { x = 0, y = 0, width = 800, height = 600 } = options;
    this.bounds = { x, y, width, height };
  }

  get name(): string {
    return this.options.name ?? '';
  }

  /**
   * The conditional type takes the arguments from the event's listener, so a test that raises an
   * event with the wrong ones doesn't compile.
   */
  raise<Name extends keyof WindowEvents>(
    name: Name,
    ...args: WindowEvents[Name] extends (...args: infer Args) => void ? Args : never
  ): void {
    this.emit(name, ...args);
  }

  /** The page tries to leave for another address. Answers whether it was kept. */
  navigate(address: string, from = ''): boolean {
    let isKept = false;
    // The event's one method flips `isKept`, which is read right after `raise` returns; a listener
    // that prevents the default later comes too late.
    const event: PreventableEvent = { preventDefault: () => (isKept = true) };
    this.raise('will-navigate', event, address, from);
    return isKept;
  }

  async loadPage(path: string): Promise<void> {
    this.loaded.push(path);
  }

  async loadAddress(address: string): Promise<void> {
    this.loaded.push(address);
  }

  send(channel: string, ...args: unknown[]): void {
    this.sent.push([channel, ...args]);
  }

  show(): void {
    this.visible = true;
  }

  hide(): void {
    this.visible = false;
  }

  isVisible(): boolean {
    return this.visible;
  }

  focus(): void {}

  restore(): void {
    this.minimized = false;
  }

  minimize(): void {
    this.minimized = true;
  }

  maximize(): void {
    this.maximized = true;
  }

  unmaximize(): void {
    this.maximized = false;
  }

  isMaximized(): boolean {
    return this.maximized;
  }

  isFullScreen(): boolean {
    return false;
  }

  isMinimized(): boolean {
    return this.minimized;
  }

  isFocused(): boolean {
    // Follows visibility alone, so several shown windows all count as focused, and `focus` changes
    // nothing.
    return this.visible;
  }

  close(): void {
    // A listener that prevents the close keeps the window. Otherwise `destroy` raises "closed";
    // calling `destroy` directly skips the question.
    if (!this.emitPreventable('close')) this.destroy();
  }

  destroy(): void {
    if (this.isDestroyed) return;
    // Set before the event is raised, so a "closed" listener that calls `destroy` again returns at
    // the check above and the event isn't repeated.
    this.isDestroyed = true;
    this.raise('closed');
  }

  getBounds(): Rectangle {
    return this.bounds;
  }

  setBounds(bounds: Partial<Rectangle>): void {
    // Sides that aren't given keep their value: 800 by 600 with `{ width: 1000 }` becomes 1000 by
    // 600 at the same place.
    this.bounds = { ...this.bounds, ...bounds };
  }

  getNativeHandle(): string {
    return '';
  }

  setWindowOpenHandler(handler: (address: string, frameName: string) => void): void {
    this.openHandler = handler;
  }

  takePress(): boolean {
    const { isPressed } = this;
    // Taking the press uses it up: a second call gives `false` until a test sets the field again.
    this.isPressed = false;
    return isPressed;
  }

  async evaluate(): Promise<void> {}

  openDevTools(): void {}

  closeDevTools(): void {}
}

function menuOf(items: MenuItem[]) {
  // Lists each item before those of its submenu, at any depth: A with a submenu of B and C,
  // followed by D, gives A, B, C, D.
  const all = (list: MenuItem[]): MenuItem[] =>
    list.flatMap((item) => [item, ...all(item.submenu ?? [])]);
  return {
    items,
    setEnabled: (id: string, enabled: boolean) => {
      // Changes the items themselves, each one with that id; an unknown id changes nothing.
      for (const item of all(items)) if (item.id === id) item.enabled = enabled;
    },
  };
}
