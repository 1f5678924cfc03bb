import parseTorrent from 'parse-torrent';
import { MOST_ITEMS } from '../commands/limits';
import { fittedName } from '../store/names';

/** A torrent as the service keeps it. */
export interface Torrent {
  name: string;
  /** In the torrent's order. */
  files: TorrentContent[];
  trackers: string[];
  /** Web addresses at which its files lie. */
  webSeeds: string[];
  /** The bencoded "info", in base64. */
  info: string;
}

export interface TorrentContent {
  /** Its path, each step a name that the drive can take. */
  names: string[];
  size: number;
  /** It only fills the gap to the next file. */
  isPadding: boolean;
}

export interface MagnetLink {
  infoHash: string;
  trackers: string[];
  webSeeds: string[];
}

interface RawFile {
  length: number;
  path?: Uint8Array[];
  'path.utf-8'?: Uint8Array[];
  attr?: Uint8Array;
}

const MOST_SOURCES = 30;
/** A step with which a path could leave its folder, and what the torrent program refuses. */
const unsafeStep = /^\.{0,2}$|[/\u0000-\u001f\u007f]/;

export async function readTorrent(bytes: Uint8Array): Promise<Torrent | 'unsafe'> {
  const { info, infoBuffer, name = '', announce, urlList = [] } = await parseTorrent(bytes);
  const rawFiles = (info as { files?: RawFile[] }).files;
  const files = (rawFiles ?? [info as RawFile]).map((file) => ({
    steps: rawFiles ? (file['path.utf-8'] ?? file.path ?? []).map(textOf) : [name],
    size: file.length,
    isPadding: file.attr !== undefined && textOf(file.attr).includes('p'),
  }));
  if (files.length > MOST_ITEMS) throw new Error('The torrent holds too many files');
  if (!files.every(({ size }) => Number.isSafeInteger(size) && size >= 0))
    throw new Error('A file of the torrent has no size');
  const isUnsafe = (steps: string[]) => steps.length === 0 || steps.some((s) => unsafeStep.test(s));
  if (unsafeStep.test(name) || files.some(({ steps }) => isUnsafe(steps))) return 'unsafe';
  return {
    name: fittedName(rawFiles ? name : name.replace(/(?<=.)\.\w{1,16}$/, '')),
    files: files.map(({ steps, ...file }) => ({ ...file, names: steps.map(fittedName) })),
    ...sourcesOf(announce, urlList),
    info: Buffer.from(infoBuffer!).toString('base64'),
  };
}

export async function readMagnet(link: string): Promise<MagnetLink> {
  const { infoHash, announce = [], urlList = [] } = await parseTorrent(link);
  // It becomes a part of an address and of a path; the parser takes any forty characters.
  if (!/^[0-9a-f]{40}$/.test(infoHash)) throw new Error('The link names no torrent');
  return { infoHash, ...sourcesOf(announce, urlList) };
}

function sourcesOf(announce: string[], urlList: string[]) {
  const usable = (addresses: string[], protocol: RegExp) =>
    addresses.filter((each) => protocol.test(each) && URL.canParse(each)).slice(0, MOST_SOURCES);
  return {
    trackers: usable(announce, /^(https?|udp):/i),
    webSeeds: usable(urlList, /^https?:/i),
  };
}

function textOf(bytes: Uint8Array): string {
  return Buffer.from(bytes).toString();
}
