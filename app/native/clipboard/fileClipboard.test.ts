/*
 * Tests `FileClipboard` against a clipboard kept in one variable, so that several clients, and the
 * other programs that the helpers play, share it. A paste outside is a real rename of the offered
 * file into a temporary folder, after which the clipboard is left alone, emptied or refilled. The
 * client notices pastes and losses asynchronously, so the tests poll for their effects.
 */
import { existsSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { Formats } from './clipboardOwner';
import { FileClipboard } from './fileClipboard';
import type { SystemClipboard } from './systemClipboard';

/** One clipboard for all programs of a desktop. */
let held: { formats: Formats; lost: () => void } | undefined;

/**
 * As with the real one, `release` doesn't call `lost`, and `types` answers undefined when nothing
 * is there.
 */
const system = {
  offer: (formats: Formats, lost: () => void) => void (held = { formats, lost }),
  release: () => void (held = undefined),
  types: async () => held && Object.keys(held.formats),
  read: async (type: string) => held?.formats[type],
} as unknown as SystemClipboard;

let folder: string;

beforeEach(() => {
  held = undefined;
  folder = mkdtempSync(join(tmpdir(), 'clipboard-'));
  vi.stubEnv('ZYVO_DATA', folder);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true, force: true });
  });
});

/** Another program takes the clipboard, or empties it. */
function replace(formats?: Formats): void {
  // The new content must be in place before `lost` runs: the client looks at the clipboard at once
  // to tell a paste from a foreign copy.
  const { lost } = held!;
  held = formats && { formats, lost: () => {} };
  lost();
}

/** What a file manager does with files that were cut; answers where they are now. */
function pasteOutside(): string {
  const path = fileURLToPath(held!.formats['text/uri-list']!.trim());
  const target = join(folder, basename(path));
  renameSync(path, target);
  return target;
}

it('brings back cloud items to the client that copied them only', async () => {
  const client = new FileClipboard(system);
  client.copy(5, () => {});
  expect(await client.getPasteValue()).toEqual({ type: 'placeHolder', context: 5 });
  expect(await new FileClipboard(system).getPasteValue()).toEqual({ type: 'none' });
});

it.each<[string, (pasted: string) => void]>([
  ['leave the clipboard alone', () => {}],
  ['empty it', () => replace()],
  ['offer what they moved', (path) => replace({ 'text/uri-list': pathToFileURL(path).href })],
])('tells of every paste in file managers that %s', async (_, finish) => {
  const client = new FileClipboard(system);
  const [pasted, abandoned] = [vi.fn(), vi.fn()];
  client.copy(5, pasted);
  // The second round shows that a copy can be pasted again: the rename fails unless a file lies at
  // the offered address once more.
  for (const times of [1, 2]) {
    const path = pasteOutside();
    finish(path);
    await expect.poll(() => pasted.mock.calls).toEqual(Array(times).fill([5, folder]));
    expect(existsSync(path)).toBe(false);
    await expect.poll(() => held?.formats['application/x-zyvo-items']).toBeDefined();
    expect(await client.getPasteValue()).toEqual({ type: 'placeHolder', context: 5 });
  }
  // A cut ends with its first paste, and `abandoned` stays silent because the items did arrive.
  client.cut(6, pasted, abandoned);
  finish(pasteOutside());
  await expect.poll(() => pasted.mock.lastCall).toEqual([6, folder]);
  expect(await client.getPasteValue()).toEqual({ type: 'none' });
  expect(abandoned).not.toHaveBeenCalled();
});

it('leaves alone what was copied elsewhere right after a paste', async () => {
  const client = new FileClipboard(system);
  client.copy(5, () => {});
  pasteOutside();
  replace();
  // Lets the client take its first look, at an empty clipboard, before the text arrives. Its
  // second look finds the text, so it doesn't offer the copy again over it.
  await new Promise(setImmediate);
  held = { formats: { UTF8_STRING: 'a text' }, lost: () => {} };
  await expect.poll(() => client.getPasteValue()).toEqual({ type: 'none' });
  expect(held.formats).toEqual({ UTF8_STRING: 'a text' });
});

it('lets cut items go once: after their paste, or when other files take their place', async () => {
  const client = new FileClipboard(system);
  const abandoned = vi.fn();
  client.cut(6, () => {}, abandoned);
  // A failed paste keeps the cut items for another try; only `done` without an error uses them up.
  (await client.paste()).done(new Error('The folder is full'));
  expect(await client.getPasteValue()).toEqual({ type: 'cutPlaceHolder', context: 6 });
  (await client.paste()).done();
  expect(await client.getPasteValue()).toEqual({ type: 'none' });

  client.cut(7, () => {}, abandoned);
  // Of these four lines one names a local file: the comment, the file on another host and the web
  // address drop out, and `%20` becomes a space.
  const content = '# comment\r\nfile:///a%20b\r\nfile://elsewhere/c\r\nhttp://d/\r\n';
  replace({ 'text/uri-list': content });
  await expect.poll(() => abandoned.mock.calls.length).toBe(1);
  expect(await client.getPasteValue()).toEqual({ type: 'file', context: ['/a b'] });
});
