import { execFile } from 'node:child_process';
import { closeSync, constants, readSync } from 'node:fs';
import { promisify } from 'node:util';
import { serverOf } from '@base/mounts';
import { openChosen } from '@base/openChosen';
import { readFar } from '@base/readFar';
import { timeTaken } from '@protocol/dates';
import type { VideoInfo } from '../sdk/upload';

const PATIENCE = 10_000;
export const HEAD_SIZE = 1024;

/** How the files of each kind begin, one letter a byte. */
const beginnings = [
  /^.{4}(ftyp|moov|mdat|free|wide|skip|pnot)/s, // MP4, QuickTime, 3GP
  /^\x1aE\xdf\xa3/, // Matroska, WebM
  /^RIFF.{4}(AVI|CDXA)/s,
  /^(FLV\x01|\.RMF|OggS)/,
  /^0&\xb2u/, // ASF, WMV
  /^\0{2,}\x01[\xba\xb3]/, // MPEG
  /^.{0,191}((G.{187}){4}|(G.{191}){4})/s, // Transport streams, also when cut inside a packet
];

interface Probe {
  streams?: { width?: number; height?: number }[];
  format?: { duration?: string; tags?: Record<string, string> };
}

/** By its first bytes, a letter each. Most `.ts` files are text. */
export function beginsLikeVideo(head: string): boolean {
  return beginnings.some((beginning) => beginning.test(head));
}

/** Asks the system's video tools, but only about what begins like a video. */
export async function probeVideo(path: string): Promise<VideoInfo> {
  if (!beginsLikeVideo(await readHead(path))) return {};
  const fields = 'stream=width,height:format=duration:format_tags';
  const options = ['-v', 'error', '-select_streams', 'v:0', '-show_entries', fields, '-of', 'json'];
  const { stdout } = await promisify(execFile)('ffprobe', [...options, `file:${path}`], {
    timeout: PATIENCE,
    killSignal: 'SIGKILL',
  });
  return readProbe(JSON.parse(stdout) as Probe);
}

async function readHead(path: string): Promise<string> {
  if (serverOf(path)) return (await readFar(path, HEAD_SIZE)).toString('latin1');
  // Opening a pipe must not wait for its writer.
  const file = openChosen(path, constants.O_NONBLOCK);
  try {
    const head = Buffer.alloc(HEAD_SIZE);
    return head.toString('latin1', 0, readSync(file, head));
  } finally {
    closeSync(file);
  }
}

function readProbe({ streams, format }: Probe): VideoInfo {
  const place = /^([+-][\d.]+)([+-][\d.]+)/.exec(format?.tags?.location ?? '');
  const found: VideoInfo = {
    take_time: timeTaken(format?.tags),
    width: streams?.[0]?.width,
    height: streams?.[0]?.height,
    long_time: format?.duration ? Math.round(Number(format.duration) * 1000) : undefined,
    latitude: place ? Number(place[1]) : undefined,
    longitude: place ? Number(place[2]) : undefined,
  };
  return Object.fromEntries(Object.entries(found).filter(([, value]) => value !== undefined));
}
