import type { Page } from 'playwright-core';

/** Notes long tasks, and calls that wait for the main process, also of pages loaded later. */
export async function watchBlocking(page: Page): Promise<void> {
  const watch = `{
    window.blocks = [];
    const note = ({ startTime, duration }) => blocks.push([startTime, startTime + duration]);
    new PerformanceObserver((tasks) => tasks.getEntries().forEach(note)).observe({ type: 'longtask' });
    const { send } = XMLHttpRequest.prototype;
    XMLHttpRequest.prototype.send = function (body) {
      const started = performance.now();
      send.call(this, body);
      blocks.push([started, performance.now()]);
    };
    undefined;
  }`;
  await page.addInitScript(watch);
  await page.evaluate(watch);
}

/** Milliseconds of each since the last time; what lies before `since` on the page's clock doesn't count. */
export async function takeBlocks(page: Page, since = 0): Promise<number[]> {
  const blocks = await page.evaluate<[number, number][]>('blocks.splice(0)');
  let end = since;
  // A call within a long task is a part of that.
  return blocks
    .sort(([first], [second]) => first - second)
    .map(([from, to]) => {
      const length = Math.max(0, to - Math.max(from, end));
      end = Math.max(end, to);
      return length;
    });
}
