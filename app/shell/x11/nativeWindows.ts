import type { Display } from '../api';
import { words, XConnection, type XEvent } from './connection';
import { NativeWindow } from './nativeWindow';

const createNotify = 16;
const propertyNotify = 28;
const propertyChange = 1 << 22;
const structureNotify = 1 << 17;
const substructureNotify = 1 << 19;
const changeAttributes = 2;
const eventMask = 1 << 11;
const windowTakesAtMost = 10_000;

/** The browser's windows as the window system knows them. */
export class NativeWindows {
  private readonly candidates = new Set<number>();
  private readonly windows = new Map<number, NativeWindow>();
  /** Only this process's windows are looked at. */
  browserProcess = 0;
  private awaited?: (window: NativeWindow | undefined) => void;

  private constructor(private readonly x: XConnection) {
    x.onEvent = (event) => void this.receive(event);
    this.listen(x.screen.root, substructureNotify);
  }

  /** Answers nothing where no such window system runs. */
  static async open(display: string | undefined): Promise<NativeWindows | undefined> {
    const x = display ? await XConnection.open(display) : undefined;
    return x && new NativeWindows(x);
  }

  /** The next window that the browser creates; nothing when none comes. */
  next(): Promise<NativeWindow | undefined> {
    return new Promise((resolve) => {
      const timer = setTimeout(() => finish(undefined), windowTakesAtMost);
      timer.unref();
      const finish = (window: NativeWindow | undefined): void => {
        clearTimeout(timer);
        this.awaited = undefined;
        resolve(window);
      };
      this.awaited = finish;
    });
  }

  /** The primary screen, and the part of it that panels leave free. */
  async display(): Promise<Display> {
    const { root, width, height } = this.x.screen;
    const bounds = { x: 0, y: 0, width, height };
    const free = await this.property(root, '_NET_WORKAREA');
    if (!free || free.length < 16) return { bounds, workArea: bounds, scaleFactor: 1 };
    const [x, y, freeWidth, freeHeight] = [0, 4, 8, 12].map((at) => free.readInt32LE(at));
    const workArea = { x: x!, y: y!, width: freeWidth!, height: freeHeight! };
    return { bounds, workArea, scaleFactor: 1 };
  }

  close(): void {
    this.x.close();
  }

  private async receive(event: XEvent): Promise<void> {
    const kind = event.readUInt8(0) & 0x7f;
    if (kind === createNotify) {
      const window = event.readUInt32LE(8);
      const isMenu = event.readUInt8(22) !== 0;
      if (isMenu || event.readUInt32LE(4) !== this.x.screen.root) return;
      this.candidates.add(window);
      this.listen(window, propertyChange | structureNotify);
      await this.consider(window);
    } else if (kind === propertyNotify && this.candidates.has(event.readUInt32LE(4))) {
      await this.consider(event.readUInt32LE(4));
    } else {
      this.windows.get(event.readUInt32LE(4))?.receive(kind, event);
    }
  }

  /** The browser names a role for its real windows only. */
  private async consider(window: number): Promise<void> {
    const [role, owner] = await Promise.all([
      this.property(window, 'WM_WINDOW_ROLE'),
      this.property(window, '_NET_WM_PID'),
    ]);
    if (!role?.length || !owner?.length || !this.candidates.delete(window)) return;
    if (owner.readUInt32LE(0) !== this.browserProcess) return;
    const native = new NativeWindow(this.x, window, () => this.windows.delete(window));
    this.windows.set(window, native);
    this.awaited?.(native);
  }

  private listen(window: number, mask: number): void {
    this.x.send(changeAttributes, 0, words(window, eventMask, mask));
  }

  private async property(window: number, name: string): Promise<Buffer | undefined> {
    const reply = await this.x.ask(20, 0, words(window, await this.x.atom(name), 0, 0, 64));
    return reply?.subarray(32, 32 + reply.readUInt32LE(16) * (reply.readUInt8(1) / 8));
  }
}
