/*
 * Sends a folder tree with known modification dates up from one client, down through a second one
 * and out again as a zip archive, and compares the results with the originals along the way. The
 * later stages work on what the first upload left in the cloud, so their order counts. Two photos
 * and a film travel along, and the dates embedded in them are checked at the end, in the service's
 * record of the film and in the photo timeline.
 */
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { readdirSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { inSeconds } from '@base/fileDate';
import { video } from '@service/seed/contents';
import { readDetails } from '@service/store/files';
import {
  button,
  cloudTree,
  downloadItem,
  dropPaths,
  goTo,
  localTree,
  openDrive,
  openTransferList,
  writeTree,
} from './harness';

const patiently = { timeout: 120_000 };
const TEN_YEARS_AGO = Date.UTC(2014, 5, 1);
const WEEK = 7 * 24 * 3_600_000;

/** Of every file below the folder, in whole units of so many milliseconds. */
function datesIn(folder: string, unit = 1): Record<string, number> {
  // The names are relative to the folder, so trees in different places can be compared.
  const names = readdirSync(folder, { recursive: true }) as string[];
  const facts = names.map((name) => [name, statSync(join(folder, name))] as const);
  const files = facts.filter(([, file]) => file.isFile()).sort(([a], [b]) => (a < b ? -1 : 1));
  // Rounds down to the unit: with 1000, 1401580800123 becomes 1401580800, and two dates within the
  // same second count as equal.
  return Object.fromEntries(files.map(([name, { mtimeMs }]) => [name, Math.floor(mtimeMs / unit)]));
}

it('keeps names, bytes and dates from one machine to another, and shows pictures on their day', async () => {
  const drive = await openDrive();
  const { page, dataFolder, user, service } = drive;
  const [camera, other] = ['camera', 'other'].map((it) => join(dataFolder, it));
  // The two EXIF dates lie years apart, so the timeline tells which of them was used. At 23:30, a
  // shift of one hour forward would also move the picture to the next day.
  const photoOf = (day: string) =>
    sharp({ create: { width: 60, height: 40, channels: 3, background: 'teal' } }).withExif({
      IFD0: { DateTime: '2021:01:01 10:00:00' },
      IFD2: { DateTimeOriginal: `2012:03:${day} 23:30:00` },
    });
  // Spreads 496 files over 20 folders; index 27, for example, becomes Tree/7/27.txt.
  const inFolder = Array.from({ length: 496 }, (_, index) => `Tree/${index % 20}/${index}.txt`);
  const filmed = '2013-03-04T05:06:07Z';
  const film = await video('-metadata', `creation_time=${filmed}`);
  const single = {
    'large.bin': randomBytes(1_500_000),
    'sea.jpeg': await photoOf('04').jpeg().toBuffer(),
    'sun.webp': await photoOf('05').webp().toBuffer(),
    'trip.mp4': film,
  };
  writeTree(camera, { ...Object.fromEntries(inFolder.map((name) => [name, name])), ...single });
  for (const [index, name] of [...inFolder, ...Object.keys(single)].entries()) {
    // A week between neighbours gives each file a date of its own, so dates that were mixed up
    // would show. Index 2 gets 15 June 2014, 00:00:00.123 UTC, and the 123 ms reveal whether
    // fractions of a second survive.
    const date = inSeconds(TEN_YEARS_AGO + index * WEEK + 123);
    utimesSync(join(camera, name), date, date);
  }
  // Just the top level, that is Tree and the four single files, which is why the second client
  // later counts five finished tasks.
  const chosen = readdirSync(camera);
  await dropPaths(
    page,
    chosen.map((name) => join(camera, name)),
  );
  await expect
    .poll(() => cloudTree(service, user.mainFolder), patiently)
    .toEqual(localTree(camera));

  // With a HOME of its own the second client saves into a separate Downloads folder.
  const second = await drive.start({ dataFolder: other, environment: { HOME: other } });
  const window = await second.window('app');
  for (const name of chosen) await downloadItem(window, name);
  await openTransferList(window);
  await button(window, '已完成 5').waitFor(patiently);
  expect(localTree(join(other, 'Downloads'))).toEqual(localTree(camera));
  expect(datesIn(join(other, 'Downloads'))).toEqual(datesIn(camera));

  const { dir_list: [top] = [] } = await user.command('DiskDirBatchList', {
    dir_list: [{ dir_key: user.mainFolder }],
  });
  const pack = await user.command('DiskFilePackageDownload', { pdir_list: [top] });
  const cookie = `${pack.cookie_name}=${pack.cookie_value}`;
  const answer = await fetch(pack.download_url!, { headers: { cookie } });
  const archive = join(dataFolder, 'all.zip');
  writeFileSync(archive, Buffer.from(await answer.arrayBuffer()));
  // Each program unpacks into a folder that bears the program's name; the comparison in the loop
  // relies on that.
  for (const [program, ...options] of [
    ['7z', 'x', '-o7z', archive],
    ['unzip', '-q', archive, '-d', 'unzip'],
  ]) {
    // The classic time field of a zip entry holds local time without a zone, so the zone in which
    // the programs read it is fixed here. The comparison is in whole seconds, which leaves the 123
    // ms out.
    const env = { ...process.env, TZ: 'Asia/Shanghai' };
    execFileSync(program!, options, { cwd: dataFolder, env });
    expect(datesIn(join(dataFolder, program!), 1000)).toEqual(datesIn(camera, 1000));
  }

  const { files, folders } = service.store;
  const inCloud = files.inFolder(folders.byKey(user.mainFolder)!.id, 'trip.mp4')!;
  expect(readDetails(inCloud).take_time).toBe(Date.parse(filmed));
  await goTo(page, '照片');
  const days = () => page.locator('.timeline time').allInnerTexts();
  // By their file dates both pictures would belong to December 2023; the days shown come from
  // DateTimeOriginal, the later one first.
  await expect.poll(days).toEqual(['05\n2012-03', '04\n2012-03']);
});
