/*
 * Compares the page's work for a file in a short queue with that in a very long one. The small
 * tree is dropped, sampled and awaited to its end before the large one follows, so that the two
 * don't mix. Blocks and scrolling are noted for the large tree alone, and the generator yields its
 * three figures once both samples are taken.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { writeTree, type TestDesktop } from '../../e2e/harness';
import type { Figure } from '../index';
import { processorTime } from '../pages/processorTime';
import { countFiles, dropAndWait, waitForFiles } from '../transfer/ownClient';
import { takeBlocks, watchBlocking } from './blocks';
import { scrollDuring } from './scrolling';

const SAMPLE = 1000;

/** A tree of 99,000 files is dropped while the user scrolls; then its files are set against a few. */
export async function* longQueue(desktop: TestDesktop, page: Page): AsyncGenerator<Figure> {
  const few = makeTree(desktop, 'few', 1.5 * SAMPLE);
  const many = makeTree(desktop, 'many', 99_000);
  // Of the 1,500 files about 100 pass before the sample and 1,000 within it; the rest keep the
  // queue from running dry meanwhile.
  const all = countFiles(desktop) + 1.5 * SAMPLE;
  await dropAndWait(desktop, page, few, 100);
  const costOfFew = await costOfFile(desktop, page);
  await waitForFiles(desktop, all);

  // The wheel turns where the mouse is, so it has to rest on the list first.
  await page
    .getByTitle(/^row \d+$/)
    .first()
    .hover();
  await watchBlocking(page);
  // Not awaited here: the scrolling goes on until this promise is fulfilled.
  const work = dropAndWait(desktop, page, many, SAMPLE);
  const slowestScroll = await scrollDuring(page, work);
  const costOfMany = await costOfFile(desktop, page);
  const limit = { aim: 100, better: 'lower', note: 'ms' } as const;
  yield {
    name: 'queue 99,000 files: longest block of the page',
    figure: Math.max(0, ...(await takeBlocks(page))),
    ...limit,
  };
  yield {
    name: '  longest time from the wheel to the scrolled frame',
    figure: slowestScroll,
    ...limit,
  };
  yield {
    name: "  the page's work for a finished file, times that among 1,500",
    figure: costOfMany / costOfFew,
    aim: 1.5,
    better: 'lower',
    note: `${costOfMany.toFixed(2)} ms against ${costOfFew.toFixed(2)} ms`,
  };
}

function makeTree({ home }: TestDesktop, name: string, count: number): string {
  // Spreads the files over four folders: number 5 becomes `few/1/5`.
  for (let index = 0; index < count; index += 1) {
    writeTree(home, { [`${name}/${index % 4}/${index}`]: `${name} ${index}` });
  }
  return join(home, name);
}

/** Milliseconds of the page's main thread. */
async function costOfFile(desktop: TestDesktop, page: Page): Promise<number> {
  const files = countFiles(desktop);
  const time = await processorTime(page, () => waitForFiles(desktop, files + SAMPLE));
  // More than `SAMPLE` files may have come between two counts, so the time is divided by those
  // that really did.
  return time / (countFiles(desktop) - files);
}
