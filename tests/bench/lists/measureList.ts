import type { Page } from 'playwright-core';
import type { Figure } from '../index';
import { processorTime } from '../pages/processorTime';

const FRAMES = 120;
/** At 60 frames a second. More work than that in a frame, and one is dropped. */
export const FRAME_TIME = 1000 / 60;
const SELECT_ALL_TIME = 100;

/** Scrolls through the list on the page, which holds that many entries, and selects them all. */
export async function* measureList(
  page: Page,
  name: string,
  entries: number,
  box?: string,
): AsyncGenerator<Figure> {
  yield {
    name: `${name}: a frame while scrolling`,
    figure: await measureScrolling(page, box),
    aim: FRAME_TIME,
    better: 'lower',
    note: 'mean ms of the processor',
  };
  yield {
    name: `${name}: select all`,
    figure: await measureSelectAll(page, entries),
    aim: SELECT_ALL_TIME,
    better: 'lower',
    note: 'ms until it is drawn',
  };
}

/** Two seconds of scrolling that ends at half a screen a frame. */
export async function measureScrolling(page: Page, box = '[role=listbox]'): Promise<number> {
  const scroll = async ({ count, selector }: { count: number; selector: string }) => {
    const list = document.querySelector<HTMLElement>(selector)!;
    for (let step = 0; step < count; step += 1) {
      list.scrollTop += 3 * step;
      await new Promise(requestAnimationFrame);
    }
  };
  const time = await processorTime(page, () =>
    page.evaluate(scroll, { count: FRAMES, selector: box }),
  );
  return time / FRAMES;
}

function measureSelectAll(page: Page, entries: number): Promise<number> {
  return page.evaluate(async (count) => {
    const lists = [...document.querySelectorAll<HTMLElement>('[role=listbox]')];
    const list = lists.find((each) => each.checkVisibility())!;
    const start = performance.now();
    list.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'a', ctrlKey: true, bubbles: true, cancelable: true }),
    );
    // What the list doesn't hold yet comes first.
    for (;;) {
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      const selected = [...document.querySelectorAll('[role=status]')]
        .map((status) => status.textContent)
        .join();
      if (selected.includes(String(count))) return performance.now() - start;
      if (performance.now() - start > 60_000) throw new Error(`selected: ${selected}`);
    }
  }, entries);
}
