import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { openSnapshot } from '@service/store/database';
import { dropPaths, type TestDesktop } from '../../e2e/harness';

const LONGEST_UPLOAD = 10 * 60_000;

/** Milliseconds from the drop until the service has so many files more. */
export async function dropAndWait(desktop: TestDesktop, page: Page, folder: string, count: number) {
  const wanted = countFiles(desktop) + count;
  const started = performance.now();
  await dropPaths(page, page.locator('.item-view-body'), [folder]);
  await waitForFiles(desktop, wanted);
  return performance.now() - started;
}

export async function waitForFiles(desktop: TestDesktop, wanted: number): Promise<void> {
  const started = performance.now();
  while (countFiles(desktop) < wanted) {
    if (performance.now() - started > LONGEST_UPLOAD) throw new Error('The files never arrived');
    await delay(20);
  }
}

export function countFiles({ service }: TestDesktop): number {
  const database = openSnapshot(join(service.dataFolder, 'drive.db'));
  const count = database.prepare('SELECT count(*) FROM files').pluck().get() as number;
  database.close();
  return count;
}
