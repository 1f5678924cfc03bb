import type { CDPSession, Page } from 'playwright-core';
import { openGallery } from '../pictures/openGallery';
import type { Figure } from './index';

const entries = 10_000;
const frames = 120;
/** At 60 frames a second. More work than that in a frame, and one is dropped. */
const frameTime = 1000 / 60;
const selectAllTime = 100;

/**
 * Scrolling and selecting in a folder of 10,000 entries, as rows and as tiles. Scrolling is
 * measured in processor time, so that other work on the machine doesn't count.
 */
export async function measure(): Promise<Figure[]> {
  const gallery = await openGallery('production');
  const figures: Figure[] = [];
  try {
    for (const [scene, name] of [
      ['List', 'list'],
      ['Thumbs', 'thumbnails'],
    ] as const) {
      const page = await gallery.browser.newPage({ viewport: { width: 1200, height: 798 } });
      await page.goto(gallery.addressOf(`${scene}&count=${entries}`));
      await page.getByRole('option').first().waitFor();
      figures.push(
        {
          name: `10,000 entries: a frame while scrolling the ${name}`,
          figure: await measureScrolling(page),
          aim: frameTime,
          better: 'lower',
          note: 'ms of the processor',
        },
        {
          name: `10,000 entries: select all in the ${name}`,
          figure: await measureSelectAll(page),
          aim: selectAllTime,
          better: 'lower',
          note: 'ms until it is drawn',
        },
      );
      await page.close();
    }
  } finally {
    await gallery.close();
  }
  return figures;
}

/** Two seconds of scrolling that ends at half a screen a frame. */
async function measureScrolling(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const before = await readProcessorTime(session);
  await page.evaluate(async (count) => {
    const list = document.querySelector<HTMLElement>('[role=listbox]')!;
    for (let step = 0; step < count; step += 1) {
      list.scrollTop += 3 * step;
      await new Promise(requestAnimationFrame);
    }
  }, frames);
  return ((await readProcessorTime(session)) - before) / frames;
}

async function readProcessorTime(session: CDPSession): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
}

function measureSelectAll(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const list = document.querySelector<HTMLElement>('[role=listbox]')!;
    const start = performance.now();
    list.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'a', ctrlKey: true, bubbles: true, cancelable: true }),
    );
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const selected = document.querySelector('[role=status]')?.textContent;
    if (!selected?.includes('10000')) throw new Error(`selected: ${selected}`);
    return performance.now() - start;
  });
}
