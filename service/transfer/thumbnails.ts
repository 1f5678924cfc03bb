import { execFile } from 'node:child_process';
import { mkdirSync, rmSync } from 'node:fs';
import { access, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { Turns } from '@base/turns';
import { Library } from '../store/libraries';

export const thumbnailSizes = [64, 128, 256, 750] as const;

const PATIENCE = 15_000;
/** Containers of videos only: lists of other files must not make the tool read those. */
const VIDEO_FORMATS =
  'mov,mp4,m4a,3gp,3g2,mj2,matroska,webm,avi,flv,asf,mpeg,mpegts,rm,ogg,mxf,dv,h264';

export interface ThumbnailSource {
  path: string;
  sha: string;
  library: number;
}

/** Small pictures of pictures and videos, made when first wanted and kept. */
export class Thumbnails {
  private readonly making = new Map<string, Promise<string | undefined>>();
  private readonly turns = new Turns(3);

  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }

  /** Path of a WebP picture that fits into a square of this size; nothing when none can be made. */
  async get(source: ThumbnailSource, size: number): Promise<string | undefined> {
    const path = join(this.folder, `${source.sha}-${size}.webp`);
    const isThere = await access(path).then(
      () => true,
      () => false,
    );
    if (isThere) return path;
    const making = this.making.get(path) ?? this.turns.run(() => this.make(source, size, path));
    this.making.set(path, making);
    return making.finally(() => this.making.delete(path));
  }

  remove(sha: string): void {
    for (const size of thumbnailSizes) {
      rmSync(join(this.folder, `${sha}-${size}.webp`), { force: true });
    }
  }

  private async make(
    source: ThumbnailSource,
    size: number,
    path: string,
  ): Promise<string | undefined> {
    try {
      const isVideo = source.library === Library.videos;
      const picture = isVideo ? await frameOf(source.path) : source.path;
      const small = await sharp(picture, { failOn: 'error' })
        .rotate()
        .resize(size, size, { fit: 'inside', withoutEnlargement: true })
        .webp({ quality: 80 })
        .toBuffer();
      await writeFile(`${path}.new`, small, { mode: 0o600 });
      await rename(`${path}.new`, path);
      return path;
    } catch {
      return undefined;
    }
  }
}

/** A frame near the start; needs the system's video tools. */
function frameOf(path: string): Promise<Buffer> {
  const input = ['-protocol_whitelist', 'file', '-format_whitelist', VIDEO_FORMATS];
  const output = ['-frames:v', '1', '-vf', 'thumbnail=25', '-f', 'image2', '-c:v', 'png', 'pipe:1'];
  return new Promise((resolve, reject) => {
    execFile(
      'ffmpeg',
      ['-v', 'error', ...input, '-i', `file:${path}`, ...output],
      { encoding: 'buffer', timeout: PATIENCE, maxBuffer: 64 << 20 },
      (error, frame) => (error ? reject(error) : resolve(frame)),
    );
  });
}
