/*
 * Times uploads by what has arrived: it counts the service's files again and again until there are
 * enough, or gives up after ten minutes.
 */
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { dropPaths, type TestDesktop } from '../../e2e/harness';
import { countRows } from '../transfer/ownService';

const LONGEST_UPLOAD = 10 * 60_000;

/** Milliseconds from the drop until the service has so many files more. */
export async function dropAndWait(desktop: TestDesktop, page: Page, folder: string, count: number) {
  // Counted before the drop, so that files from earlier drops don't pass for new ones.
  const wanted = countFiles(desktop) + count;
  const started = performance.now();
  await dropPaths(page, [folder]);
  await waitForFiles(desktop, wanted);
  return performance.now() - started;
}

export async function waitForFiles(desktop: TestDesktop, wanted: number): Promise<void> {
  const started = performance.now();
  // The pause between two counts makes a time up to some 20 ms too long.
  while (countFiles(desktop) < wanted) {
    if (performance.now() - started > LONGEST_UPLOAD) throw new Error('The files never arrived');
    await delay(20);
  }
}

export function countFiles(desktop: TestDesktop): number {
  return countRows(desktop, 'files');
}
