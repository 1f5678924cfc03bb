import { execFile } from 'node:child_process';
import type { VideoInfo } from '../sdk/upload';

const videoName = /\.(3gp|asf|avi|flv|m4v|mkv|mov|mp4|mpe?g|mts|rm|rmvb|ts|vob|webm|wmv)$/i;
const PATIENCE = 2_000;
const MOST_REMEMBERED = 1_000;

interface Probe {
  streams?: { width?: number; height?: number }[];
  format?: { duration?: string; tags?: Record<string, string> };
}

/**
 * What the system's video tools tell about local videos. Asking them takes longer than a caller may
 * wait, so a video is looked at while it is hashed, and the answer is ready when it is wanted.
 */
export class VideoInfos {
  private readonly known = new Map<string, VideoInfo>();

  /** Nothing to wait for when the file is no video. */
  look(path: string): Promise<void> | undefined {
    return videoName.test(path) ? this.remember(path) : undefined;
  }

  get(path: string): VideoInfo {
    return this.known.get(path) ?? {};
  }

  private async remember(path: string): Promise<void> {
    this.known.set(path, readProbe(await probe(path)));
    if (this.known.size > MOST_REMEMBERED) this.known.delete(this.known.keys().next().value!);
  }
}

/** Empty without the tools, and for what they don't understand. */
function probe(path: string): Promise<string> {
  const fields = 'stream=width,height:format=duration:format_tags=location';
  const options = ['-v', 'error', '-select_streams', 'v:0', '-show_entries', fields, '-of', 'json'];
  return new Promise((resolve) => {
    execFile('ffprobe', [...options, `file:${path}`], { timeout: PATIENCE }, (error, output) =>
      resolve(error ? '{}' : output),
    );
  });
}

export function readProbe(text: string): VideoInfo {
  const { streams, format } = JSON.parse(text) as Probe;
  const place = /^([+-][\d.]+)([+-][\d.]+)/.exec(format?.tags?.location ?? '');
  const found: VideoInfo = {
    width: streams?.[0]?.width,
    height: streams?.[0]?.height,
    long_time: format?.duration ? Math.round(Number(format.duration) * 1000) : undefined,
    latitude: place ? Number(place[1]) : undefined,
    longitude: place ? Number(place[2]) : undefined,
  };
  return Object.fromEntries(Object.entries(found).filter(([, value]) => value !== undefined));
}
