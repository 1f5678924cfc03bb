/*
 * Checks where a copy is looked for, against a made-up table of mounts instead of the machine's
 * own. `placeWithCopy` writes that table into `system`, which the mocked modules read whenever
 * they are asked. The searches themselves run unchanged on real folders, so a case differs from
 * the next just in its mounts, in what a file manager shows and in whether servers answer.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { findNear, searchDisks } from './findCopy';

/**
 * Hoisted, because the mocks below are moved above the imports and need it by then.
 */
const system = vi.hoisted(() => ({ mounts: '', shown: [] as string[], answers: true }));

vi.mock(import('./fileManagers'), async (original) => ({
  ...(await original()),
  shownByNautilus: async () => system.shown,
}));

vi.mock(import('@base/mounts'), async (original) => {
  const mounts = await original();
  // Reads the table at each call, since a test fills it in long after the mock was made.
  const currentMounts = () => mounts.readMounts(system.mounts);
  return { ...mounts, currentMounts, serverAnswers: async () => system.answers };
});

it.each<[string, string[], boolean]>([
  ['a second disk', ['/dev/sdb1 PLACE ext4'], true],
  [
    'a disk that was mounted at the first look',
    ['systemd-1 PLACE autofs', '/dev/sdb1 PLACE ext4'],
    true,
  ],
  ['a server', ['nas:/photos PLACE nfs4'], false],
  ['what only a program knows', ['bucket PLACE fuse.store'], false],
  ['what a look would mount', ['systemd-1 PLACE autofs'], false],
])(
  'looks for a copy where people have disks, and never waits for a server: %s',
  async (_, table, isFound) => {
    const { home, disk } = placeWithCopy(table);
    expect(await findNear(join(home, 'copy.txt'))).toBe(
      isFound ? join(disk, 'copy.txt') : undefined,
    );
  },
);

it.each([true, false])(
  'looks into a folder on a server that a file manager shows only if that answers: %s',
  async (answers) => {
    const { home, disk } = placeWithCopy(['nas:/photos PLACE nfs4']);
    // With an answer the folder is searched as one that is shown. Without one it is dropped there,
    // and as a mount of type nfs4 it isn't near either, so nothing is found.
    [system.shown, system.answers] = [[disk], answers];
    onTestFinished(() => void (system.shown = []));
    const copy = await findNear(join(home, 'copy.txt'));
    expect(copy).toBe(answers ? join(disk, 'copy.txt') : undefined);
  },
);

it.each([
  ['nas:/photos PLACE nfs4', true],
  ['systemd-1 PLACE autofs', false],
])('has another program look on servers that are mounted: %s', async (row, isFound) => {
  const { home, disk } = placeWithCopy([row]);
  // The search stays wanted throughout, so just a find or the time limit ends it.
  const copy = await searchDisks(join(home, 'copy.txt'), () => true);
  expect(copy).toBe(isFound ? join(disk, 'copy.txt') : undefined);
});

/** A home, and beside it what the system's table of mounts calls PLACE, with the copy in it. */
function placeWithCopy(table: string[]): { home: string; disk: string } {
  const folder = mkdtempSync(join(tmpdir(), 'landing-'));
  onTestFinished(() => {
    rmSync(folder, { recursive: true });
    vi.unstubAllEnvs();
  });
  // The copy lies beside the home, not in it: looking through the home alone can't find it.
  const [home, disk] = [join(folder, 'home'), join(folder, 'disk')];
  [home, disk].forEach((each) => mkdirSync(each));
  vi.stubEnv('HOME', home);
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', '');
  vi.stubEnv('XDG_RUNTIME_DIR', home);
  // The row "nas:/photos PLACE nfs4" becomes "nas:/photos /tmp/landing-x/disk nfs4" for a folder
  // /tmp/landing-x.
  system.mounts = ['/dev/sda1 / ext4', ...table].join('\n').replaceAll('PLACE', disk);
  writeFileSync(join(disk, 'copy.txt'), '');
  return { home, disk };
}
