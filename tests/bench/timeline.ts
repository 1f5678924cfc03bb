import type { CDPSession, Page } from 'playwright-core';
import { picture } from '@service/seed/contents';
import { startDesktop, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { FRAME_TIME, measureList } from './lists/measureList';

const PICTURES = 20_000;
const NAME = 'timeline of 20,000 pictures';
const HOUR = 3_600_000;

/** The timeline in the built client, listed page by page, each picture with an address of its own. */
export async function* measure(): AsyncGenerator<Figure> {
  const desktop = await startDesktop();
  try {
    await fillDrive(desktop);
    const page = await (await desktop.start()).window('app');
    const session = await page.context().newCDPSession(page);
    await page.locator('.layout-aside').getByText('照片').click();
    await page.locator('.timeline [role=option]').first().waitFor();

    await jumpToEndUntil(page, PICTURES - 1000);
    yield droppedFrames('paging', await glide(page, session, 60));
    await jumpToEndUntil(page, PICTURES);
    const memoryBefore = await usedMemory(session);
    yield droppedFrames('all listed', await glide(page, session, -60));
    await leafToTop(page);
    const memoryAfter = await usedMemory(session);
    yield {
      name: `${NAME}: memory after / before scrolling`,
      figure: memoryAfter / memoryBefore,
      aim: 1.1,
      better: 'lower',
      note: `${megabytes(memoryBefore)} and ${megabytes(memoryAfter)} MB of script and elements`,
    };
    yield* measureList(page, NAME, PICTURES);
  } finally {
    await desktop.remove();
  }
}

/** Days of one picture and days of dozens. */
async function fillDrive({ service }: TestDesktop): Promise<void> {
  const mira = await service.signInUser('mira');
  const content = await picture('jpeg', 1600, 1200, ['#93c5fd', '#d8b4fe']);
  const { size, sha, uploader } = service.addFile(mira.mainFolder, 'IMG_0.jpg', content);
  const folder = service.store.folders.byKey(mira.mainFolder)!;
  let time = Date.now();
  service.store.transaction(() => {
    for (let number = 1; number < PICTURES; number += 1) {
      time -= number % 37 === 0 || number % 11 === 0 ? 24 * HOUR : HOUR / 60;
      const [name, details] = [`IMG_${number}.jpg`, { take_time: time }];
      service.store.files.add(folder, { name, size, sha, uploader, modified: time, details });
    }
  });
}

/** Each time the end comes near, the next page is asked for. */
async function jumpToEndUntil(page: Page, count: number): Promise<void> {
  const reaches = (wanted: number) => {
    const list = document.querySelector('.timeline')!;
    if (Number(list.querySelector('[role=option]')?.ariaSetSize) >= wanted) return true;
    list.scrollTop = list.scrollHeight;
    return false;
  };
  await page.waitForFunction(reaches, count, { timeout: 10 * 60_000 });
}

/**
 * Ten seconds of a brisk wheel, so many pixels a frame. Answers the processor's time for each frame,
 * in ms: the time for which other programs had the processor doesn't count in it.
 */
async function glide(page: Page, session: CDPSession, step: number): Promise<number[]> {
  const starts: number[] = [];
  const collect = ({ value }: { value: object[] }) => {
    for (const { name, tts } of value as { name: string; tts: number }[]) {
      if (name === 'frame') starts.push(tts / 1000);
    }
  };
  session.on('Tracing.dataCollected', collect);
  await session.send('Tracing.start', {
    traceConfig: { includedCategories: ['blink.user_timing'], excludedCategories: ['*'] },
  });
  await page.evaluate(async (pixels) => {
    const list = document.querySelector('.timeline')!;
    for (let frame = 0; frame <= 600; frame += 1) {
      await new Promise(requestAnimationFrame);
      performance.mark('frame');
      list.scrollTop += pixels;
    }
  }, step);
  const complete = new Promise((done) => session.once('Tracing.tracingComplete', done));
  await session.send('Tracing.end');
  await complete;
  session.off('Tracing.dataCollected', collect);
  if (starts.length < 2 || starts.some(Number.isNaN)) throw new Error('The trace shows no frames');
  starts.sort((first, second) => first - second);
  return starts.slice(1).map((start, frame) => start - starts[frame]!);
}

/** A screen a frame, so that every tile is drawn once. */
async function leafToTop(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const list = document.querySelector('.timeline')!;
    while (list.scrollTop > 0) {
      list.scrollTop -= list.clientHeight;
      await new Promise(requestAnimationFrame);
    }
  });
}

function droppedFrames(when: string, frames: number[]): Figure {
  const mean = frames.reduce((sum, time) => sum + time) / frames.length;
  return {
    name: `${NAME}: dropped frames, ${when}`,
    figure: frames.filter((time) => time > FRAME_TIME).length,
    aim: 0,
    better: 'lower',
    note: `of ${frames.length}; ms of the processor: mean ${mean.toFixed(1)}, most ${Math.max(...frames).toFixed(1)}`,
  };
}

async function usedMemory(session: CDPSession): Promise<number> {
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize, embedderHeapUsedSize } = await session.send('Runtime.getHeapUsage');
  return usedSize + embedderHeapUsedSize;
}

function megabytes(bytes: number): string {
  return (bytes / 2 ** 20).toFixed(1);
}
