import { words, type XConnection } from '@base/x11/connection';
import { primaryMonitor } from './display';

const GET_SELECTION_OWNER = 23;
const USUAL_DOTS_PER_INCH = 96;
/** So much a screen has to hold, or windows would have parts that nobody reaches. */
const LEAST_SCREEN = { width: 960, height: 600 };

/**
 * How much larger the user wants everything, as far as the screen allows it. Desktops say it in one of
 * three ways, or in several.
 */
export async function readScale(x: XConnection): Promise<number> {
  const [ofWindows, ofFonts, { width, height }] = await Promise.all([
    windowScale(x),
    fontScale(x),
    primaryMonitor(x),
  ]);
  const wanted = Math.max(Number(process.env.GDK_SCALE) || ofWindows, ofFonts);
  const largest = Math.min(width / LEAST_SCREEN.width, height / LEAST_SCREEN.height);
  return Math.max(1, Math.min(wanted, largest));
}

async function fontScale(x: XConnection): Promise<number> {
  const resources = await x.read(x.screen.root, await x.atom('RESOURCE_MANAGER'));
  const dotsPerInch = /^Xft\.dpi:\s*([\d.]+)/m.exec(resources?.toString('latin1') ?? '')?.[1];
  return Number(dotsPerInch) / USUAL_DOTS_PER_INCH || 1;
}

/** In the desktop's settings a number follows its padded name and a word that counts its changes. */
async function windowScale(x: XConnection): Promise<number> {
  const reply = await x.ask(GET_SELECTION_OWNER, 0, words(await x.atom('_XSETTINGS_S0')));
  const owner = reply?.readUInt32LE(8);
  const settings = owner ? await x.read(owner, await x.atom('_XSETTINGS_SETTINGS')) : undefined;
  const name = 'Gdk/WindowScalingFactor';
  const start = settings?.indexOf(name) ?? -1;
  const value = start + name.length + (-name.length & 3) + 4;
  if (!settings || start < 0 || value + 4 > settings.length) return 1;
  const isBigEndian = settings[0] === 1;
  return isBigEndian ? settings.readInt32BE(value) : settings.readInt32LE(value);
}
