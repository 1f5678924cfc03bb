/*
 * Puts uploads and downloads through kills, reloads, pauses and a cut service, then compares what
 * arrived with what was sent. Delays planned on the service stretch the transfers so that
 * interruptions fall in the middle of them, and random waits vary the moment. A crash yields a new
 * desktop, so drive is assigned again and closures read it when called. The first test compares
 * whole trees; the second counts copies by content, because the folders change meanwhile.
 */
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { beforeEach, expect, it, onTestFailed } from 'vitest';
import { Faults } from '@service/faults';
import {
  button,
  crash,
  downloadItem,
  dropPaths,
  fillDrive,
  inCloud,
  localTree,
  openDrive,
  openTransferList,
  recordedStates,
  writeTree,
  type TestDesktop,
} from './harness';
import { randomNumbers } from '../randomWalks';

const patiently = { timeout: 90_000, interval: 300 };
const forEver = 1_000_000;
let random: () => number;

beforeEach(() => {
  // The seed is printed on failure, so that the same random choices can be made again by putting
  // it in here.
  const seed = Date.now();
  random = randomNumbers(seed);
  onTestFailed(() => console.error(`The seed was ${seed}`));
});

const downloads = ({ home }: TestDesktop) => join(home, 'Downloads');

it('ends mixed transfers right, although the client is killed again and again and the service is away', async () => {
  const faults = new Faults();
  // Index 37 becomes Up/1/1/37.dat with 2000 bytes; the six files whose index ends in 0 get
  // 3,000,000 bytes each.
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
    // Each round waits for at least one file more than before. With all 60 there already, min(61,
    // 60) lets it pass at once instead of waiting for a 61st.
    await expect
      .poll(() => arrived().length, { ...patiently, interval: 30 })
      .toBeGreaterThanOrEqual(Math.min(before + 1, 60));
    await delay(random() * 300);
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

it('brings each copy once through pauses, reloads and crashes, while another machine changes the folders', async () => {
  const faults = new Faults();
  // Few names and few contents: neither tells one file from another.
  const contents = [2_500_000, 3000, 3000, 200_000].map((size) => randomBytes(size));
  // Index 17 gives Up/1/2/Up1.dat with contents[(17 + 1) % 4], the third. Without index >> 4,
  // folder and contents would both follow index % 4, and each folder right below the top would
  // hold a single content.
  const files = (top: string) =>
    Object.fromEntries(
      Array.from({ length: 48 }, (_, index) => [
        `${top}/${index % 4}/${index % 3}/${top}${Math.floor(index / 12)}.dat`,
        contents[(index + (index >> 4)) % 4]!,
      ]),
    );
  let drive = await openDrive({
    intercept: faults.intercept,
    fill: (desktop) => fillDrive(desktop, { ...files('Down'), 'Down/other/': '', 'Away/': '' }),
  });
  const { service, user } = drive;
  const source = join(drive.home, 'source');
  writeTree(source, files('Up'));
  const countOf = (shas: string[]) =>
    Object.fromEntries(
      [...new Set(shas)].sort().map((sha) => [sha, shas.filter((each) => each === sha).length]),
    );
  const inTree = (tree: Record<string, string>) =>
    countOf(Object.values(tree).filter((sha) => sha !== 'folder'));
  // Twelve copies of each of the four contents. Down is built from the same buffers, so these
  // counts serve for both directions.
  const wanted = inTree(localTree(source));

  interface CloudFile {
    file_id: string;
    filename: string;
    src_pdir_key: string;
    sha: string;
  }
  // Finds files by the start of their names, wherever they lie. With isDeletedToo the last
  // condition is bound to 1 and lets recycled files through as well.
  const cloudFiles = (top: string, isDeletedToo = false) =>
    service.store.database
      .prepare<unknown[], CloudFile>(
        `SELECT files.key AS file_id, files.name AS filename, sha, folders.key AS src_pdir_key
         FROM files LEFT JOIN folders ON folders.id = files.folder
         WHERE files.name LIKE ? AND (files.recycled IS NULL OR ?)`,
      )
      .all(`${top}%`, Number(isDeletedToo));
  const keyOf = (name: string) =>
    service.store.database.prepare('SELECT key FROM folders WHERE name = ?').pluck().get(name);
  const oneOf = (top: string) => {
    const found = cloudFiles(top);
    return found[Math.floor(random() * found.length)];
  };
  /** A file is moved, another renamed, and a third deleted. */
  const changeElsewhere = async (top: string, dst_pdir_key: string) => {
    // Undefined when nothing is left. Past that check the later picks find a file too, since the
    // moved one stays among the candidates; each is drawn anew, so one file may be picked twice.
    const moved = oneOf(top);
    if (!moved) return;
    const { file_id, filename, src_pdir_key } = moved;
    const file_list = [{ file_id, filename }];
    await user.command('DiskDirFileBatchMove', { src_pdir_key, dst_pdir_key, file_list });
    // The new name keeps its start, or cloudFiles would lose sight of the file.
    const renamed = { file_id: oneOf(top)!.file_id, filename: `${top}-${random()}` };
    await user.command('DiskFileRename', renamed);
    await user.command('DiskDirFileBatchDelete', { file_list: [{ file_id: oneOf(top)!.file_id }] });
  };

  faults.plan('/download', { kind: 'delay', milliseconds: 1500 }, forEver);
  faults.plan('/upload', { kind: 'delay', milliseconds: 1500 }, forEver);
  await downloadItem(drive.page, 'Down');
  await dropPaths(drive.page, [join(source, 'Up')]);
  await expect.poll(async () => Object.keys(await recordedStates(drive.page))).toHaveLength(2);
  const interruptions = ['pause', 'reload', 'crash', 'pause', 'reload', 'crash'];
  for (const interruption of interruptions) {
    await delay(random() * 1500);
    await changeElsewhere('Up', keyOf('Away') as string);
    await changeElsewhere('Down', keyOf('other') as string);
    if (interruption === 'reload') await drive.page.reload();
    if (interruption === 'crash') drive = await crash(drive);
    await openTransferList(drive.page);
    const pause = button(drive.page, '暂停全部');
    if (interruption !== 'pause' || !(await pause.isVisible())) continue;
    await pause.click();
    await delay(random() * 500);
    // All that was still to come may have failed by then.
    await drive.page
      .getByRole('button', { name: /开始全部|重试失败项/ })
      .first()
      .click();
  }
  faults.clear();
  // What was deleted before its turn can't come: a retry brings what the folder holds by now.
  await expect
    .poll(async () => {
      const retry = button(drive.page, '重试失败项');
      // The button may vanish between the look and the click, so either failure is swallowed and
      // the next poll tries again.
      if (await retry.isEnabled().catch(() => false)) await retry.click().catch(() => {});
      return button(drive.page, '已完成 2').count();
    }, patiently)
    .toBe(1);

  // Also what was deleted had come once, and nothing of it comes again.
  expect(countOf(cloudFiles('Up', true).map(({ sha }) => sha))).toEqual(wanted);
  const here = localTree(downloads(drive));
  // A bracket counts only in the first part of the path: Down(1)/0/1/Down0.dat would be a second
  // copy of the download, while a bracket in a deeper name is allowed.
  expect(Object.keys(here).filter((path) => /\.zv|^[^/]*\(/.test(path))).toEqual([]);
  const found = inTree(here);
  const kept = countOf(cloudFiles('Down').map(({ sha }) => sha));
  // Files deleted before their turn may be missing here, so the count lies in a range: with 2 of
  // 12 deleted, between 10 and 12 copies.
  for (const [sha, count] of Object.entries(wanted)) {
    expect(found[sha]).toBeGreaterThanOrEqual(kept[sha] ?? 0);
    expect(found[sha]).toBeLessThanOrEqual(count);
  }
});
