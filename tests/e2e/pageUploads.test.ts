import { hash, randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it, onTestFinished } from 'vitest';
import { cloudTree, dropPaths, localTree, writeTree } from './harness';
import { openUploadingPage } from './harness/uploadingPage';

const PIECE = 512 * 1024;
const patience = { timeout: 60_000 };

function localFolder(contents: Record<string, string | Buffer>): string {
  const folder = mkdtempSync(join(tmpdir(), 'page-uploads-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeTree(folder, contents);
  return folder;
}

async function choose(page: Page, button: string, path: string): Promise<void> {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.click(button)]);
  await chooser.setFiles(path);
}

function expectStates(page: Page, ...states: string[]) {
  const read = () => page.evaluate(() => window.engine.tasks.map((task) => task.getState()));
  return expect.poll(read, patience).toEqual(states);
}

it('sends a file and folders in pieces, each piece once, across pauses', async () => {
  let pieces = 0;
  let gate = Promise.resolve();
  const { page, service, user, log, close } = await openUploadingPage(({ method, url }) => {
    if (method !== 'POST' || !url?.endsWith('247121')) return undefined;
    pieces += 1;
    return gate;
  });
  onTestFinished(close);
  const local = localFolder({
    'film.bin': randomBytes(20 * PIECE + 77),
    'trip/large.bin': randomBytes(9 * PIECE),
    'trip/one piece.bin': randomBytes(PIECE),
    'trip/empty.txt': '',
    'trip/第一天/a/b/note.txt': 'deep',
    ...Object.fromEntries([...'abcdefgh'].map((name) => [`trip/${name}/${name}.txt`, name])),
    'dropped/nothing/': '',
    'dropped/inner/two pieces.bin': randomBytes(PIECE + 1),
    'photo.jpg': await sharp({ create: { width: 8, height: 6, channels: 3, background: 'red' } })
      .withExif({ IFD3: { GPSLongitude: '113/1 56/1 24/1', GPSLongitudeRef: 'E' } })
      .jpeg()
      .toBuffer(),
  });

  /** Pauses while four pieces are on their way, and resumes when their answers have come. */
  async function uploadWithPause(button: string, name: string, ...earlier: string[]) {
    let open = () => {};
    gate = new Promise((resolve) => (open = resolve));
    pieces = 0;
    await choose(page, button, join(local, name));
    await expect.poll(() => pieces, patience).toBe(4);
    await page.evaluate(() => window.engine.webUploader.taskQueue!.pause());
    open();
    await page.waitForFunction(() => {
      const task = window.engine.tasks.at(-1)!;
      const files = 'getLog' in task ? [task] : (task.getSubTasks() as never[]);
      return (
        files
          .flatMap((file) => file.getLog())
          .join()
          .split('hodding').length === 5
      );
    });
    await expectStates(page, ...earlier, 'pause');
    expect(pieces).toBe(4);
    await page.evaluate(() => window.engine.webUploader.taskQueue!.restart());
    await expectStates(page, ...earlier, 'done');
  }

  await uploadWithPause('#files', 'film.bin');
  expect(pieces).toBe(21);
  await uploadWithPause('#folder', 'trip', 'done');
  expect(pieces).toBe(9);
  await dropPaths(page, page.locator('#files'), [join(local, 'dropped'), join(local, 'photo.jpg')]);
  await expectStates(page, 'done', 'done', 'done', 'done');

  expect(cloudTree(service, user.mainFolder)).toEqual(localTree(local));
  const details = await page.evaluate(() => window.engine.tasks[3]!.getFileNode().getExtInfo());
  expect(details).toMatchObject({ longitude: expect.closeTo(113.94) as number, width: 8 });
  await expect.poll(() => log.join('\n')).toContain(`action 2, code 0: ${20 * PIECE + 77} bytes`);
  await page.evaluate(() => window.engine.speedTest.detectNetwork());
  expect(await page.evaluate(() => window.engine.speedTest.run())).toBeGreaterThan(0);
});

it('sends a file by form where files cannot be sliced, and again after a refusal', async () => {
  const { page, service, user, close } = await openUploadingPage();
  onTestFinished(close);
  await page.addInitScript('delete Blob.prototype.slice');
  await page.reload();
  const content = randomBytes(3 * PIECE + 5);
  await page.setInputFiles(
    'input',
    join(localFolder({ '季度 报告.bin': content }), '季度 报告.bin'),
  );

  const cookies = await page.context().cookies();
  await page.context().clearCookies();
  await page.click('#files');
  await expectStates(page, 'error');
  expect(await page.evaluate(() => window.engine.tasks[0]!.getErrorInfo().ret)).toBe(190051);

  await page.context().addCookies(cookies);
  await page.evaluate(() => window.engine.webUploader.taskQueue!.restart());
  await expectStates(page, 'done');
  expect(cloudTree(service, user.mainFolder)).toEqual({ '季度 报告.bin': hash('sha1', content) });
});
