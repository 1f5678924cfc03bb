import { words, XConnection, type XEvent } from '@base/x11/connection';

const [CHANGE_PROPERTY, SET_OWNER, SEND_EVENT] = [18, 22, 25];
const [PROPERTY_NOTIFY, SELECTION_CLEAR, SELECTION_REQUEST, SELECTION_NOTIFY] = [28, 29, 30, 31];
const APPEND = 2;

/** Texts by the names of their formats. */
export type Formats = Readonly<Record<string, string>>;

/** Offers a content on the window system's clipboard in several formats, which no command-line tool can. */
export class ClipboardOwner {
  /** `since` when it has the clipboard, by the window system's clock; 0 until it does. */
  private offered?: { formats: Formats; lost: () => void; since: number };
  private lastTime = 0;
  private readonly window: number;

  private constructor(private readonly x: XConnection) {
    x.onEvent = (event) => void this.receive(event);
    this.window = x.makeReceiver();
  }

  /** Answers nothing where no such window system runs. */
  static async open(display = process.env.DISPLAY): Promise<ClipboardOwner | undefined> {
    const x = display ? await XConnection.open(display) : undefined;
    return x && new ClipboardOwner(x);
  }

  /** `lost` is called when another program takes or empties the clipboard, never for a later `offer`. */
  async offer(formats: Formats, lost: () => void): Promise<void> {
    this.offered = { formats, lost, since: 0 };
    const [stamp, type] = await this.atoms('ZYVO_TIME', 'INTEGER');
    // Nothing is appended, but the event that follows brings the time that an owner has to name.
    this.x.send(CHANGE_PROPERTY, APPEND, words(this.window, stamp!, type!, 32, 0));
  }

  /** Leaves the clipboard empty, unless it is another program's by now. */
  async release(): Promise<void> {
    this.offered = undefined;
    const [clipboard] = await this.atoms('CLIPBOARD');
    if (this.lastTime) this.x.send(SET_OWNER, 0, words(0, clipboard!, this.lastTime));
  }

  private async receive(event: XEvent): Promise<void> {
    const kind = event.readUInt8(0) & 0x7f;
    const [clipboard] = await this.atoms('CLIPBOARD');
    const { offered } = this;
    if (kind === PROPERTY_NOTIFY && offered) {
      this.lastTime = offered.since = event.readUInt32LE(12);
      this.x.send(SET_OWNER, 0, words(this.window, clipboard!, offered.since));
    } else if (kind === SELECTION_CLEAR) {
      if (offered?.since && event.readUInt32LE(4) >= offered.since) offered.lost();
    } else if (kind === SELECTION_REQUEST) {
      await this.answer(event);
    }
  }

  private async answer(event: XEvent): Promise<void> {
    const [time, reader, selection, target] = [4, 12, 16, 20].map((at) => event.readUInt32LE(at));
    const property = event.readUInt32LE(24) || target!;
    const { formats = {} } = this.offered ?? {};
    const names = Object.keys(formats);
    const common = await this.atoms('TARGETS', 'TIMESTAMP', 'ATOM', 'INTEGER');
    const [list, stamp, atom, integer] = common;
    const offered = await this.atoms(...names);
    const put = (type: number, bits: 8 | 32, value: Buffer): boolean => {
      const head = words(reader!, property, type, bits, value.length / (bits / 8));
      this.x.send(CHANGE_PROPERTY, 0, Buffer.concat([head, value]));
      return true;
    };
    const name = names[offered.indexOf(target!)];
    const isGiven =
      (target === list && put(atom!, 32, words(list, stamp!, ...offered))) ||
      (target === stamp && put(integer!, 32, words(this.lastTime))) ||
      (name !== undefined && put(target!, 8, Buffer.from(formats[name]!)));
    const facts = words(time!, reader!, selection!, target!, isGiven ? property : 0, 0, 0);
    const notice = Buffer.concat([Buffer.from([SELECTION_NOTIFY, 0, 0, 0]), facts]);
    this.x.send(SEND_EVENT, 0, Buffer.concat([words(reader!, 0), notice]));
  }

  private atoms(...names: string[]): Promise<number[]> {
    return Promise.all(names.map((name) => this.x.atom(name)));
  }
}
