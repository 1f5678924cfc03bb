import type { Display } from '../api';
import { words, XConnection, type XEvent } from '@base/x11/connection';
import { readDisplay } from './display';
import { NativeWindow, type ProgramIdentity } from './nativeWindow';
import { readScale } from './scale';
import { readWindowIcon } from './windowIcon';

const CREATE_NOTIFY = 16;
const MAP_NOTIFY = 19;
const PROPERTY_NOTIFY = 28;
const PROPERTY_CHANGE = 1 << 22;
const STRUCTURE_NOTIFY = 1 << 17;
const SUBSTRUCTURE_NOTIFY = 1 << 19;
const CHANGE_ATTRIBUTES = 2;
const UNMAP_WINDOW = 10;
const OVERRIDE_REDIRECT = 1 << 9;
const EVENT_MASK = 1 << 11;
/** A busy machine needs long; a window that was given up would keep the frame of the browser. */
const WINDOW_TAKES_AT_MOST = 60_000;
const BROWSER_HEARS_OF_KEYBOARD_WITHIN = 300;

/** The browser's windows as the window system knows them. */
export class NativeWindows {
  private readonly candidates = new Set<number>();
  private readonly windows = new Map<number, NativeWindow>();
  /** Only this process's windows are looked at. */
  browserProcess = 0;
  private awaited?: (window: NativeWindow | undefined) => void;
  private displayChanged: () => void = () => {};
  private activated?: NodeJS.Timeout;

  private constructor(
    private readonly x: XConnection,
    private readonly identity: ProgramIdentity,
    readonly scaleFactor: number,
  ) {
    x.onEvent = (event) => void this.receive(event);
    this.listen(x.screen.root, SUBSTRUCTURE_NOTIFY | PROPERTY_CHANGE);
  }

  /** Answers nothing where no such window system runs. */
  static async open(
    display: string | undefined,
    program: { name: string; icon: string },
  ): Promise<NativeWindows | undefined> {
    const x = display ? await XConnection.open(display) : undefined;
    if (!x) return undefined;
    const [icon, scaleFactor] = await Promise.all([readWindowIcon(program.icon), readScale(x)]);
    const native = new NativeWindows(x, { name: program.name, icon }, scaleFactor);
    // The answers tell that the display has begun to report, too: the first window has to be caught before it is shown.
    await Promise.all([x.atom('WM_WINDOW_ROLE'), x.atom('_NET_WM_PID')]);
    return native;
  }

  /** The next window that the browser creates; nothing when none comes. */
  next(): Promise<NativeWindow | undefined> {
    return new Promise((resolve) => {
      const timer = setTimeout(() => finish(undefined), WINDOW_TAKES_AT_MOST);
      timer.unref();
      const finish = (window: NativeWindow | undefined): void => {
        clearTimeout(timer);
        if (this.awaited === finish) this.awaited = undefined;
        resolve(window);
      };
      this.awaited = finish;
    });
  }

  /** Hands over what the display is like now, and again whenever panels or monitors change. */
  async followDisplay(found: (display: Display) => void): Promise<void> {
    this.displayChanged = () => void readDisplay(this.x, this.scaleFactor).then(found);
    found(await readDisplay(this.x, this.scaleFactor));
  }

  get ids(): number[] {
    return [...this.windows.keys()];
  }

  close(): void {
    this.x.close();
  }

  private async receive(event: XEvent): Promise<void> {
    const kind = event.readUInt8(0) & 0x7f;
    if (kind === CREATE_NOTIFY) {
      const window = event.readUInt32LE(8);
      const isMenu = event.readUInt8(22) !== 0;
      if (isMenu || event.readUInt32LE(4) !== this.x.screen.root) return;
      this.candidates.add(window);
      if (this.awaited && this.isBrowsers(window)) {
        // Nobody may see it yet, and once its properties are read the window manager may have shown it.
        this.x.send(CHANGE_ATTRIBUTES, 0, words(window, OVERRIDE_REDIRECT, 1));
      }
      this.listen(window, PROPERTY_CHANGE | STRUCTURE_NOTIFY);
      await this.consider(window);
    } else if (kind === MAP_NOTIFY && event.readUInt32LE(4) === this.x.screen.root) {
      const isUnmanaged = event.readUInt8(12) !== 0;
      if (isUnmanaged) await this.hideBrowserHint(event.readUInt32LE(8));
    } else if (kind === PROPERTY_NOTIFY && this.candidates.has(event.readUInt32LE(4))) {
      await this.consider(event.readUInt32LE(4));
    } else if (kind === PROPERTY_NOTIFY && event.readUInt32LE(4) === this.x.screen.root) {
      const property = event.readUInt32LE(8);
      if (property === (await this.x.atom('_NET_WORKAREA'))) this.displayChanged();
      if (property === (await this.x.atom('_NET_ACTIVE_WINDOW'))) await this.activeWindowChanged();
    } else {
      this.windows.get(event.readUInt32LE(4))?.receive(kind, event);
    }
  }

  private async activeWindowChanged(): Promise<void> {
    clearTimeout(this.activated);
    const active = await this.property(this.x.screen.root, '_NET_ACTIVE_WINDOW');
    const window = active?.length ? this.windows.get(active.readUInt32LE(0)) : undefined;
    clearTimeout(this.activated);
    if (!window) return;
    this.activated = setTimeout(() => window.onActivated(), BROWSER_HEARS_OF_KEYBOARD_WITHIN);
    this.activated.unref();
  }

  /** The browser names a role for its real windows only. Windows of other programs are let go of. */
  private async consider(window: number): Promise<void> {
    const [role, owner] = await Promise.all([
      this.property(window, 'WM_WINDOW_ROLE'),
      this.property(window, '_NET_WM_PID'),
    ]);
    if (!owner?.length) return;
    const isOurs = owner.readUInt32LE(0) === this.browserProcess;
    if ((isOurs && !role?.length) || !this.candidates.delete(window)) return;
    if (!isOurs) return this.listen(window, 0);
    const native = new NativeWindow(this.x, window, this.identity, () =>
      this.windows.delete(window),
    );
    this.windows.set(window, native);
    this.awaited?.(native);
  }

  /** Its id alone tells, once another window of the browser is known. */
  private isBrowsers(window: number): boolean {
    const [known = 0] = this.windows.keys();
    return ((known ^ window) & ~this.x.screen.ownBits) === 0;
  }

  /** In full screen the browser would name the page's address and the way out, in its own language. */
  private async hideBrowserHint(window: number): Promise<void> {
    const [owner, type, hint] = await Promise.all([
      this.property(window, '_NET_WM_PID'),
      this.property(window, '_NET_WM_WINDOW_TYPE'),
      this.x.atom('_NET_WM_WINDOW_TYPE_NOTIFICATION'),
    ]);
    if (owner?.equals(words(this.browserProcess)) && type?.equals(words(hint))) {
      this.x.send(UNMAP_WINDOW, 0, words(window));
    }
  }

  private listen(window: number, mask: number): void {
    this.x.send(CHANGE_ATTRIBUTES, 0, words(window, EVENT_MASK, mask));
  }

  private async property(window: number, name: string): Promise<Buffer | undefined> {
    return this.x.read(window, await this.x.atom(name));
  }
}
