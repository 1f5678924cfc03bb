/*
 * Joins a browser page to a window that the program can handle. Calls about size, state and
 * visibility go to `place`, messages for the page go over `road`, and what the page reports comes
 * back as notes through `take`, which turns them into events or calls on the surroundings. Both
 * ways of closing, by the program and by the browser, meet in `pageClosed`, which sets
 * `isDestroyed` and so runs its steps once.
 */
import type { Rectangle, ShellWindow, WindowOptions } from '../api';
import { pressedKeys } from '../menus';
import type { PageNote } from '../page/desktop';
import { PageRoad } from './pageRoad';
import { WindowPage, type WindowSurroundings } from './windowPage';
import { WindowPlace } from './windowPlace';

let lastId = 0;

/** What a window is to the program: it can be moved, shown, hidden and closed, and says what its user does. */
export class ChromiumWindow extends WindowPage implements ShellWindow {
  private readonly holds = new Set<symbol>();
  readonly id = ++lastId;
  readonly name: string;
  protected readonly place: WindowPlace;
  protected readonly road: PageRoad;
  private focused = false;
  private menuChoice: (choice: number) => void = () => {};

  constructor(options: WindowOptions, surroundings: WindowSurroundings) {
    super(options, surroundings);
    this.name = options.name ?? `window ${this.id}`;
    const { browser, system } = surroundings;
    // The place may still answer questions to the browser after the window has gone, so its late
    // events are dropped here.
    this.place = new WindowPlace(options, system, browser, (event) => {
      if (!this.isDestroyed) this.emit(event);
    });
    this.road = new PageRoad({
      roots: options.remote ? surroundings.roots : undefined,
      ask: (channel, args) => surroundings.ask(this, channel, args),
      note: (note) => this.take(note),
      failed: (error) => surroundings.log(`a note of "${this.name}" failed: ${String(error)}`),
      evaluate: (expression) => this.run(expression),
    });
  }

  show(): void {
    if (this.options.hidden || this.isDestroyed) return;
    this.place.show();
  }

  hide(): void {
    this.place.hide();
  }

  focus(): void {
    this.show();
    this.page?.session.post('Page.bringToFront');
    void this.place.native?.activate();
  }

  close(): void {
    if (!this.isDestroyed && !this.emitPreventable('close')) this.destroy();
  }

  destroy(): void {
    if (this.isDestroyed) return;
    // The page may still be opening. Its promise is kept so that the browser closes the page as
    // soon as there is one; if opening fails, nothing is left to close.
    const { opening } = this;
    // Takes the window off the screen at once, without waiting for the browser.
    this.place.native?.hide();
    void opening
      ?.then(async ({ targetId }) => (await this.surroundings.browser()).closePage(targetId))
      .catch(() => {});
    this.pageClosed();
  }

  minimize(): void {
    this.place.setState('minimized');
  }

  maximize(): void {
    this.place.setState('maximized');
  }

  unmaximize(): void {
    // Without the check, a minimised or full-screen window would change to normal as well.
    if (this.place.state === 'maximized') this.place.setState('normal');
  }

  restore(): void {
    this.place.setState('normal');
  }

  setFullScreen(full: boolean): void {
    // Leaving full screen sets "normal", so a call with `false` on a maximised window must do
    // nothing, or it would lose its size.
    if (full !== this.isFullScreen()) this.place.setState(full ? 'fullscreen' : 'normal');
  }

  isVisible(): boolean {
    return this.place.isVisible && !this.isDestroyed;
  }

  isFocused(): boolean {
    return this.focused && this.isVisible();
  }

  isMinimized(): boolean {
    // Where there is no native window, hiding sets the state "minimized" too. Such a window is
    // hidden, not minimised, hence the look at `isVisible`.
    return this.place.isVisible && this.place.state === 'minimized';
  }

  isMaximized(): boolean {
    return this.place.state === 'maximized';
  }

  isFullScreen(): boolean {
    return this.place.state === 'fullscreen';
  }

  getBounds(): Rectangle {
    // A copy, since the place may hand out the very object it keeps.
    return { ...this.place.bounds };
  }

  setBounds(bounds: Partial<Rectangle>): void {
    this.place.setBounds(bounds);
  }

  /**
   * Several callers can hold the input at once, and the page ignores it until the last has let go.
   * With two holds, the first release leaves one and the second none. Calling the same release
   * twice changes nothing, as its symbol is already gone from the set.
   */
  holdInput(): () => void {
    const hold = Symbol();
    const tell = () =>
      this.page?.session.post('Input.setIgnoreInputEvents', { ignore: this.holds.size > 0 });
    this.holds.add(hold);
    tell();
    return () => {
      if (this.holds.delete(hold)) tell();
    };
  }

  openDevTools(): void {
    void this.withPage(async ({ targetId }) => {
      await (await this.surroundings.browser()).session.send('Target.openDevTools', { targetId });
      // Told only after the browser has answered the request.
      this.emit('devtools-opened');
    });
  }

  closeDevTools(): void {
    void this.surroundings.browser().then((browser) => browser.closeDevTools());
  }

  send(channel: string, ...args: unknown[]): void {
    if (!this.isDestroyed) this.road.deliver({ kind: 'message', channel, args });
  }

  setWindowOpenHandler(handler: (address: string, frameName: string) => void): void {
    this.openHandler = handler;
  }

  getNativeHandle(): string {
    return String(this.place.native?.id ?? '');
  }

  /** Shows an overlay made by one of the page functions and hands over what the user chose. */
  chooseInPage(script: string, chosen: (choice: number) => void): void {
    this.menuChoice = chosen;
    void this.evaluate(script).catch(() => {});
  }

  acceleratorsChanged(): void {
    // The order matters: `pressAccelerator` finds a key by its index in this list.
    const keys = JSON.stringify(this.accelerators());
    const expression = `globalThis.__desktop?.setAccelerators(${keys})`;
    this.run(expression);
  }

  /** The browser has closed the page, or is about to. */
  pageClosed(): void {
    if (this.isDestroyed) return;
    // Set before anybody is told, so that a listener which calls `close`, `destroy` or `send` on
    // this window has no effect.
    this.isDestroyed = true;
    this.road.end();
    this.surroundings.closed(this);
    this.emit('closed');
  }

  displayChanged(): void {
    this.place.displayChanged();
  }

  get isHiddenPage(): boolean {
    return this.options.hidden ?? false;
  }

  hasPage(targetId: string): boolean {
    return this.page?.targetId === targetId;
  }

  /** The window's own keys, then those of the application menu. */
  protected accelerators(): string[] {
    const own = Object.keys(this.options.keys ?? {}).map((keys) => pressedKeys(keys));
    return [...own, ...this.surroundings.accelerators()];
  }

  /**
   * The index counts through the window's own keys first, in the order of `accelerators()`. With
   * two own keys, 1 is the second of them and 4 becomes 4 - 2 = 2 for the application menu.
   */
  private pressAccelerator(index: number): void {
    const own = Object.values(this.options.keys ?? {});
    if (index < own.length) own[index]?.();
    else this.surroundings.pressAccelerator(index - own.length);
  }

  protected chooseFiles(multiple: boolean): Promise<string[]> {
    return this.surroundings.chooseFiles(this, multiple);
  }

  protected take(note: PageNote): void {
    switch (note.kind) {
      case 'send':
        // Notes of web pages are parsed from JSON without a check of their shape, so a message
        // with other types is dropped.
        if (typeof note.channel !== 'string' || !Array.isArray(note.args)) return;
        return this.surroundings.message(this, note.channel, note.args);
      case 'files':
        return void this.findFiles();
      case 'window':
        return this.windowChanged(note.event);
      case 'bounds': {
        // Just these four go on, as the note has a `kind` besides.
        const { x, y, width, height } = note;
        return this.setBounds({ x, y, width, height });
      }
      case 'close':
        // Goes through `close`, not `destroy`, so listeners can still prevent it.
        return this.close();
      case 'leave':
        // Listeners are told where the page wants to go; what they answer is not used here.
        return void this.emitPreventable('will-navigate', String(note.address), String(note.from));
      case 'open':
        return this.openHandler(String(note.address), String(note.frameName));
      case 'context-menu': {
        const { x, y, isEditable, selectionText } = note;
        this.surroundings.contextMenu(this, { x, y, isEditable, selectionText });
        return this.emit('context-menu', { x, y, isEditable, selectionText });
      }
      case 'accelerator':
        return this.pressAccelerator(note.index);
      case 'menu':
        return this.menuChoice(note.choice);
    }
  }

  private windowChanged(event: 'focus' | 'blur' | 'resize'): void {
    // The note brings no size. The place asks the browser for it and emits the events itself.
    if (event === 'resize') return this.place.changedOutside();
    // Changed before the event, so that a listener asking `isFocused()` gets the new answer.
    this.focused = event === 'focus';
    this.emit(event);
  }
}
