import type { CDPSession, Page } from 'playwright-core';
import { picture } from '@service/seed/contents';
import { startDesktop, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { FRAME_TIME, measureList } from './lists/measureList';

const PICTURES = 20_000;
const NAME = 'timeline of 20,000 pictures';
const HOUR = 3_600_000;

/** The timeline in the built client, listed page by page, each picture with an address of its own. */
export async function measure(): Promise<Figure[]> {
  const desktop = await startDesktop();
  try {
    await fillDrive(desktop);
    const page = await (await desktop.start()).window('app');
    const session = await page.context().newCDPSession(page);
    await page.locator('.layout-aside').getByText('照片').click();
    await page.getByRole('option').first().waitFor();

    await jumpToEndUntil(page, PICTURES - 1000);
    const paging = await framesOf(session, () => glide(page, 'down', 600));
    await jumpToEndUntil(page, PICTURES);
    const memoryBefore = await usedMemory(session);
    const listed = await framesOf(session, () => glide(page, 'up', 600));
    await leafToTop(page);
    const memoryAfter = await usedMemory(session);
    return [
      ...frameFigures('while its last pages come', paging),
      ...frameFigures('when all is listed', listed),
      {
        name: `${NAME}: memory after seeing all, to before`,
        figure: memoryAfter / memoryBefore,
        aim: 1.1,
        better: 'lower',
        note: `${megabytes(memoryBefore)} and ${megabytes(memoryAfter)} MB of script and elements`,
      },
      ...(await measureList(page, NAME, PICTURES)),
    ];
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
  await page.evaluate(async (wanted) => {
    const list = document.querySelector('.timeline')!;
    while (Number(list.querySelector('[role=option]')?.ariaSetSize) < wanted) {
      list.scrollTop = list.scrollHeight;
      await new Promise(requestAnimationFrame);
    }
  }, count);
}

/** A brisk turn of the wheel: 3,600 pixels a second. */
async function glide(page: Page, direction: 'up' | 'down', frames: number): Promise<void> {
  await page.evaluate(
    async ({ step, count }) => {
      const list = document.querySelector('.timeline')!;
      for (let frame = 0; frame < count; frame += 1) {
        console.timeStamp('frame');
        list.scrollTop += step;
        await new Promise(requestAnimationFrame);
      }
    },
    { step: direction === 'down' ? 60 : -60, count: frames },
  );
}

/** Every picture comes into view once. */
async function leafToTop(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const list = document.querySelector('.timeline')!;
    while (list.scrollTop > 0) {
      list.scrollTop -= list.clientHeight;
      await new Promise(requestAnimationFrame);
    }
  });
}

/** The processor's time for each frame, in ms: other programs on the machine don't count in it. */
async function framesOf(session: CDPSession, scroll: () => Promise<void>): Promise<number[]> {
  const starts: number[] = [];
  const collect = ({ value }: { value: object[] }) => {
    for (const { name, tts } of value as { name: string; tts: number }[]) {
      if (name === 'TimeStamp') starts.push(tts / 1000);
    }
  };
  session.on('Tracing.dataCollected', collect);
  await session.send('Tracing.start', { traceConfig: { includedCategories: ['devtools.timeline'] } });
  await scroll();
  const complete = new Promise((done) => session.once('Tracing.tracingComplete', done));
  await session.send('Tracing.end');
  await complete;
  session.off('Tracing.dataCollected', collect);
  if (starts.length < 2 || starts.some(Number.isNaN)) throw new Error('The trace shows no frames');
  starts.sort((first, second) => first - second);
  return starts.slice(1).map((start, frame) => start - starts[frame]!);
}

function frameFigures(when: string, frames: number[]): Figure[] {
  const mean = frames.reduce((sum, time) => sum + time) / frames.length;
  return [
    {
      name: `${NAME}: dropped frames ${when}`,
      figure: frames.filter((time) => time > FRAME_TIME).length,
      aim: 0,
      better: 'lower',
      note: `of ${frames.length}; ms of the processor: mean ${mean.toFixed(1)}, most ${Math.max(...frames).toFixed(1)}`,
    },
  ];
}

async function usedMemory(session: CDPSession): Promise<number> {
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize, embedderHeapUsedSize } = await session.send('Runtime.getHeapUsage');
  return usedSize + embedderHeapUsedSize;
}

function megabytes(bytes: number): string {
  return (bytes / 2 ** 20).toFixed(1);
}
