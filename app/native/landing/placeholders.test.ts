/*
 * Plays the file manager: takes placeholders out of their folder with real file operations, and
 * checks which folder is reported to whom. `Placeholders` notices a take by watching its folder or
 * by looking at intervals, so the tests poll for the callback instead of expecting it at once. The
 * home is a new folder for each test, and /dev/shm serves as the other disk. Changing HOME during
 * a test steers where the search for a copy begins.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { Placeholders } from './placeholders';

const limits = vi.hoisted(() => ({ watches: true }));

vi.mock(import('node:fs'), async (original) => {
  const fs = await original();
  const watch = ((...args: Parameters<typeof fs.watch>) => {
    // The constructor catches this and looks every 500 milliseconds instead.
    if (!limits.watches) throw new Error('ENOSPC');
    return fs.watch(...args);
  }) as typeof fs.watch;
  return { ...fs, watch };
});

let home: string;

beforeEach(() => {
  home = newFolder(tmpdir());
  vi.stubEnv('ZYVO_DATA', join(home, '.config'));
  vi.stubEnv('HOME', home);
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', '');
  vi.stubEnv('XDG_RUNTIME_DIR', home);
  onTestFinished(() => void vi.unstubAllEnvs());
});

function newFolder(place: string): string {
  const folder = mkdtempSync(join(place, 'landing-'));
  // With force, a folder that went earlier, such as one inside a removed home, is no failure.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/** What a file manager does with a file that it takes into a folder. */
type Take = (path: string, target: string) => void;
const move: Take = (path, target) => renameSync(path, target);
const copy: Take = (path, target) => copyFileSync(path, target);
/**
 * The copy is complete before the original goes, so whoever notices the loss can already find it.
 * The open file then counts as deleted, which starts the search.
 */
const moveToOtherDisk: Take = (path, target) => {
  copy(path, target);
  rmSync(path);
};

// Each row is found in its own way: a move by the name that the system gives the open file, a copy
// by looking again and again, and the other disk by a search once the file is deleted.
it.each<[string, Take, () => string]>([
  ['moved anywhere', move, () => join(home, 'some/where/deep')],
  ['copied into a folder that people see', copy, () => join(home, 'Desktop')],
  ['moved to another disk', moveToOtherDisk, () => join(newFolder('/dev/shm'), 'photos/2024')],
])(
  'tells each time into which folder it was %s, and is gone from there',
  async (_, take, where) => {
    const placeholders = Placeholders.make('drag')!;
    const folder = where();
    mkdirSync(folder, { recursive: true });
    // For a target such as /dev/shm/landing-x/photos/2024 the home becomes the photos folder, and
    // the search near the home also looks into the folders directly inside it.
    if (take === moveToOtherDisk) vi.stubEnv('HOME', dirname(folder));
    const landed = vi.fn();
    // The second round gets another placeholder, and the calls add up: one after the first round,
    // two after the second.
    for (const times of [1, 2]) {
      const placeholder = placeholders.standFor(landed);
      take(placeholder.path, join(folder, basename(placeholder.path)));
      // A copy leaves the original where it was, so nothing shows that it was taken until somebody
      // searches.
      if (take === copy) void placeholder.findCopy();
      await expect.poll(() => landed.mock.calls).toEqual(Array(times).fill([folder]));
      expect(readdirSync(folder)).toEqual([]);
      await expect.poll(() => existsSync(placeholder.path)).toBe(true);
    }
  },
);

it('looks by itself where the system watches no more folders', async () => {
  limits.watches = false;
  // The switch is shared by the whole file and has to be back on for the tests that follow.
  onTestFinished(() => void (limits.watches = true));
  const landed = vi.fn();
  const placeholder = Placeholders.make('drag')!.standFor(landed);
  move(placeholder.path, join(home, basename(placeholder.path)));
  await expect.poll(() => landed.mock.calls).toEqual([[home]]);
});

it('leaves nothing in the trash, and tells nobody', async () => {
  const landed = vi.fn();
  const placeholder = Placeholders.make('drag')!.standFor(landed);
  const [files, info] = [join(home, 'Trash/files'), join(home, 'Trash/info')];
  [files, info].forEach((folder) => mkdirSync(folder, { recursive: true }));
  const name = basename(placeholder.path);
  // Must lie there before the move: the note beside the file is what tells the trash from an
  // ordinary folder.
  writeFileSync(join(info, `${name}.trashinfo`), '[Trash Info]\n');
  move(placeholder.path, join(files, name));
  // Both are emptied in one go, without a pause between them. Once they are empty it is settled
  // whether the callback runs, so the check after this can't come too early.
  await expect.poll(() => [...readdirSync(files), ...readdirSync(info)]).toEqual([]);
  expect(landed).not.toHaveBeenCalled();
});

it('tells for whom it was taken when a busy file manager does so after later drags', async () => {
  const placeholders = Placeholders.make('drag')!;
  const [first, second] = [vi.fn(), vi.fn()];
  // Each placeholder keeps its own callback, so a later drag doesn't change whom this one tells.
  const dragged = placeholders.standFor(first);
  placeholders.standFor(second);
  move(dragged.path, join(home, basename(dragged.path)));
  await expect.poll(() => first.mock.calls).toEqual([[home]]);
  expect(second).not.toHaveBeenCalled();
});

it('looks on for one that went to another disk when the next has landed nearby', async () => {
  const disk = newFolder('/dev/shm');
  // Three folders deep is more than the nearby search reaches, which ends one level below the
  // home. The longer search, level by level, has to find it.
  const [far, near] = [join(disk, 'some/where/deep'), newFolder(home)];
  mkdirSync(far, { recursive: true });
  vi.stubEnv('HOME', disk);
  const landed = vi.fn();
  const placeholder = Placeholders.make('drag')!.standFor(landed);
  const name = basename(placeholder.path);
  moveToOtherDisk(placeholder.path, join(far, name));
  // The file is laid again just before the search begins. Looking every millisecond lets the next
  // move happen while that search is still under way.
  await expect.poll(() => existsSync(placeholder.path), { interval: 1 }).toBe(true);
  move(placeholder.path, join(near, name));
  // Either may be reported first, hence the sorting.
  await expect.poll(() => landed.mock.calls.flat().sort()).toEqual([far, near].sort());
});

it('takes the place of one that a crash has left behind, and leaves that of a client that still ends', () => {
  const { nextPath } = Placeholders.make('drag')!;
  const folder = dirname(nextPath);
  // The parent process is running and so has a folder in /proc. The other number is higher than
  // Linux gives to any process.
  const [ending, crashed] = [String(process.ppid), '999999999'];
  [ending, crashed].forEach((owner) => mkdirSync(join(folder, '..', owner)));
  const next = Placeholders.make('drag')!;
  // Both calls share this process's folder, and the second empties it first, so a single file is
  // left.
  expect(readdirSync(folder)).toEqual([basename(next.nextPath)]);
  expect(readdirSync(dirname(folder)).sort()).toEqual([ending, basename(folder)].sort());
});
