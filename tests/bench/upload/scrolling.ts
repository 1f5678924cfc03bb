import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';

/** Turns the wheel to and fro; answers the longest wait for a frame after the page's own handlers. */
export async function scrollDuring(page: Page, work: Promise<unknown>): Promise<number> {
  await page.evaluate(`{
    window.waits = [];
    window.scrolls = 0;
    addEventListener('scroll', () => (scrolls += 1), true);
    addEventListener('wheel', ({ timeStamp }) =>
      requestAnimationFrame(() => waits.push(performance.now() - timeStamp)));
  }`);
  const isOver = work.then(() => true);
  for (let turn = 0; !(await Promise.race([isOver, delay(40)])); turn += 1) {
    await page.mouse.wheel(0, turn % 20 < 10 ? 100 : -100);
  }
  if (await page.evaluate('scrolls === 0')) throw new Error('The list did not scroll');
  return page.evaluate('Math.max(...waits)');
}
