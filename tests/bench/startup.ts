import type { Page } from 'playwright-core';
import { startDesktop, type ClientOptions, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { createBareBrowser, type BareBrowser } from './startup/bareBrowser';

const STARTS = 5;
const CALLS = 300;

/** How soon a signed-in user sees the client, and what a call across the bridge costs. */
export async function measure(): Promise<Figure[]> {
  const desktop = await startDesktop();
  const bare = await createBareBrowser();
  try {
    await startAndPaint(desktop, {});
    await startAndPaintBare(bare);
    const ratios: number[] = [];
    const calls: number[] = [];
    const times: string[] = [];
    for (let start = 0; start < STARTS; start++) {
      const client = await startAndPaint(desktop);
      const browser = await startAndPaintBare(bare);
      ratios.push(client.paint / browser);
      calls.push(client.call);
      times.push(`${Math.round(client.paint)}/${Math.round(browser)}`);
    }
    return [
      {
        name: 'start to first paint / bare browser',
        figure: median(ratios),
        aim: 1.5,
        better: 'lower',
        note: `${times.join(' ')} ms`,
      },
      {
        name: 'bridge call / empty synchronous request',
        figure: median(calls),
        aim: 1.3,
        better: 'lower',
      },
    ];
  } finally {
    await desktop.remove();
    await bare.remove();
  }
}

/** Without options the session of an earlier start is used. */
async function startAndPaint(
  desktop: TestDesktop,
  options: Partial<ClientOptions> = { account: '', password: '' },
): Promise<{ paint: number; call: number }> {
  const started = Date.now();
  const client = await desktop.start(options);
  const page = await client.window('app');
  const paint = (await firstPaint(page)) - started;
  const call = await page.evaluate(costOfCall, CALLS);
  await client.stop();
  return { paint, call };
}

async function startAndPaintBare(bare: BareBrowser): Promise<number> {
  const started = Date.now();
  const { page, close } = await bare.start();
  const paint = (await firstPaint(page)) - started;
  await close();
  return paint;
}

/** Epoch milliseconds at which the page first showed something. */
function firstPaint(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const observer = new PerformanceObserver((list) => {
          resolve(performance.timeOrigin + list.getEntries()[0]!.startTime);
        });
        observer.observe({ type: 'paint', buffered: true });
      }),
  );
}

/** Runs in the page, in turns, so that both sides meet the same load. */
function costOfCall(calls: number): number {
  const { autoLauncherService } = window.ZyvoJSBridge;
  const spent = { call: 0, request: 0 };
  autoLauncherService.getIsEnable();
  for (let turn = 0; turn < calls; turn++) {
    const started = performance.now();
    autoLauncherService.getIsEnable();
    const between = performance.now();
    const request = new XMLHttpRequest();
    request.open('POST', '/.shell/question', false);
    request.send('{}');
    spent.call += between - started;
    spent.request += performance.now() - between;
  }
  return spent.call / spent.request;
}

function median(values: number[]): number {
  return [...values].sort((a, b) => a - b)[values.length >> 1]!;
}
