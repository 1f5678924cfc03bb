/*
 * Measures how smoothly the built client scrolls through 20,000 pictures and how much memory that
 * takes. `measure` fills the drive before the client starts, opens the timeline and yields its
 * figures one by one, ending with those of `measureList`. For each glide, `glide` scrolls while a
 * trace is recorded, `framesOf` turns the events into processor time per frame, and
 * `droppedFrames` sums that up. The order counts: each step goes on from the scroll position and
 * the number of listed pictures that the one before has left.
 */
import type { CDPSession, Page } from 'playwright-core';
import { picture } from '@service/seed/contents';
import { startDesktop, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { FRAME_TIME, measureList } from './lists/measureList';

const PICTURES = 20_000;
/**
 * Spells out the number in `PICTURES`, so the two have to change together.
 */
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

    // Stops with up to 1,000 pictures unlisted, so that gliding down can still bring on new pages
    // while it is traced.
    await jumpToEndUntil(page, PICTURES - 1000);
    yield droppedFrames('paging', await glide(page, session, 60));
    await jumpToEndUntil(page, PICTURES);
    // Taken once all pictures are listed, so that growth from here on comes from scrolling and not
    // from a longer list.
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
  // The only content that is stored: the rows below share its size, digest and uploader.
  const { size, sha, uploader } = service.addFile(mira.mainFolder, 'IMG_0.jpg', content);
  const folder = service.store.folders.byKey(mira.mainFolder)!;
  let time = Date.now();
  service.store.transaction(() => {
    for (let number = 1; number < PICTURES; number += 1) {
      // Time runs backwards, by a minute or, at multiples of 11 and 37, by a day. Pictures 33 to
      // 36 thus lie within minutes of each other, while 110 has a day to itself, as 111 = 3 × 37
      // steps back again.
      time -= number % 37 === 0 || number % 11 === 0 ? 24 * HOUR : HOUR / 60;
      const [name, details] = [`IMG_${number}.jpg`, { take_time: time }];
      service.store.files.add(folder, { name, size, sha, uploader, modified: time, details });
    }
  });
}

/** Each time the end comes near, the next page is asked for. */
async function jumpToEndUntil(page: Page, count: number): Promise<void> {
  // Runs inside the page, again and again until it answers true, so it can use only its argument
  // and the document.
  const reaches = (wanted: number) => {
    const list = document.querySelector('.timeline')!;
    // Without any option yet this compares NaN, which is false, and the wait goes on.
    if (Number(list.querySelector('[role=option]')?.ariaSetSize) >= wanted) return true;
    list.scrollTop = list.scrollHeight;
    return false;
  };
  await page.waitForFunction(reaches, count, { timeout: 10 * 60_000 });
}

/** In ms of the processor: the time for which other programs had it doesn't count. */
interface Frame {
  own: number;
  /** The browser clears its memory when it likes, and takes a frame for that. */
  clearing: number;
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /**
   * Microseconds on the clock of the event's own thread, as is `tdur`; values of different threads
   * can't be compared.
   */
  tts: number;
  tdur?: number;
}

/** Ten seconds of a brisk wheel, so many pixels a frame. */
async function glide(page: Page, session: CDPSession, step: number): Promise<Frame[]> {
  const events: TraceEvent[] = [];
  const collect = ({ value }: { value: object[] }) => events.push(...(value as TraceEvent[]));
  session.on('Tracing.dataCollected', collect);
  await session.send('Tracing.start', {
    traceConfig: {
      includedCategories: ['blink.user_timing', 'v8', 'cppgc'],
      excludedCategories: ['*'],
    },
  });
  await page.evaluate(async (pixels) => {
    const list = document.querySelector('.timeline')!;
    // Sets 601 marks, which bound 600 frames.
    for (let frame = 0; frame <= 600; frame += 1) {
      await new Promise(requestAnimationFrame);
      performance.mark('frame');
      list.scrollTop += pixels;
    }
  }, step);
  // Listens before the end is asked for, or the event could be missed.
  const complete = new Promise((done) => session.once('Tracing.tracingComplete', done));
  await session.send('Tracing.end');
  await complete;
  session.off('Tracing.dataCollected', collect);
  return framesOf(events);
}

function framesOf(events: TraceEvent[]): Frame[] {
  // Both the pairing of neighbouring marks and the test for nested steps below rely on this order.
  events.sort((first, second) => first.tts - second.tts);
  const marks = events.filter(({ name }) => name === 'frame');
  if (marks.length < 2) throw new Error('The trace shows no frames');
  const [{ pid, tid }] = marks;
  let cleared = 0;
  const clearings = events.filter((event) => {
    const isOne = /^(M(ajor|inor)GC|V8\.GC|CppGC\.)/.test(event.name) && event.tdur;
    // Its steps are told of, too.
    if (!isOne || event.pid !== pid || event.tid !== tid || event.tts < cleared) return false;
    // After a clearing at 1,000 that took 500, a step at 1,200 is passed over, since its time is
    // already counted.
    cleared = event.tts + event.tdur!;
    return true;
  });
  // A frame from 10,000 to 24,000 with a clearing of 3,000 gives 11 ms of its own and 3 ms of
  // clearing.
  return marks.slice(1).map(({ tts: end }, index) => {
    const start = marks[index].tts;
    const clearing = clearings
      .filter(({ tts }) => tts >= start && tts < end)
      .reduce((sum, { tdur = 0 }) => sum + tdur / 1000, 0);
    return { own: (end - start) / 1000 - clearing, clearing };
  });
}

/** A screen a frame, so that every tile is drawn once. */
async function leafToTop(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const list = document.querySelector('.timeline')!;
    while (list.scrollTop > 0) {
      // The browser stops at 0 when this goes below it, which ends the loop.
      list.scrollTop -= list.clientHeight;
      await new Promise(requestAnimationFrame);
    }
  });
}

function droppedFrames(when: string, frames: Frame[]): Figure {
  const own = frames.map((frame) => frame.own);
  // Has no starting value and so needs a frame at least, which `framesOf` ensures by throwing.
  const mean = own.reduce((sum, time) => sum + time) / own.length;
  const most = (times: number[]) => Math.max(...times).toFixed(1);
  const clearing = most(frames.map((frame) => frame.clearing));
  return {
    name: `${NAME}: dropped frames, ${when}`,
    figure: own.filter((time) => time > FRAME_TIME).length,
    aim: 0,
    better: 'lower',
    note: `of ${own.length}; ms of the processor: mean ${mean.toFixed(1)}, most ${most(own)}; beside that the browser clearing its memory: most ${clearing}`,
  };
}

async function usedMemory(session: CDPSession): Promise<number> {
  // Garbage would otherwise count as memory in use, and differ from run to run.
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize, embedderHeapUsedSize } = await session.send('Runtime.getHeapUsage');
  return usedSize + embedderHeapUsedSize;
}

function megabytes(bytes: number): string {
  return (bytes / 2 ** 20).toFixed(1);
}
