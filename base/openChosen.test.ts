/*
 * Checks which links are followed when a file is opened or made, by giving links and targets
 * another owner. Each test gets a fresh folder where `private/a` and `shared/a` contain their own
 * names, so the text read tells which file was opened. Tests that change owners are skipped unless
 * run as root.
 */
import {
  chownSync,
  closeSync,
  lchownSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { openChosen, openNew } from './openChosen';

const SOMEBODY = 12_345;
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'chosen-'));
  mkdirSync(join(folder, 'private'));
  mkdirSync(join(folder, 'shared'));
  for (const place of ['private/a', 'shared/a']) writeFileSync(join(folder, place), place);
  return () => rmSync(folder, { recursive: true });
});

function read(place: string): string {
  const file = openChosen(join(folder, place));
  try {
    return readFileSync(file, 'utf8');
  } finally {
    closeSync(file);
  }
}

function layLink(place: string, target: string): void {
  rmSync(join(folder, place), { recursive: true, force: true });
  symlinkSync(target, join(folder, place));
}

// Only an administrator can lay a link in somebody else's name.
it.skipIf(process.getuid?.() !== 0).each([
  ['the file', 'shared/a', '../private/a'],
  ['its folder', 'shared', 'private'],
])('follows no link that somebody else has laid in the place of %s', (_what, place, target) => {
  expect(read('shared/a')).toBe('shared/a');
  layLink(place, target);
  expect(read('shared/a')).toBe('private/a');
  // Changes the owner of the link itself; `chownSync` would follow it to the target.
  lchownSync(join(folder, place), SOMEBODY, SOMEBODY);
  expect(() => read('shared/a')).toThrow();
  // Link and target now have one owner, so the link may lead there.
  chownSync(join(folder, 'private/a'), SOMEBODY, SOMEBODY);
  expect(read('shared/a')).toBe('private/a');
});

// The folder of a download, for instance, while its files come.
it.skipIf(process.getuid?.() !== 0)(
  'makes no file where a link of somebody else leads to the user',
  () => {
    const make = () => closeSync(openNew(join(folder, 'shared/new')));
    layLink('shared', 'private');
    make();
    rmSync(join(folder, 'private/new'));
    lchownSync(join(folder, 'shared'), SOMEBODY, SOMEBODY);
    expect(make).toThrow();
    // The file is made before the way is checked, so the throw alone doesn't show that it was
    // removed again.
    expect(readdirSync(join(folder, 'private'))).toEqual(['a']);
    // For a new file the owner of its folder counts, not that of the file.
    chownSync(join(folder, 'private'), SOMEBODY, SOMEBODY);
    make();
  },
);

it('follows the links of the user, however many there are', () => {
  renameSync(join(folder, 'private'), join(folder, 'moved'));
  layLink('private', join(folder, 'moved'));
  // Reading passes two links, one relative and one absolute: shared/a to private/a, then private
  // to moved.
  layLink('shared/a', '../private/a');
  expect(read('shared/a')).toBe('private/a');
});
