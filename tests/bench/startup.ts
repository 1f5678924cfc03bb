import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { findBrowser } from '@shell/chromium/findBrowser';
import { DebuggedBrowser } from '../e2e/harness/debuggedBrowser';
import { freePort, startDesktop, type ClientOptions, type TestDesktop } from '../e2e/harness';
import type { Figure } from './index';

const STARTS = 5;
const CALLS = 300;

/** How soon a signed-in user sees the client, and what a call across the bridge costs. */
export async function measure(): Promise<Figure[]> {
  const desktop = await startDesktop();
  const bare = await createBareStart();
  try {
    await startAndPaint(desktop, {});
    await bare.paint();
    const ratios: number[] = [];
    const calls: number[] = [];
    const times: string[] = [];
    for (let start = 0; start < STARTS; start++) {
      const client = await startAndPaint(desktop);
      const browser = await bare.paint();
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

/** A browser that shows one small page in a window of its own, with a profile it knows. */
async function createBareStart(): Promise<{ paint(): Promise<number>; remove(): Promise<void> }> {
  const profile = await mkdtemp(join(tmpdir(), 'bare-'));
  const pages = createServer((socket) => {
    socket.on('error', () => {});
    const body = '<!doctype html><title>bare</title><h1>bare</h1>';
    const head = `content-type: text/html\r\ncontent-length: ${body.length}\r\nconnection: close`;
    socket.once('data', () => socket.end(`HTTP/1.1 200 OK\r\n${head}\r\n\r\n${body}`));
  });
  await new Promise<void>((resolve) => pages.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(pages.address() as AddressInfo).port}/bare/`;
  return {
    async paint() {
      const port = await freePort();
      const started = Date.now();
      const child = spawn(findBrowser(process.env), [
        `--app=${address}`,
        `--user-data-dir=${profile}`,
        `--remote-debugging-port=${port}`,
        '--no-first-run',
        ...(process.env.DISPLAY ? [] : ['--headless=new', address]),
        ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
      ]);
      const browser = new DebuggedBrowser(port);
      const page = await browser.window('bare', () => child.exitCode !== null);
      const paint = (await firstPaint(page)) - started;
      await browser.close();
      child.kill();
      await once(child, 'exit');
      return paint;
    },
    async remove() {
      pages.close();
      await rm(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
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
