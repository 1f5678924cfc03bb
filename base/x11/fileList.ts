import { words, XConnection, type XEvent } from './connection';

const [GET_PROPERTY, CONVERT_SELECTION] = [20, 24];
const [PROPERTY_NOTIFY, SELECTION_NOTIFY] = [28, 31];
const NEW_VALUE = 0;
const WHOLE_PROPERTY = 0x1fff_ffff;
/** The other program may first have to gather it. */
const LONGEST_READING = 30_000;

/**
 * The list of files that a drag from another program brings, or another selection has. The browser takes
 * no list that comes in parts, as some thousand files do. It can be asked for only until the drop.
 */
export async function readFileList(
  display = process.env.DISPLAY,
  selection = 'XdndSelection',
): Promise<string> {
  const x = display ? await XConnection.open(display) : undefined;
  if (!x) return '';
  const names = [selection, 'text/uri-list', 'ZYVO_DRAGGED', 'INCR'];
  const [source, list, property, inParts] = await Promise.all(names.map((name) => x.atom(name)));
  const window = x.makeReceiver();

  const reading = new Promise<string>((resolve) => {
    const parts: Buffer[] = [];
    let isInParts = false;
    /** Taking one part away asks for the next. */
    const take = async () => {
      const wanted = words(window, property!, 0, 0, WHOLE_PROPERTY);
      const reply = await x.ask(GET_PROPERTY, 1, wanted);
      const value = reply?.subarray(32, 32 + reply.readUInt32LE(16)) ?? Buffer.alloc(0);
      return { type: reply?.readUInt32LE(8), value };
    };
    const hear = async (event: XEvent) => {
      const kind = event.readUInt8(0) & 0x7f;
      const isFirst = kind === SELECTION_NOTIFY;
      if (isFirst && event.readUInt32LE(20) === 0) return resolve('');
      const isNext = isInParts && kind === PROPERTY_NOTIFY && event.readUInt8(16) === NEW_VALUE;
      if (!isFirst && !isNext) return;
      const { type, value } = await take();
      isInParts = type === inParts || isInParts;
      if (type !== inParts) parts.push(value);
      if (!isInParts || (isNext && value.length === 0)) resolve(Buffer.concat(parts).toString());
    };
    let turn = Promise.resolve();
    x.onEvent = (event) => void (turn = turn.then(() => hear(event)));
    setTimeout(resolve, LONGEST_READING, '').unref();
  });
  x.send(CONVERT_SELECTION, 0, words(window, source!, list!, property!, 0));
  return reading.finally(() => x.close());
}
