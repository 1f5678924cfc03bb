import { execFile } from 'node:child_process';
import sharp from 'sharp';
import { beginsLikeFilm, filmInput } from '@base/film';
import { readHead } from './readHead';

/** Where a film's frame is looked for. */
const SECONDS = 10;

// Drawings are programs rather than pictures, whatever their file is called.
sharp.block({ operation: ['VipsForeignLoadSvg'] });
sharp.cache(false);

/** A WebP picture of a picture or film that fits into a square of this size. */
export async function smallPicture(path: string, size: number): Promise<Uint8Array> {
  const isFilm = beginsLikeFilm(await readHead(path));
  const source = isFilm ? await frameOf(path, size) : path;
  // Of the largest maps, too: the window would stand still while it draws one. Readers have limits of their own.
  return sharp(source, { failOn: 'error', limitInputPixels: false })
    .rotate()
    .resize(size, size, { fit: 'inside', withoutEnlargement: true })
    .webp({ quality: 80 })
    .toBuffer();
}

/**
 * A frame near the start. Those that stand for themselves take a tenth of the memory, for no others
 * are kept beside them. Some broadcasts have none.
 */
async function frameOf(path: string, size: number): Promise<Buffer> {
  return runFilmTool(path, size, ['-skip_frame', 'nokey']).catch(() => runFilmTool(path, size));
}

function runFilmTool(path: string, size: number, options: string[] = []): Promise<Buffer> {
  const input = [
    ...filmInput,
    ...options,
    '-threads',
    '2',
    '-t',
    `${SECONDS}`,
    '-i',
    `file:${path}`,
  ];
  const scale = `scale='min(${size},iw)':'min(${size},ih)':force_original_aspect_ratio=decrease`;
  const output = ['-frames:v', '1', '-vf', `${scale},thumbnail=25`, '-f', 'image2', '-c:v', 'png'];
  return new Promise((resolve, reject) => {
    execFile(
      'ffmpeg',
      ['-v', 'error', ...input, ...output, 'pipe:1'],
      { encoding: 'buffer', maxBuffer: 16 << 20 },
      (error: Error | null, frame) => (error ? reject(error) : resolve(frame)),
    );
  });
}
