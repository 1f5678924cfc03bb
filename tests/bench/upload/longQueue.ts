import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { writeTree, type TestDesktop } from '../../e2e/harness';
import type { Figure } from '../index';
import { takeBlocks } from './blocks';
import { countFiles, dropAndWait, waitForFiles } from './drop';
import { scrollDuring } from './scrolling';

const SAMPLE = 1000;

/** A tree of 99,000 files is dropped while the user scrolls; then its files are set against a few. */
export async function longQueue(desktop: TestDesktop, page: Page): Promise<Figure[]> {
  const few = makeTree(desktop, 'few', 1.5 * SAMPLE);
  const many = makeTree(desktop, 'many', 99_000);
  const all = countFiles(desktop) + 1.5 * SAMPLE;
  await dropAndWait(desktop, page, few, 100);
  const costOfFew = await costOfFile(desktop, page);
  await waitForFiles(desktop, all);

  await page
    .getByTitle(/^row \d+$/)
    .first()
    .hover();
  await takeBlocks(page);
  const work = dropAndWait(desktop, page, many, SAMPLE);
  const slowestScroll = await scrollDuring(page, work);
  const costOfMany = await costOfFile(desktop, page);
  const longestBlock = Math.max(0, ...(await takeBlocks(page)));
  const limit = { aim: 100, better: 'lower', note: 'ms' } as const;
  return [
    { name: 'queue 99,000 files: longest block of the page', figure: longestBlock, ...limit },
    {
      name: '  longest time from the wheel to the scrolled frame',
      figure: slowestScroll,
      ...limit,
    },
    {
      name: "  the page's work for a finished file, times that among 1,500",
      figure: costOfMany / costOfFew,
      aim: 1.5,
      better: 'lower',
      note: `${costOfMany.toFixed(2)} ms against ${costOfFew.toFixed(2)} ms`,
    },
  ];
}

function makeTree({ home }: TestDesktop, name: string, count: number): string {
  for (let index = 0; index < count; index += 1) {
    writeTree(home, { [`${name}/${index % 4}/${index}`]: `${name} ${index}` });
  }
  return join(home, name);
}

/** Milliseconds of the page's main thread. */
async function costOfFile(desktop: TestDesktop, page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const workedFor = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
  const [time, files] = [await workedFor(), countFiles(desktop)];
  await waitForFiles(desktop, files + SAMPLE);
  return ((await workedFor()) - time) / (countFiles(desktop) - files);
}
