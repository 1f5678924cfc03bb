import type { Display, Rectangle } from '../api';
import { words, type XConnection } from '@base/x11/connection';

const QUERY_EXTENSION = 98;
const QUERY_MONITORS_VERSION = 0;
const GET_MONITORS = 42;

/**
 * The primary monitor, and the part of it that panels leave free. The browser and its pages count in
 * units that the user's scale makes larger than the window system's pixels, and so does this.
 */
export async function readDisplay(x: XConnection, scaleFactor: number): Promise<Display> {
  const [monitor, free] = await Promise.all([primaryMonitor(x), freeArea(x)]);
  const inUnits = ({ x, y, width, height }: Rectangle): Rectangle => ({
    x: Math.ceil(x / scaleFactor),
    y: Math.ceil(y / scaleFactor),
    width: Math.floor(width / scaleFactor),
    height: Math.floor(height / scaleFactor),
  });
  const workArea = free ? overlap(monitor, free) : monitor;
  return { bounds: inUnits(monitor), workArea: inUnits(workArea), scaleFactor };
}

/** The whole screen where the monitors can't be told apart. */
export async function primaryMonitor(x: XConnection): Promise<Rectangle> {
  const { root, width, height } = x.screen;
  const screen = { x: 0, y: 0, width, height };
  const name = Buffer.from('RANDR');
  const extension = await x.ask(
    QUERY_EXTENSION,
    0,
    Buffer.concat([Buffer.from([name.length, 0, 0, 0]), name]),
  );
  if (!extension?.readUInt8(8)) return screen;
  const code = extension.readUInt8(9);
  // Without this question the extension answers as its first version, which knew no monitors.
  await x.ask(code, QUERY_MONITORS_VERSION, words(1, 5));
  const answer = await x.ask(code, GET_MONITORS, words(root, 1));
  const monitors = answer ? readMonitors(answer) : [];
  return (monitors.find(({ isPrimary }) => isPrimary) ?? monitors[0])?.bounds ?? screen;
}

function readMonitors(answer: Buffer): { isPrimary: boolean; bounds: Rectangle }[] {
  let at = 32;
  return Array.from({ length: answer.readUInt32LE(12) }, () => {
    const monitor = answer.subarray(at, at + 24);
    at += 24 + monitor.readUInt16LE(6) * 4;
    return {
      isPrimary: monitor.readUInt8(4) !== 0,
      bounds: {
        x: monitor.readInt16LE(8),
        y: monitor.readInt16LE(10),
        width: monitor.readUInt16LE(12),
        height: monitor.readUInt16LE(14),
      },
    };
  });
}

/** What panels leave free of all monitors together. */
async function freeArea(x: XConnection): Promise<Rectangle | undefined> {
  const area = await x.read(x.screen.root, await x.atom('_NET_WORKAREA'));
  if (!area || area.length < 16) return undefined;
  const [left, top, width, height] = [0, 4, 8, 12].map((at) => area.readInt32LE(at));
  return { x: left!, y: top!, width: width!, height: height! };
}

function overlap(one: Rectangle, other: Rectangle): Rectangle {
  const x = Math.max(one.x, other.x);
  const y = Math.max(one.y, other.y);
  const right = Math.min(one.x + one.width, other.x + other.width);
  const bottom = Math.min(one.y + one.height, other.y + other.height);
  return right > x && bottom > y ? { x, y, width: right - x, height: bottom - y } : one;
}
