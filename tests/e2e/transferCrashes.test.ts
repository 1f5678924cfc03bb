import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { expect, it } from 'vitest';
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
