import { createHash, randomBytes } from 'node:crypto';
import { statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { PartialFile } from '@native/download/partialFile';
import { Faults } from '@service/faults';
import {
  button,
  cloudTree,
  crash,
  downloadItem,
  dropPaths,
  fillDrive,
  localTree,
  openDrive,
  openTransferList,
  recordedStates,
  writeTree,
  type TestDesktop,
} from './harness';

const patiently = { timeout: 90_000, interval: 300 };
const forEver = 1_000_000;

const downloads = ({ home }: TestDesktop) => join(home, 'Downloads');
const inCloud = ({ service, user }: TestDesktop) => cloudTree(service, user.mainFolder);

it('ends mixed transfers right, although the client is killed again and again and the service is away', async () => {
  const faults = new Faults();
  const files = (top: string) =>
    Object.fromEntries(
      Array.from({ length: 60 }, (_, index) => [
        `${top}/${index % 3}/${index % 2}/${index}.dat`,
        randomBytes(index % 10 === 0 ? 3_000_000 : 2000),
      ]),
    );
  let drive = await openDrive({
    intercept: faults.intercept,
    fill: (desktop) => fillDrive(desktop, files('Down')),
  });
  const wanted = inCloud(drive);
  const source = join(drive.home, 'source');
  writeTree(source, files('Up'));
  faults.plan('/download', { kind: 'delay', milliseconds: 700 }, forEver);
  faults.plan('/upload', { kind: 'delay', milliseconds: 700 }, forEver);
  await downloadItem(drive.page, 'Down');
  await dropPaths(drive.page, [join(source, 'Up')]);
  await expect.poll(async () => Object.keys(await recordedStates(drive.page))).toHaveLength(2);

  const arrived = () =>
    Object.keys(localTree(downloads(drive))).filter((path) => /dat$/.test(path));
  for (let round = 0; round < 3; round += 1) {
    const before = arrived().length;
    await expect
      .poll(() => arrived().length, { ...patiently, interval: 30 })
      .toBeGreaterThanOrEqual(Math.min(before + 1, 60));
    await delay(Math.random() * 300);
    drive = await crash(drive);
  }
  await openTransferList(drive.page);
  faults.clear();
  faults.plan('/', { kind: 'cut' }, forEver);
  await delay(3000);
  faults.clear();
  await button(drive.page, '已完成 2').waitFor(patiently);
  await button(drive.page, '全部任务 2').waitFor();
  expect(localTree(downloads(drive))).toEqual(wanted);
  expect(inCloud(drive)).toEqual({ ...wanted, ...localTree(source) });
});

it('fetches a file again that was in its place, but not yet on the disk, when the power went', async () => {
  const faults = new Faults();
  const contents = { 'whole.mp4': randomBytes(2_000_000), 'damaged.mp4': randomBytes(2_000_000) };
  const drive = await openDrive({
    intercept: faults.intercept,
    fill: (desktop) => fillDrive(desktop, contents),
  });
  faults.plan('/download', { kind: 'cut' }, forEver);
  for (const name of Object.keys(contents)) await downloadItem(drive.page, name);
  await expect
    .poll(() => recordedStates(drive.page))
    .toEqual({ 'whole.mp4': 'process', 'damaged.mp4': 'process' });

  faults.plan('DiskFileBatchDownload', { kind: 'cut' }, forEver);
  const restarted = crash(drive);
  await drive.client.ended;
  const pathOf = (name: string) => join(downloads(drive), name);
  for (const [name, content] of Object.entries(contents)) {
    await placeWithoutFlush(pathOf(name), content);
  }
  damage(pathOf('damaged.mp4'));
  const { ino } = statSync(pathOf('whole.mp4'));
  faults.clear();
  const { page } = await restarted;
  await openTransferList(page);
  await button(page, '已完成 2').waitFor(patiently);
  expect(localTree(downloads(drive))).toEqual(inCloud(drive));
  expect(statSync(pathOf('whole.mp4')).ino).toBe(ino);
});

/** The engine's last steps for a large file, up to the moment when it waits for the disk. */
async function placeWithoutFlush(target: string, content: Buffer): Promise<void> {
  const sha1 = createHash('sha1').update(content).digest('hex');
  const file = PartialFile.open(target, sha1, content.length);
  file.write(content, 0);
  await expect(file.complete(false, AbortSignal.abort())).rejects.toThrow();
  file.close();
}

/** As a power cut does it: the file looks untouched. */
function damage(path: string): void {
  const { atime, mtime } = statSync(path);
  writeFileSync(path, 'x', { flag: 'r+' });
  utimesSync(path, atime, mtime);
}
