import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { readExif } from '@base/readExif';
import { timeTaken } from '@protocol';
import { filmInput } from './smallPicture';

/** When a picture or film was taken, where it tells that. */
export async function mediaTime(path: string, isVideo: boolean): Promise<number | undefined> {
  return timeTaken(await (isVideo ? tagsOfFilm(path) : readExif(path)));
}

async function tagsOfFilm(path: string): Promise<Record<string, string> | undefined> {
  const wanted = ['-v', 'error', '-show_entries', 'format_tags', '-of', 'json'];
  const { stdout } = await promisify(execFile)('ffprobe', [
    ...filmInput,
    ...wanted,
    `file:${path}`,
  ]);
  return (JSON.parse(stdout) as { format?: { tags?: Record<string, string> } }).format?.tags;
}
