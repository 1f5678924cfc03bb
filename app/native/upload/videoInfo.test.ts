/*
 * Checks VideoInfos through its worker, and probeVideo directly, with films that ffmpeg makes in a
 * temporary folder; ffmpeg and ffprobe must therefore be installed. The tests share one VideoInfos
 * and one folder, so file names must not clash.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { beginsLikeFilm } from '@base/film';
import { probeVideo } from './probeVideo';
import { VideoInfos } from './videoInfo';

const folder = mkdtempSync(join(tmpdir(), 'videos-'));
const videos = new VideoInfos();

afterEach(() => void vi.unstubAllEnvs());

afterAll(async () => {
  await videos.close();
  rmSync(folder, { recursive: true });
});

/**
 * Makes a film of one second, 64 by 48, whose container follows from the ending of the name.
 */
function film(name: string, ...options: string[]): string {
  const path = join(folder, name);
  const source = ['-f', 'lavfi', '-i', 'testsrc=size=64x48:duration=1'];
  execFileSync('ffmpeg', ['-v', 'error', ...source, ...options, path]);
  return path;
}

it.each(['mkv', 'avi', 'flv', 'wmv', 'mpg', 'ts', 'm2ts', 'rm'])('measures a .%s', async (kind) => {
  expect(await videos.get(film(`film.${kind}`))).toMatchObject({ width: 64, height: 48 });
});

it('tells length and place, and nothing of what is missing or broken', async () => {
  const path = film(
    'trip.mp4',
    ...['-metadata', 'location=+22.5-114.25/', '-metadata', 'creation_time=2013-03-04T05:06:07Z'],
  );
  writeFileSync(join(folder, 'broken.mp4'), '0000ftyp');
  const paths = [path, join(folder, 'missing.mp4'), join(folder, 'broken.mp4'), folder];
  // A failed probe arrives as an empty object, so the three bad paths don't reject the whole.
  // Months count from 0 in `Date.UTC`: 2 is March.
  expect(await Promise.all(paths.map((each) => videos.get(each)))).toEqual([
    {
      ...{ width: 64, height: 48, long_time: 1000, latitude: 22.5, longitude: -114.25 },
      take_time: Date.UTC(2013, 2, 4, 5, 6, 7),
    },
    {},
    {},
    {},
  ]);
});

it('follows no playlist that begins like a film to another one', async () => {
  const other = film('other.ts');
  // Five packets of 188 characters, each beginning with G, the sync byte of a transport stream.
  // The leading # makes the line a comment to a playlist reader.
  const packets = `#${'G'.padEnd(188, '-').repeat(5)}`;
  const list = join(folder, 'list.ts');
  writeFileSync(
    list,
    `#EXTM3U\n#EXT-X-TARGETDURATION:1\n${packets}\n#EXTINF:1,\n${other}\n#EXT-X-ENDLIST\n`,
  );
  expect(beginsLikeFilm(readFileSync(list, 'latin1'))).toBe(true);
  expect(await videos.get(list)).toEqual({});
});

it('starts no program for a text that is named like a video', async () => {
  // Made before PATH is replaced, because afterwards ffmpeg would not be found.
  const stream = film('stream.ts');
  const started = join(folder, 'started');
  // Stands in for ffprobe and leaves a file as proof that it ran. It uses nothing but shell
  // builtins, since PATH holds only this folder.
  writeFileSync(join(folder, 'ffprobe'), `#!/bin/sh\n: > '${started}'; echo {}`, { mode: 0o755 });
  writeFileSync(join(folder, 'source.ts'), 'export const Greeting = 1;\n'.repeat(100));
  vi.stubEnv('PATH', folder);
  await probeVideo(join(folder, 'source.ts'));
  expect(existsSync(started)).toBe(false);
  // The counterpart: a real stream does start the program, so the check above can't pass merely
  // because the script is never found.
  await probeVideo(stream);
  expect(existsSync(started)).toBe(true);
});
