import { execFile } from 'node:child_process';
import sharp from 'sharp';

/** Containers of videos only: lists of other files must not make the tool read those. */
const VIDEO_FORMATS =
  'mov,mp4,m4a,3gp,3g2,mj2,matroska,webm,avi,flv,asf,mpeg,mpegts,rm,ogg,mxf,dv,h264';
/** What the video tools may open. */
export const filmInput = ['-protocol_whitelist', 'file', '-format_whitelist', VIDEO_FORMATS];
const MOST_PIXELS_OF_FRAME = 8192 * 4608;

// Drawings are programs rather than pictures, whatever their file is called.
sharp.block({ operation: ['VipsForeignLoadSvg'] });
sharp.cache(false);

/** A WebP picture of a picture or video that fits into a square of this size. */
export async function smallPicture(
  path: string,
  isVideo: boolean,
  size: number,
): Promise<Uint8Array> {
  return sharp(isVideo ? await frameOf(path, size) : path, { failOn: 'error' })
    .rotate()
    .resize(size, size, { fit: 'inside', withoutEnlargement: true })
    .webp({ quality: 80 })
    .toBuffer();
}

/** A frame near the start. The tool's memory is its own, so it keeps few frames, and small ones. */
function frameOf(path: string, size: number): Promise<Buffer> {
  const limits = ['-max_pixels', String(MOST_PIXELS_OF_FRAME), '-threads', '2'];
  const scale = `scale='min(${size},iw)':'min(${size},ih)':force_original_aspect_ratio=decrease`;
  const output = ['-frames:v', '1', '-vf', `${scale},thumbnail=25`, '-f', 'image2', '-c:v', 'png'];
  return new Promise((resolve, reject) => {
    execFile(
      'ffmpeg',
      ['-v', 'error', ...filmInput, ...limits, '-i', `file:${path}`, ...output, 'pipe:1'],
      { encoding: 'buffer', maxBuffer: 16 << 20 },
      (error: Error | null, frame) => (error ? reject(error) : resolve(frame)),
    );
  });
}
