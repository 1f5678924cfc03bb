import { isTextAddress } from '@base/localPath';
import { words, XConnection, type XEvent } from '@base/x11/connection';
import { readFileList } from '@base/x11/fileList';

const [CHANGE_PROPERTY, DELETE_PROPERTY, SEND_EVENT, QUERY_EXTENSION] = [18, 19, 25, 98];
const CLIENT_MESSAGE = 33;
const [ASK_VERSION, FOLLOW_SELECTION, NEW_OWNER] = [0, 2, 1];
const DRAG_VERSION = 5;
const ACCEPTED = 1;

export type DragStep = 'dragenter' | 'dragover' | 'dragleave' | 'drop';

export interface OddFileHandlers {
  /** The browser's windows that are there now. */
  windows: () => number[];
  /** Whether what lies on the clipboard must not be pasted by the browser. */
  copied: (areOdd: boolean) => void;
  /** Such files are dragged over a window. The place is in pixels of the screen. */
  dragged: (window: number, step: DragStep, x: number, y: number) => Promise<void>;
}

/**
 * The browser dies when it pastes, or gets by a drop, a file whose name is no UTF-8. So what other programs
 * copy or drag is looked at as soon as they offer it, and a drag of such files never reaches the browser:
 * it is sent here instead.
 */
export class OddFiles {
  private readonly looks = new Map<string, number>();
  private readonly receiver: number;
  /** Where the drag is, once it is over a window. */
  private place?: { x: number; y: number };
  private turn = Promise.resolve();

  private constructor(
    private readonly x: XConnection,
    private readonly display: string,
    private readonly handlers: OddFileHandlers,
  ) {
    this.receiver = x.makeReceiver();
  }

  static async follow(display: string, handlers: OddFileHandlers): Promise<OddFiles | undefined> {
    const x = await XConnection.open(display);
    const odd = x && new OddFiles(x, display, handlers);
    await odd?.begin();
    return odd;
  }

  close(): void {
    this.x.close();
  }

  private async begin(): Promise<void> {
    const name = Buffer.from('XFIXES');
    const question = Buffer.concat([Buffer.from([name.length, 0, 0, 0]), name]);
    const extension = await this.x.ask(QUERY_EXTENSION, 0, question);
    if (!extension?.readUInt8(8)) return;
    const [code, ownerChanged] = [extension.readUInt8(9), extension.readUInt8(10)];
    await this.x.ask(code, ASK_VERSION, words(5, 0));
    const selections = await this.atoms('CLIPBOARD', 'XdndSelection');
    this.x.onEvent = (event) => {
      const kind = event.readUInt8(0) & 0x7f;
      if (kind === CLIENT_MESSAGE) this.turn = this.turn.then(() => this.hearDrag(event));
      else if (kind !== ownerChanged) return;
      else if (event.readUInt32LE(12) === selections[0]) void this.lookAtClipboard();
      else void this.lookAtDrag();
    };
    for (const selection of selections) {
      this.x.send(code, FOLLOW_SELECTION, words(this.receiver, selection, NEW_OWNER));
    }
    const [aware, atom] = await this.atoms('XdndAware', 'ATOM');
    this.change(this.receiver, aware, atom, DRAG_VERSION);
    await this.lookAtClipboard();
  }

  private async lookAtClipboard(): Promise<void> {
    const areOdd = await this.areOdd('CLIPBOARD');
    if (areOdd !== undefined) this.handlers.copied(areOdd);
  }

  private async lookAtDrag(): Promise<void> {
    const areOdd = await this.areOdd('XdndSelection');
    const [proxy, type] = await this.atoms('XdndProxy', 'WINDOW');
    for (const window of areOdd === undefined ? [] : [this.receiver, ...this.handlers.windows()]) {
      if (areOdd) this.change(window, proxy, type, this.receiver);
      else this.x.send(DELETE_PROPERTY, 0, words(window, proxy));
    }
  }

  /** Nothing where something else is offered by now. */
  private async areOdd(selection: string): Promise<boolean | undefined> {
    const look = (this.looks.get(selection) ?? 0) + 1;
    this.looks.set(selection, look);
    const list = await readFileList(this.display, selection);
    if (this.looks.get(selection) !== look) return undefined;
    return !list.split(/\r?\n/).every(isTextAddress);
  }

  private async hearDrag(event: XEvent): Promise<void> {
    const [window, type, source, , at] = [4, 8, 12, 16, 20].map((place) =>
      event.readUInt32LE(place),
    ) as [number, number, number, number, number];
    const [position, leave, drop] = await this.atoms('XdndPosition', 'XdndLeave', 'XdndDrop');
    const [status, finished, copy] = await this.atoms(
      'XdndStatus',
      'XdndFinished',
      'XdndActionCopy',
    );
    const pass = async (step: DragStep) => {
      if (this.place) await this.handlers.dragged(window, step, this.place.x, this.place.y);
    };
    if (type === position) {
      const isNew = !this.place;
      this.place = { x: at >>> 16, y: at & 0xffff };
      this.tell(source, status, window, ACCEPTED, 0, 0, copy);
      await pass(isNew ? 'dragenter' : 'dragover');
    } else if (type === leave) {
      await pass('dragleave');
      this.place = undefined;
    } else if (type === drop) {
      await pass('drop');
      this.place = undefined;
      // Until then the source gives the list to those who ask for it, and they come before this question.
      await readFileList(this.display);
      this.tell(source, finished, window, ACCEPTED, copy, 0, 0);
    }
  }

  private tell(source: number, type: number, ...data: number[]): void {
    const head = Buffer.from([CLIENT_MESSAGE, 32, 0, 0]);
    const message = Buffer.concat([head, words(source, type, ...data)]);
    this.x.send(SEND_EVENT, 0, Buffer.concat([words(source, 0), message]));
  }

  private change(window: number, property: number, type: number, value: number): void {
    this.x.send(CHANGE_PROPERTY, 0, words(window, property, type, 32, 1, value));
  }

  private atoms<const Names extends string[]>(
    ...names: Names
  ): Promise<{ [Index in keyof Names]: number }> {
    return Promise.all(names.map((name) => this.x.atom(name))) as never;
  }
}
