import { words, type XConnection, type XEvent } from '@base/x11/connection';
import type { Color } from '../color';

export interface NativeLook {
  frame: boolean;
  skipTaskbar: boolean;
  takesFocus?: boolean;
  modal: boolean;
  parent?: NativeWindow;
  minimum?: { width: number; height: number };
  isFixed: boolean;
  isShown: boolean;
  /** What the window shows before the browser has drawn anything. */
  background?: Color;
}

/** What taskbars show in place of the browser's icon and of a page's address. */
export interface ProgramIdentity {
  name: string;
  icon?: Buffer;
}

/** How the browser names a window whose page has no title yet. */
const addressAsTitle =
  /^(about:|data:|_text\/html|https?:|[\w.-]*localhost(_|\b)|[\w.:-]+\/\w+\/index\.html|Untitled$|$)/;
const DESTROY_NOTIFY = 17;
const UNMAP_NOTIFY = 18;
const MAP_NOTIFY = 19;
const CONFIGURE_NOTIFY = 22;
const PROPERTY_NOTIFY = 28;
const CHANGE_ATTRIBUTES = 2;
const BACK_PIXEL = 1 << 1;
const OVERRIDE_REDIRECT = 1 << 9;
const MAP_WINDOW = 8;
const UNMAP_WINDOW = 10;
const CHANGE_PROPERTY = 18;
const SEND_EVENT = 25;
/** The browser has each window activated as it appears; only one that refuses keys is passed over. */
const BROWSER_ASKS_FOR_FOCUS_WITHIN = 2000;
const substructure = (1 << 19) | (1 << 20);

/** One window of the browser: what the browser itself can't say about it to the window manager. */
export class NativeWindow {
  /** The window manager has moved, resized or changed the window. */
  onChange: () => void = () => {};
  /** The window manager has given the keyboard to the window, and the browser should know by now. */
  onActivated: () => void = () => {};
  private look?: NativeLook;

  constructor(
    private readonly x: XConnection,
    readonly id: number,
    private readonly identity: ProgramIdentity,
    private readonly ended: () => void,
  ) {}

  /** Holds from now on, also after the browser writes its own wishes again. */
  async apply(look: NativeLook): Promise<void> {
    this.look = look;
    if (look.background) this.fill(look.background);
    await Promise.all([this.showIcon(), this.replaceAddress()]);
    if (!look.frame) await this.removeFrame();
    if (look.takesFocus === false) await this.acceptKeyboard(false);
    if (look.parent) {
      const [name, type] = await this.atoms('WM_TRANSIENT_FOR', 'WINDOW');
      this.change(name, type, [look.parent.id]);
    }
    if (look.isFixed || look.minimum) await this.limitSize();
  }

  /** It is the only size for a window that only the program resizes. */
  setSmallestSize(size: { width: number; height: number }): void {
    if (!this.look) return;
    this.look.minimum = size;
    void this.limitSize();
  }

  show(): void {
    if (this.look) this.look.isShown = true;
    this.x.send(MAP_WINDOW, 0, words(this.id));
  }

  /** Takes the window away altogether: from the screen, the taskbar and the window switcher. */
  hide(): void {
    if (this.look) this.look.isShown = false;
    this.x.send(UNMAP_WINDOW, 0, words(this.id));
    const { root } = this.x.screen;
    const notice = Buffer.alloc(32);
    notice.writeUInt8(UNMAP_NOTIFY, 0);
    notice.writeUInt32LE(root, 4);
    notice.writeUInt32LE(this.id, 8);
    this.x.send(SEND_EVENT, 0, Buffer.concat([words(root, substructure), notice]));
  }

  /** For a window that nobody may see yet: the window manager doesn't even learn of it. */
  keepAway(): void {
    this.look = { frame: true, skipTaskbar: true, modal: false, isFixed: false, isShown: false };
    this.x.send(CHANGE_ATTRIBUTES, 0, words(this.id, OVERRIDE_REDIRECT, 1));
    this.x.send(UNMAP_WINDOW, 0, words(this.id));
  }

  /** Ends `keepAway`: from now on the window is like any other. */
  bringBack(): void {
    this.x.send(UNMAP_WINDOW, 0, words(this.id));
    this.x.send(CHANGE_ATTRIBUTES, 0, words(this.id, OVERRIDE_REDIRECT, 0));
    if (this.look?.isShown) this.x.send(MAP_WINDOW, 0, words(this.id));
  }

  async activate(): Promise<void> {
    await this.tellManager('_NET_ACTIVE_WINDOW', 1, 0, 0);
  }

  receive(kind: number, event: XEvent): void {
    if (kind === DESTROY_NOTIFY) this.ended();
    else if (kind === MAP_NOTIFY) void this.mapped();
    else if (kind === CONFIGURE_NOTIFY) this.onChange();
    else if (kind === PROPERTY_NOTIFY) void this.propertyChanged(event.readUInt32LE(8));
  }

  private async mapped(): Promise<void> {
    const { look } = this;
    if (!look) return;
    if (!look.isShown) return this.hide();
    if (look.takesFocus === false) {
      setTimeout(() => void this.acceptKeyboard(true), BROWSER_ASKS_FOR_FOCUS_WITHIN).unref();
    }
    if (look.skipTaskbar) await this.addState('_NET_WM_STATE_SKIP_TASKBAR');
    if (look.modal) await this.addState('_NET_WM_STATE_MODAL');
  }

  private async propertyChanged(property: number): Promise<void> {
    const [hints, sizes, state, icon, title] = await this.atoms(
      '_MOTIF_WM_HINTS',
      'WM_NORMAL_HINTS',
      '_NET_WM_STATE',
      '_NET_WM_ICON',
      '_NET_WM_NAME',
    );
    if (property === icon) await this.showIcon();
    if (property === title) await this.replaceAddress();
    if (property === hints && this.look?.frame === false) await this.removeFrame();
    if (property === sizes && (this.look?.isFixed || this.look?.minimum)) await this.limitSize();
    if (property === state) this.onChange();
  }

  private async showIcon(): Promise<void> {
    const { icon } = this.identity;
    const [property, type] = await this.atoms('_NET_WM_ICON', 'CARDINAL');
    const current = await this.x.read(this.id, property);
    if (icon && current && !current.equals(icon)) this.write(property, type, 32, icon);
  }

  private async replaceAddress(): Promise<void> {
    const [property, type] = await this.atoms('_NET_WM_NAME', 'UTF8_STRING');
    const title = (await this.x.read(this.id, property))?.toString();
    const { name } = this.identity;
    if (title === undefined || title === name || !addressAsTitle.test(title)) return;
    this.write(property, type, 8, Buffer.from(name));
  }

  private fill({ r, g, b }: Color): void {
    const pixel = (0xff << 24) | (r << 16) | (g << 8) | b;
    this.x.send(CHANGE_ATTRIBUTES, 0, words(this.id, BACK_PIXEL, pixel));
  }

  private async removeFrame(): Promise<void> {
    const [hints] = await this.atoms('_MOTIF_WM_HINTS');
    const current = await this.x.read(this.id, hints);
    if (current && current.length >= 12 && current.readUInt32LE(8) === 0) return;
    this.change(hints, hints, [2, 0, 0, 0, 0]);
  }

  /** The first word of the hints says that only the second holds. */
  private async acceptKeyboard(accepts: boolean): Promise<void> {
    const [hints] = await this.atoms('WM_HINTS');
    this.change(hints, hints, [1, Number(accepts), 0, 0, 0, 0, 0, 0, 0]);
  }

  /** The size limits are words 5 to 8 of the hints, the first word tells which ones hold. */
  private async limitSize(): Promise<void> {
    const { isFixed, minimum } = this.look!;
    const [hints, type] = await this.atoms('WM_NORMAL_HINTS', 'WM_SIZE_HINTS');
    const current = await this.x.read(this.id, hints);
    if (!current || !minimum) return;
    const values = Array.from({ length: 18 }, (_, index) =>
      current.length >= index * 4 + 4 ? current.readUInt32LE(index * 4) : 0,
    );
    const wanted = [...values];
    wanted[0]! |= isFixed ? 0x30 : 0x10;
    [wanted[5], wanted[6]] = [minimum.width, minimum.height];
    if (isFixed) [wanted[7], wanted[8]] = [minimum.width, minimum.height];
    if (wanted.some((value, index) => value !== values[index])) this.change(hints, type, wanted);
  }

  private async addState(name: string): Promise<void> {
    await this.tellManager('_NET_WM_STATE', 1, await this.x.atom(name), 0);
  }

  private async tellManager(type: string, ...data: number[]): Promise<void> {
    const { root } = this.x.screen;
    const [message] = await this.atoms(type);
    const event = Buffer.concat([
      Buffer.from([33, 32, 0, 0]),
      words(this.id, message, ...data, ...Array<number>(5 - data.length).fill(0)),
    ]);
    this.x.send(SEND_EVENT, 0, Buffer.concat([words(root, substructure), event]));
  }

  private change(property: number, type: number, values: number[]): void {
    this.write(property, type, 32, words(...values));
  }

  private write(property: number, type: number, bits: 8 | 32, value: Buffer): void {
    const head = words(this.id, property, type, bits, value.length / (bits / 8));
    this.x.send(CHANGE_PROPERTY, 0, Buffer.concat([head, value]));
  }

  private atoms<const Names extends string[]>(
    ...names: Names
  ): Promise<{ [Index in keyof Names]: number }> {
    return Promise.all(names.map((name) => this.x.atom(name))) as never;
  }
}
