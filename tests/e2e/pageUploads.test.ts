/*
 * Drives the upload engine of a web page in a browser against a test service, through file
 * choosers and drops. The tests read the engine's tasks at window.engine for states, logs and
 * error codes, and compare the tree in the cloud with the local one at the end. Requests are held
 * or broken by an interceptor given to openUploadingPage, so that a pause, a lost line or a
 * changed file falls at a known point of the upload. Each test opens a page of its own and hands
 * its close to onTestFinished.
 */
import { hash, randomBytes } from 'node:crypto';
import { appendFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, it, onTestFinished } from 'vitest';
import { Faults } from '@service/faults';
import { cloudTree, dropPaths, localTree, writeTree } from './harness';
import type { WebFileTask } from '@resting/uploads/webFileTask';
import { openUploadingPage } from './harness/uploadingPage';

/**
 * 524,288 bytes. File sizes below are built from it, so that the number of piece requests can be
 * told beforehand.
 */
const PIECE = 512 * 1024;
const patience = { timeout: 60_000 };

function localFolder(contents: Record<string, string | Buffer>): string {
  const folder = mkdtempSync(join(tmpdir(), 'page-uploads-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeTree(folder, contents);
  return folder;
}

/**
 * The wait for the chooser starts together with the click, since an event that fires before anyone
 * listens would be missed.
 */
async function choose(page: Page, button: string, ...paths: string[]): Promise<void> {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.click(button)]);
  await chooser.setFiles(paths);
}

/**
 * Compares the whole list in the order of the tasks, so a task too many or too few fails as well
 * as a wrong state.
 */
function expectStates(page: Page, ...states: string[]) {
  const read = () => page.evaluate(() => window.engine.tasks.map((task) => task.getState()));
  return expect.poll(read, patience).toEqual(states);
}

it('sends a file and folders in pieces, each piece once, across pauses', async () => {
  let pieces = 0;
  let gate = Promise.resolve();
  // Counts piece requests and holds their answers. The gate is read anew at each request, so
  // uploadWithPause can replace it between uploads, while requests that already wait keep the old
  // one.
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
    'trip/a\\b "c".txt': 'strange',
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
    // The promise runs its function at once, so open already lets go of this gate before any file
    // is chosen.
    gate = new Promise((resolve) => (open = resolve));
    pieces = 0;
    await choose(page, button, join(local, name));
    await expect.poll(() => pieces, patience).toBe(4);
    await page.evaluate(() => window.engine.webUploader.taskQueue!.pause());
    open();
    await page.waitForFunction(() => {
      const task = window.engine.tasks.at(-1)!;
      const files = 'getLog' in task ? [task] : (task.getSubTasks() as never[]);
      // Five parts mean that the word stands four times in the logs of the newest task, joined
      // over its files if it is a folder. The restart has to wait for that, or the four answers
      // would not have been taken in during the pause.
      return (
        files
          .flatMap((file) => file.getLog())
          .join()
          .split('hodding').length === 5
      );
    });
    await expectStates(page, ...earlier, 'pause');
    // No fifth piece has left while the queue was paused.
    expect(pieces).toBe(4);
    await page.evaluate(() => window.engine.webUploader.taskQueue!.restart());
    await expectStates(page, ...earlier, 'done');
  }

  await uploadWithPause('#files', 'film.bin');
  // 20 full pieces and one of 77 bytes make 21. A piece sent again after the pause would raise the
  // count.
  expect(pieces).toBe(21);
  await uploadWithPause('#folder', 'trip', 'done');
  // These are the nine of large.bin. The file of exactly one piece adds nothing to this count, nor
  // do the smaller ones.
  expect(pieces).toBe(9);
  await dropPaths(page, [join(local, 'dropped'), join(local, 'photo.jpg')], page.locator('#files'));
  await expectStates(page, 'done', 'done', 'done', 'done');

  expect(cloudTree(service, user.mainFolder)).toEqual(localTree(local));
  const details = await page.evaluate(() => window.engine.tasks[3]!.getFileNode().getExtInfo());
  // The EXIF degrees, minutes and seconds become 113 + 56/60 + 24/3600 = 113.94.
  expect(details).toMatchObject({ longitude: expect.closeTo(113.94) as number, width: 8 });
  await expect.poll(() => log.join('\n')).toContain(`action 2, code 0: ${20 * PIECE + 77} bytes`);
  await page.evaluate(() => window.engine.speedTest.detectNetwork());
  expect(await page.evaluate(() => window.engine.speedTest.run())).toBeGreaterThan(0);
});

it('sends a file by form where files cannot be sliced, and again after a refusal', async () => {
  const { page, service, user, close } = await openUploadingPage();
  onTestFinished(close);
  // An init script takes effect in documents loaded after it, so the page has to be reloaded
  // before a file is chosen.
  await page.addInitScript('delete Blob.prototype.slice');
  await page.reload();
  const content = randomBytes(3 * PIECE + 5);
  await page.setInputFiles(
    'input',
    join(localFolder({ '季度 报告.bin': content }), '季度 报告.bin'),
  );

  // Without cookies the service refuses the upload. They are kept here so that the same task can
  // succeed after the restart.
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

it('gets a file there over a line that breaks, and under a new key when the old one expires', async () => {
  const faults = new Faults();
  const { page, service, user, close } = await openUploadingPage(faults.intercept);
  onTestFinished(close);
  const local = localFolder({ 'film.bin': randomBytes(20 * PIECE + 3) });
  // First the request that announces a file, then the one that carries a piece; the faults below
  // are planned for one or the other.
  const [announcement, piece] = [247120, 247121].map(
    (cmd) => `/vantorup_v2/zyvo?cmd=${cmd}` as const,
  );

  const isLogged = (text: string) =>
    page.waitForFunction(
      (wanted) =>
        (window.engine.tasks[0] as WebFileTask | undefined)?.getLog().join().includes(wanted),
      text,
      patience,
    );

  // The browser itself repeats requests on old connections, however many it has.
  faults.plan(announcement!, { kind: 'cut' }, 100);
  await choose(page, '#files', join(local, 'film.bin'));
  await isLogged('preUpload retry: 1');
  faults.clear();
  // The piece arrives but its answer is lost, so the client sends again what the service may
  // already have.
  faults.plan(piece!, { kind: 'lose answer' }, 100);
  await isLogged('UploadPiece retry: 1');
  faults.clear();
  faults.plan(piece!, { kind: 'delay', milliseconds: 0 }, 12);
  const letGo = faults.hold(piece!);
  // Eight pieces are 4,194,304 bytes. The uploads are removed from the store once more than that
  // is through and while piece requests are held, so the rest arrives under a key that is gone.
  await page.waitForFunction(
    (sent) => window.engine.tasks[0]!.getProcessed() > sent,
    8 * PIECE,
    patience,
  );
  service.store.uploads.removeAll(user.tickets.uin);
  letGo();
  await expectStates(page, 'done');
  expect(cloudTree(service, user.mainFolder)).toEqual(localTree(local));
  await isLogged('retry check file');
});

it('says at once that a file has gone or changed since it was chosen', async () => {
  let open = () => {};
  const gate = new Promise<void>((resolve) => (open = resolve));
  // Holds the announcements until open() is called. For other requests the expression is false and
  // they pass.
  const { page, close } = await openUploadingPage(({ url }) => url?.endsWith('247120') && gate);
  onTestFinished(close);
  const names = ['first.txt', 'gone.txt', 'changed.txt', 'gone.bin', 'changed.bin'];
  // One byte for the texts and two pieces for the others, so that small files and files sent in
  // pieces are both covered.
  const contents = names.map((name) => [name, name.endsWith('bin') ? randomBytes(2 * PIECE) : 'x']);
  const local = localFolder(Object.fromEntries(contents) as Record<string, string>);

  await page.evaluate(() => window.engine.webUploader.taskQueue!.changeThread('scan', 5));
  await choose(page, '#files', ...names.map((name) => join(local, name)));
  // The four files behind the first must be scanned before they are touched, so that the change
  // falls between scan and upload.
  await expectStates(page, 'process', ...Array<string>(4).fill('readydone'));
  for (const kind of ['txt', 'bin']) {
    rmSync(join(local, `gone.${kind}`));
    appendFileSync(join(local, `changed.${kind}`), 'more');
  }
  open();
  await expectStates(page, 'done', ...Array<string>(4).fill('error'));
  const ends = await page.evaluate(() =>
    window.engine.tasks.map((task) => [
      task.getErrorInfo().ret,
      (task as WebFileTask).getLog().some((line) => line.includes('retry')),
    ]),
  );
  // A missing file ends with 2002027 and a changed one with 2002001, for both sizes. The false
  // says that no log line tells of a retry.
  expect(ends.slice(1)).toEqual([2002027, 2002001, 2002027, 2002001].map((code) => [code, false]));
});

it('fails a file whose scan dies, and scans it anew at the next try', async () => {
  const { page, service, user, close } = await openUploadingPage();
  onTestFinished(close);
  const local = localFolder({ 'film.bin': randomBytes(9 * PIECE) });
  await page.evaluate(() => {
    const { postMessage } = Worker.prototype;
    Worker.prototype.postMessage = function (this: Worker) {
      // The original comes back before the bad message goes out, so just one message is spoilt and
      // the scan after the restart works.
      Worker.prototype.postMessage = postMessage;
      // No order that it understands: the worker ends with an error.
      this.postMessage(null);
    };
  });
  await choose(page, '#files', join(local, 'film.bin'));
  await expectStates(page, 'error');
  expect(await page.evaluate(() => window.engine.tasks[0]!.getErrorInfo().ret)).toBe(2002010);
  await page.evaluate(() => window.engine.webUploader.taskQueue!.restart());
  await expectStates(page, 'done');
  expect(cloudTree(service, user.mainFolder)).toEqual(localTree(local));
});
