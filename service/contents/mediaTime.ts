import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { beginsLikeFilm, filmInput } from '@base/film';
import { readExif } from '@base/readExif';
import { timeTaken } from '@protocol';
import { readHead } from './readHead';

/** When a picture or film was taken, where it tells that. */
export async function mediaTime(path: string): Promise<number | undefined> {
  const isFilm = beginsLikeFilm(await readHead(path));
  return timeTaken(await (isFilm ? tagsOfFilm(path) : readExif(path)));
}

async function tagsOfFilm(path: string): Promise<Record<string, string> | undefined> {
  // They stand beside the frames, of which none has to be read.
  const wanted = ['-v', 'error', '-nofind_stream_info', '-show_entries', 'format_tags'];
  const options = [...filmInput, ...wanted, '-of', 'json', `file:${path}`];
  const { stdout } = await promisify(execFile)('ffprobe', options);
  return (JSON.parse(stdout) as { format?: { tags?: Record<string, string> } }).format?.tags;
}
