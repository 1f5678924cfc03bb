/*
 * Walks through large photos in the client's viewer twice, first at preview size and then in full
 * size. Each walk counts the pictures that stand upright and times the step from one to the next.
 * Between the two, every picture is switched to its original, going back from the last to the
 * first.
 */
import type { Page } from 'playwright-core';
import { namesOnScreen, startDesktop } from '../e2e/harness';
import { ORIENTATIONS, photo, quartersOnScreen, UPRIGHT } from '../samples/photos';
import type { Figure } from './index';

const LONG_SIDE = 6000;
/** How long somebody looks at a picture before asking for the next. */
const GLANCE = 1000;

/** The picture viewer of the built client on photos of 24 megapixels, one of each EXIF orientation. */
export async function* measure(): AsyncGenerator<Figure> {
  const desktop = await startDesktop();
  try {
    for (const orientation of ORIENTATIONS) {
      const content = await photo(orientation, LONG_SIDE, 4000);
      desktop.service.addFile(desktop.user.mainFolder, `${orientation}.jpg`, content);
    }
    const page = await (await desktop.start()).window('app');
    await page.getByRole('option').first().waitFor();
    // The walk has to start at the first picture in the order shown, which the list decides, not
    // the order of adding.
    const [first] = await namesOnScreen(page);
    await page.getByText(first!, { exact: true }).click();
    yield* figures('photos of 24 MP', await walk(page, 750));
    for (let left = ORIENTATIONS.length; left > 0; left--) {
      await page.getByRole('button', { name: '查看原图' }).click();
      // Leaving only once the original is shown makes sure that it has been loaded before the
      // second walk.
      await shows(page, LONG_SIDE);
      await page.keyboard.press('ArrowLeft');
    }
    yield* figures('the same in full size', await walk(page, LONG_SIDE));
  } finally {
    await desktop.remove();
  }
}

function figures(name: string, { times, upright }: Awaited<ReturnType<typeof walk>>): Figure[] {
  const note = times.map(Math.round).join(' ');
  // One slow step is enough to miss the aim; the note shows all of them.
  const slowest = Math.max(...times);
  return [
    { name: `${name}: upright`, figure: upright, aim: ORIENTATIONS.length, better: 'higher' },
    {
      name: `${name}: next picture, slowest in ms`,
      figure: slowest,
      aim: 100,
      better: 'lower',
      note,
    },
  ];
}

async function walk(page: Page, longSide: number) {
  const times = [];
  let upright = 0;
  for (const step of ORIENTATIONS) {
    await shows(page, longSide);
    if ((await quartersOnScreen(page)) === UPRIGHT) upright += 1;
    // After the last picture there is no next one, so eight pictures give eight checks but seven
    // times. This relies on the last orientation being equal to their number.
    if (step === ORIENTATIONS.length) break;
    // The neighbour must have loaded at the expected size first, so that the time is that of
    // showing it and not of fetching it.
    await page.waitForFunction(
      (side) =>
        [...document.querySelectorAll<HTMLImageElement>('.slide.is-current + .slide img')].some(
          (next) => Math.max(next.naturalWidth, next.naturalHeight) === side,
        ),
      longSide,
    );
    await page.waitForTimeout(GLANCE);
    times.push(await timeToScreen(page));
  }
  return { times, upright };
}

function shows(page: Page, longSide: number): Promise<unknown> {
  return page.waitForFunction((side) => {
    const picture = document.querySelector<HTMLImageElement>('#_zv_preview_pic img');
    // The longer side is compared because a turned photo may swap its sides: 6000 by 4000 and 4000
    // by 6000 both pass.
    return picture && Math.max(picture.naturalWidth, picture.naturalHeight) === side;
  }, longSide);
}

/** From the key's release to the frame that shows its effect, as the browser itself counts it. */
async function timeToScreen(page: Page): Promise<number> {
  // The observer has to be in place before the key is pressed. The handle keeps it and its result
  // in the page until they are read below.
  const watch = await page.evaluateHandle(() => {
    // The browser tells of no event that was quicker than this.
    const seen = { duration: 16 };
    const observer = new PerformanceObserver((entries) => {
      for (const { duration } of entries.getEntriesByName('keyup')) seen.duration = duration;
    });
    observer.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
    return { seen, observer };
  });
  await page.keyboard.press('ArrowRight');
  // The browser reports an event only after the frame that follows it, so the result can't be read
  // at once.
  await page.waitForTimeout(2 * GLANCE);
  return watch.evaluate(({ seen, observer }) => {
    // Each step sets up an observer of its own, so this one must not go on listening.
    observer.disconnect();
    return seen.duration;
  });
}
