import { chromium, type Browser, type Page } from 'playwright-core';
import { build, type Rollup } from 'vite';
import { alias } from '@build/aliases';
import { afterAll, beforeAll } from 'vitest';

/**
 * For tests of what only a real browser can show, such as how it reads markup: a page, from the
 * first test on, in which `name` holds what the source file exports.
 */
export function moduleInBrowser(
  name: string,
  entry: string,
  { globals = {}, body = '' } = {},
): () => Page {
  let browser: Browser | undefined;
  let page: Page;

  beforeAll(async () => {
    const [output] = (await build({
      configFile: false,
      resolve: { alias },
      logLevel: 'error',
      define: { 'process.env.NODE_ENV': '"production"' },
      build: { write: false, lib: { entry, formats: ['iife'], name, fileName: name } },
    })) as Rollup.RollupOutput[];
    browser = await chromium.launch({
      executablePath: process.env.ZYVO_BROWSER || '/usr/bin/chromium',
      args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
    });
    page = await browser.newPage();
    // Only a page with an address has cookies.
    await page.route('**/*', (route) => route.fulfill({ contentType: 'text/html', body }));
    await page.goto('http://page.test/');
    await page.evaluate((given) => void Object.assign(window, given), globals);
    await page.addScriptTag({ content: output!.output[0].code });
  });

  afterAll(() => browser?.close());

  return () => page;
}
