import { randomBytes } from 'node:crypto';
import { readdirSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import {
  askForDownload,
  dropPaths,
  startDesktop,
  writeTree,
  type TestDesktop,
} from '../../e2e/harness';
import type { Figure } from '../index';
import type { Load } from './loads';
import { timeToDisk } from './onDisk';
import { countRows, serviceAtRest, startOwnService } from './ownService';

const LONGEST_WAIT = 10 * 60_000;

/**
 * The built client and the built service, which have sent and fetched a file: the first of all takes
 * longer. Nobody else puts files into this drive or this home, so whatever arrives is what was sent.
 */
export async function* withClient(
  measure: (desktop: TestDesktop, page: Page) => AsyncIterable<Figure>,
  rows = 0,
): AsyncGenerator<Figure> {
  const desktop = await startDesktop();
  const { service, user, home } = desktop;
  try {
    for (let row = 0; row < rows; row += 1) service.addFile(user.mainFolder, `row ${row}`);
    await service.close();
    const own = await startOwnService(service.address, service.dataFolder);
    service.remove = async () => {
      await own.stop();
      await rm(service.dataFolder, { recursive: true, maxRetries: 5 });
    };
    const page = await (await desktop.start()).window('app');
    writeTree(home, { first: randomBytes(3_000_000) });
    await sendItem(desktop, page, join(home, 'first'), 1);
    await fetchItem(desktop, page, 'first', 1);
    yield* measure(desktop, page);
  } finally {
    await desktop.remove();
  }
}

/** Makes the load in the user's home; answers its folder, and what of it is to be sent. */
export function makeLoad({ home }: TestDesktop, { make, only = '' }: Load) {
  const folder = join(home, 'load');
  make(folder);
  return { folder, item: join(folder, only), files: countFilesIn(folder) };
}

/** Milliseconds from the drop until the service has all of it. */
export async function sendItem(desktop: TestDesktop, page: Page, item: string, files: number) {
  const time = await timeToDisk(() => dropAndWait(desktop, page, item, files));
  await comeToRest(desktop, page);
  return time;
}

/** Milliseconds from the user's word until the last file stands in its place. */
export async function fetchItem(desktop: TestDesktop, page: Page, name: string, files: number) {
  const target = join(desktop.home, 'Downloads');
  const accept = await askForDownload(page, name);
  const time = await timeToDisk(async () => {
    await accept.dispatchEvent('click');
    await until(() => countFilesIn(target) >= files, 50);
  });
  await comeToRest(desktop, page);
  rmSync(join(target, name), { recursive: true });
  return time;
}

/** Resolves when the service has so many files more. */
export async function dropAndWait(
  desktop: TestDesktop,
  page: Page,
  item: string,
  files: number,
): Promise<void> {
  const wanted = countFiles(desktop) + files;
  await dropPaths(page, [item]);
  await waitForFiles(desktop, wanted);
}

export function waitForFiles(desktop: TestDesktop, wanted: number): Promise<void> {
  return until(() => countFiles(desktop) >= wanted, 20);
}

export function countFiles({ service }: TestDesktop): number {
  return countRows(service.dataFolder, 'files');
}

/** What client and service do afterwards would slow whoever is timed next. */
async function comeToRest({ service }: TestDesktop, page: Page): Promise<void> {
  const badge = page.getByRole('navigation').getByText('1', { exact: true });
  await badge.waitFor({ state: 'hidden', timeout: LONGEST_WAIT });
  await serviceAtRest(service.dataFolder);
}

/** At any depth, without the temporary files of downloads. */
function countFilesIn(folder: string): number {
  return readdirSync(folder, { recursive: true, withFileTypes: true }).filter(
    (entry) => entry.isFile() && !/\.zv(dl|cfg)$/.test(entry.name),
  ).length;
}

async function until(isReached: () => boolean, pause: number): Promise<void> {
  const started = performance.now();
  while (!isReached()) {
    if (performance.now() - started > LONGEST_WAIT) throw new Error('The files never arrived');
    await delay(pause);
  }
}
