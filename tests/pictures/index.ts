/**
 * `npm run pictures [area…]`: pictures of all screens, or of some areas' screens, each in windows from small to
 * large, to lay beside each other and judge. They are named after what they show and the window's width.
 */
import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { startDisplay } from '../e2e/harness/display';
import { areas, type Camera } from './areas';

/** The walk goes on in the last one, so that what it opens has its place in all of them. */
const sizes = [
  { width: 1920, height: 1040 },
  { width: 1200, height: 798 },
  { width: 920, height: 700 },
];
const sizesOfWebPages = [{ width: 375, height: 700 }, sizes[1]!];
const root = resolve(fileURLToPath(import.meta.url), '../../..');
const target = join(root, 'out/pictures');
const wanted = process.argv.slice(2);
const unknown = wanted.find((name) => !Object.hasOwn(areas, name));
if (unknown !== undefined) {
  stop(`There is no area "${unknown}". These are: ${Object.keys(areas).join(' ')}`);
}
mkdirSync(target, { recursive: true });

/** Runs in the page. What a screen shows as loading may never come. */
const allDrawn = () =>
  [...document.images].every(({ complete, loading }) => complete || loading === 'lazy');

const take: Camera = async (page, name, fixed) => {
  const isForPhones = (await page.locator('meta[name=viewport]').count()) > 0;
  // It closes when the window changes size.
  const hasContextMenu = (await page.locator('.zv-contextmenu').count()) > 0;
  const usual = hasContextMenu ? sizes.slice(-1) : isForPhones ? sizesOfWebPages : sizes;
  for (const size of fixed ? [fixed] : usual) {
    await page.setViewportSize(size);
    // Menus and messages have moved to their places by then.
    await page.waitForTimeout(300);
    await page.waitForFunction(allDrawn, undefined, { timeout: 5000 }).catch(() => {});
    await page.screenshot({ path: join(target, `${name}-${size.width}.png`) });
  }
};

// A browser without a display now and then stops drawing once its page has changed size.
const display = await startDisplay().catch((error: Error) =>
  stop(`The pictures need Xvfb, which doesn't start: ${error.message}`),
);
process.env.DISPLAY = display.name;
for (const name of wanted.length > 0 ? wanted : Object.keys(areas)) await areas[name](take);
display.close();
console.log(`The pictures are in ${target}`);
process.exit(0);

function stop(reason: string): never {
  console.error(reason);
  process.exit(1);
}
