import type { Page } from 'playwright-core';

/** Notes long tasks, and calls that wait for the main process. */
export async function watchBlocking(page: Page): Promise<void> {
  await page.evaluate(`{
    window.blocks = [];
    new PerformanceObserver((tasks) => blocks.push(...tasks.getEntries().map((task) => task.duration)))
      .observe({ type: 'longtask' });
    const { send } = XMLHttpRequest.prototype;
    XMLHttpRequest.prototype.send = function (body) {
      const started = performance.now();
      send.call(this, body);
      blocks.push(performance.now() - started);
    };
    undefined;
  }`);
}

export function takeBlocks(page: Page): Promise<number[]> {
  return page.evaluate('blocks.splice(0)');
}
