import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { findBrowser } from '@shell/chromium/findBrowser';
import { freePort } from '../../e2e/harness';
import { DebuggedBrowser } from '../../e2e/harness/debuggedBrowser';

/** A browser that shows one small page in a window of its own. */
export interface BareBrowser {
  start(): Promise<{ page: Page; pid: number; close(): Promise<void> }>;
  remove(): Promise<void>;
}

export async function createBareBrowser(): Promise<BareBrowser> {
  const dataFolder = await mkdtemp(join(tmpdir(), 'bare-'));
  const pages = createServer((socket) => {
    socket.on('error', () => {});
    const body = '<!doctype html><title>bare</title><h1>bare</h1>';
    const head = `content-type: text/html\r\ncontent-length: ${body.length}\r\nconnection: close`;
    socket.once('data', () => socket.end(`HTTP/1.1 200 OK\r\n${head}\r\n\r\n${body}`));
  });
  await new Promise<void>((resolve) => pages.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(pages.address() as AddressInfo).port}/bare/`;
  return {
    async start() {
      const port = await freePort();
      const options = [
        `--app=${address}`,
        `--user-data-dir=${join(dataFolder, 'profile')}`,
        `--remote-debugging-port=${port}`,
        '--no-first-run',
        ...(process.env.DISPLAY ? [] : ['--headless=new', address]),
        ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
      ];
      const child = spawn(findBrowser(process.env), options);
      const browser = new DebuggedBrowser(port);
      return {
        pid: child.pid!,
        page: await browser.window('bare', () =>
          child.exitCode === null ? undefined : `it ended with ${child.exitCode}`,
        ),
        async close() {
          await browser.close();
          child.kill();
          await once(child, 'exit');
        },
      };
    },
    async remove() {
      pages.close();
      await rm(dataFolder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
