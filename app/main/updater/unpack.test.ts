/*
 * Builds small archives, unpacks them in a temporary folder and looks at what has reached the
 * disk. The first two tests share `unpackEntry`, which makes an archive of a single entry; the
 * last packs several files, since it is about writers that run side by side.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { ZipFile } from 'yazl';
import { unpack } from './unpack';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'unpack-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

/** `name` replaces the harmless name of the same length that the zip library asks for. */
async function unpackEntry(name: string, mode = 0o100644): Promise<void> {
  const harmless = 'x'.repeat(name.length);
  const zip = new ZipFile();
  zip.addBuffer(Buffer.from('/etc/passwd'), harmless, { mode, compress: false });
  zip.end();
  // In latin1 each byte is one character, so the binary parts survive the way to text and back.
  // The equal length keeps the offsets in the archive right.
  const bytes = (await buffer(zip.outputStream)).toString('latin1').replaceAll(harmless, name);
  writeFileSync(join(folder, 'a.zip'), bytes, 'latin1');
  await unpack(join(folder, 'a.zip'), join(folder, 'inside'));
}

it('puts entries into the folder', async () => {
  await unpackEntry('deep/er/file');
  expect(readFileSync(join(folder, 'inside/deep/er/file'), 'utf8')).toBe('/etc/passwd');
});

it.each<[string, number?]>([
  ['../evil'],
  ['a/../../evil'],
  ['/tmp/unpack-evil'],
  ['link', 0o120777],
])('refuses an entry that leaves it: %s', async (name, mode) => {
  await expect(unpackEntry(name, mode)).rejects.toThrow();
  // Both relative names resolve from `inside` to this place.
  expect(existsSync(join(folder, 'evil'))).toBe(false);
  expect(existsSync('/tmp/unpack-evil')).toBe(false);
});

it('tells why it failed when files beside the failed one are still on their way', async () => {
  const zip = new ZipFile();
  for (const name of ['taken', 'b', 'c', 'd', 'e', 'f']) {
    // Random bytes hardly compress, so these files are still being written when the tiny `taken`
    // meets the file that exists already.
    zip.addBuffer(randomBytes(name === 'taken' ? 1 : 4_000_000), name);
  }
  zip.end();
  writeFileSync(join(folder, 'a.zip'), await buffer(zip.outputStream));
  writeFileSync(join(folder, 'taken'), '');
  await expect(unpack(join(folder, 'a.zip'), folder)).rejects.toThrow('EEXIST');
  // The full size shows that `unpack` rejected only after the other writers had ended.
  expect(statSync(join(folder, 'f')).size).toBe(4_000_000);
});
