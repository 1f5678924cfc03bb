/*
 * Reads the first bytes of a file and, if they look like a film, runs ffprobe on it and turns the
 * JSON it prints into a VideoInfo. Anything else gives an empty object without a program being
 * started. A failed read, an ffprobe that fails or is killed at the timeout, and broken JSON all
 * reject, so the caller has to catch.
 */
import { execFile } from 'node:child_process';
import { closeSync, constants, readSync } from 'node:fs';
import { promisify } from 'node:util';
import { beginsLikeFilm, FILM_HEAD, filmInput } from '@base/film';
import { serverOf } from '@base/mounts';
import { openChosen } from '@base/openChosen';
import { readFar } from '@base/readFar';
import { timeTaken } from '@protocol/dates';
import type { VideoInfo } from '../api/upload';

const PATIENCE = 10_000;

interface Probe {
  streams?: { width?: number; height?: number }[];
  format?: { duration?: string; tags?: Record<string, string> };
}

/** Asks the system's video tools, but only about what begins like a video. */
export async function probeVideo(path: string): Promise<VideoInfo> {
  if (!beginsLikeFilm(await readHead(path))) return {};
  const fields = 'stream=width,height:format=duration:format_tags';
  const wanted = ['-v', 'error', '-select_streams', 'v:0', '-show_entries', fields, '-of', 'json'];
  const options = [...filmInput, ...wanted, `file:${path}`];
  const { stdout } = await promisify(execFile)('ffprobe', options, {
    timeout: PATIENCE,
    killSignal: 'SIGKILL',
  });
  return readProbe(JSON.parse(stdout) as Probe);
}

async function readHead(path: string): Promise<string> {
  if (serverOf(path)) return (await readFar(path, FILM_HEAD)).toString('latin1');
  // Opening a pipe must not wait for its writer.
  const file = openChosen(path, constants.O_NONBLOCK);
  try {
    const head = Buffer.alloc(FILM_HEAD);
    // The read is an argument, so it fills the buffer before the text is made, and a short file
    // yields just the bytes it has.
    return head.toString('latin1', 0, readSync(file, head));
  } finally {
    closeSync(file);
  }
}

function readProbe({ streams, format }: Probe): VideoInfo {
  // The second sign ends the first number: `+22.5-114.25/` gives 22.5 and -114.25.
  const place = /^([+-][\d.]+)([+-][\d.]+)/.exec(format?.tags?.location ?? '');
  const found: VideoInfo = {
    take_time: timeTaken(format?.tags),
    width: streams?.[0]?.width,
    height: streams?.[0]?.height,
    long_time: format?.duration ? Math.round(Number(format.duration) * 1000) : undefined,
    latitude: place ? Number(place[1]) : undefined,
    longitude: place ? Number(place[2]) : undefined,
  };
  // Unknown fields are left out altogether, so a reader may test for the key.
  return Object.fromEntries(Object.entries(found).filter(([, value]) => value !== undefined));
}
