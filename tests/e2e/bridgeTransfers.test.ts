/*
 * Sends three small files from a page into a drive folder, fetches them back and compares their
 * contents. The one desktop is started before the test and removed after it.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startDesktop, transferInPage, type TestDesktop } from './harness';

let desktop: TestDesktop;

beforeAll(async () => {
  desktop = await startDesktop();
});
// If the start has failed, desktop is still undefined, and the optional call spares a second
// error.
afterAll(() => desktop?.remove());

it('sends files and fetches them again without once blocking the window', async () => {
  const local = join(desktop.dataFolder, 'local');
  const fetchTo = join(desktop.dataFolder, 'fetched');
  mkdirSync(local);
  // Not in its normal form: the window's handles must find their jobs all the same.
  const paths = ['a.txt', 'b.ts', 'c.jpg'].map((name) => `${local}//${name}`);
  for (const path of paths) writeFileSync(path, `content of ${path}`);
  const { mainFolder: folder } = await desktop.service.signInUser('mira');
  desktop.service.addFile(folder, 'shown.txt');
  const page = await (await desktop.start()).window('app');
  await page.getByRole('option').waitFor();

  const { questions } = await transferInPage(page, { paths, folder, fetchTo });

  // Every file is expected in a folder named after its position: 'b.ts' at fetched/1/b.ts.
  const fetched = paths.map((path, id) => join(fetchTo, String(id), basename(path)));
  expect(fetched.map((path) => readFileSync(path, 'utf8'))).toEqual(
    paths.map((path) => `content of ${path}`),
  );
  expect(questions).toBe(0);
});
