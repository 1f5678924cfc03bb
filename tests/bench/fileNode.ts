/*
 * Bundles a page script, loads it into an empty page of a headless Chromium and lets it work on a
 * folder of 100,000 children. The script returns a record of blocked milliseconds by kind of work,
 * and each entry becomes one figure.
 */
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { build, type Rollup } from 'vite';
import { alias } from '@build/aliases';
import type { Figure } from './index';

const CHILD_COUNT = 100_000;
/** Longer than this, and the page feels stuck. */
const LONGEST_BLOCK = 50;

/** How long work on a folder of 100,000 children blocks the window. */
export async function measure(): Promise<Figure[]> {
  // `--expose-gc` gives the page a `gc` function. Chromium refuses to run as root with its sandbox
  // on, and `getuid` is missing on Windows, hence the optional call.
  const browser = await chromium.launch({
    executablePath: process.env.ZYVO_BROWSER || '/usr/bin/chromium',
    args: ['--js-flags=--expose-gc', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
  });
  try {
    const page = await browser.newPage();
    await page.addScriptTag({ content: await buildPageScript() });
    const blocked = await page.evaluate(
      (count) => (window as unknown as PageScript).bench.measureLargeFolder(count),
      CHILD_COUNT,
    );
    return Object.entries(blocked).map(([name, figure]) => ({
      name: `100,000 children: ${name}`,
      figure,
      aim: LONGEST_BLOCK,
      better: 'lower',
      note: 'ms for which the page is blocked',
    }));
  } finally {
    await browser.close();
  }
}

interface PageScript {
  /**
   * The global `bench` comes from the `name` of the library build below; the two must stay the
   * same.
   */
  bench: { measureLargeFolder(count: number): Promise<Record<string, number>> };
}

async function buildPageScript(): Promise<string> {
  const entry = join(dirname(fileURLToPath(import.meta.url)), 'pages/fileNode.ts');
  // Nothing is written to disk; the one format gives one output, whose first chunk is the script.
  // A page has no `process`, so `NODE_ENV` is replaced while building. Without a config file the
  // aliases must be passed here.
  const [output] = (await build({
    configFile: false,
    resolve: { alias },
    logLevel: 'warn',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, lib: { entry, formats: ['iife'], name: 'bench', fileName: 'bench' } },
  })) as Rollup.RollupOutput[];
  return output!.output[0].code;
}
